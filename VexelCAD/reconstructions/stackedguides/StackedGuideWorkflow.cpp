/*
 * Starts a design of stacked guides from a jaw scan and an implant plan, and supplies the acts
 * that change it. Begin checks the case and fills the design; after that, the functions here that
 * return an Act only capture their arguments, and the work is done when the act is run with a
 * design and a job. The acts pass nothing to each other except through the design: its meshes,
 * keyed by role and number, and its lists of sites, connectors, cones and texts. A connector, cone
 * or text shares its number with its mesh, so both have to be added and removed together. Register
 * offers the two tables of steps, with and without reduction, both starting in Begin.
 */
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/stackedguides/AbutmentIndexes.h"
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"
#include "VexelCAD/reconstructions/stackedguides/StackedPillars.h"
#include "VexelCAD/reconstructions/stackedguides/StackedSteps.h"

using ml::vec3d;
using ml::vec3f;
using Roles::BlockoutSurface;
using Roles::Model;
using Kind = StackedGuideDesign::Kind;

namespace {

using namespace StackedGuideWorkflow;

auto Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

/// A flat square with triangles of about 2 mm, on which curves can be drawn.
xPolyDataPtr MakePlaneMesh(const ml::frame& frame, double half) {
    // The fraction is dropped: a half of 30 gives 30 cells over 60 mm, so 2 mm each, and 45.5
    // gives 45 cells of about 2.02 mm. A half below 1 would give no cells and a division by zero
    // in the lambda below; SetPlane passes 30 or more.
    const long long cells = static_cast<long long>(half);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    // Points go row by row, so the first and the last one are opposite corners. FrameOf finds the
    // middle of the plane from these two and depends on this order.
    for (long long row = 0; row <= cells; ++row)
        for (long long column = 0; column <= cells; ++column) {
            const auto at = [&](long long i) {
                // Runs from -half at 0 to +half at the last point, so the square is centred on the
                // frame's origin.
                return half * (2. * static_cast<double>(i) / static_cast<double>(cells) - 1);
            };
            points.push_back(frame.Out({at(column), at(row), 0}));
            // The last row and column only close the squares before them; no square starts there.
            if (row == cells || column == cells) continue;
            // With 30 cells a row has 31 points: row 1, column 2 gives a = 33 and b = 64, the
            // point one row on. Both triangles run the same way round, so their normals agree.
            const long long a = row * (cells + 1) + column, b = a + cells + 1;
            triangles.push_back({a, a + 1, b + 1});
            triangles.push_back({a, b + 1, b});
        }
    return MakeMesh(points, triangles);
}

// Replaces all that comes from the plan and leaves the user's own work, such as planes, connectors
// and texts, as it is.
void TakePlan(StackedGuideDesign& design, const StackedPlan& plan) {
    // The old bodies have to go first: insert keeps an entry whose key is already there, and
    // bodies of sites that left the plan would stay behind.
    std::erase_if(design.meshes, [](const auto& mesh) {
        const std::set<Role> planned{Pin, Implant, Sleeve, Bore, Hole};
        return planned.count(mesh.first.first) > 0;
    });
    design.meshes.insert(plan.bodies.begin(), plan.bodies.end());
    design.sites = plan.sites;
    design.pinTolerance = plan.pinTolerance;
    design.sleeveTolerance = plan.sleeveTolerance;
    // Emptied first, so that no implant of an earlier plan remains. Pins and implants that aren't
    // registered get no entry, so a site's number may be missing here.
    design.implants = {};
    for (const auto& [number, site] : design.sites)
        if (!site.isPin && plan.implants.Registered(number)) design.implants[number] = plan.implants.at(number);
}

// Jaw and direction are set together so that they can't disagree: upwards from the bone is -z in
// the maxilla and +z in the mandible.
void Stand(StackedGuideDesign& design, int jaw) {
    design.jaw = jaw;
    design.up = {0, 0, jaw == xDocument::Maxilla ? -1. : 1.};
}

// The lower jaw is taken if the case has both. Pins aren't checked here; FindUnfitPins does that,
// as the fitting ones depend on the kind.
Result<std::vector<StackedGuideDesign>> Begin(const WorkflowCase& material, bool isReduction) {
    const MeshPtr scan = material.lowerJaw ? material.lowerJaw : material.upperJaw;
    if (!scan || !material.stackedPlan || material.stackedPlan->sites.empty())
        return Refuse(
            QObject::tr("Guides that stack are made for implants and pins of the plan, on a scan of the jaw or "
                        "its bone. Open them from the planning window."));
    StackedGuideDesign design;
    Stand(design, material.lowerJaw ? xDocument::Mandible : xDocument::Maxilla);
    design.step = EditObject;
    design.isReduction = isReduction;
    // LevelsOf turns this into the gap: 0.15 with reduction, and its least value of 0.01 without.
    design.baseTolerance = isReduction ? 0.15f : 0;
    TakePlan(design, *material.stackedPlan);
    design.meshes[{Model, 0}] = scan;
    if (material.prosthesis) design.meshes[{Prosthesis, 0}] = material.prosthesis;
    design.isKindKnown = material.stackedPlan->kind.has_value();
    // Comes last, when sites, scan and isReduction are in place. The act is run directly, and its
    // failure ends the start. A plan without a kind leaves isKindKnown false.
    if (design.isKindKnown)
        if (Status set = SetKind(*material.stackedPlan->kind)(design, Job::Silent()); !set)
            return tl::unexpected(set.error());
    return std::vector{design};
}

}  // namespace

// Several parts can belong to one site, so the remainder by NextBore finds it. Part 0 and unknown
// sites give an empty text. A pin keeps only the last word of its name, "Pin 3" becoming "3"; an
// implant keeps the whole name.
QString StackedGuideDesign::PlaceOf(const Part& part) const {
    const auto site = sites.find(part.second % NextBore);
    if (!part.second || site == sites.end()) return {};
    return site->second.isPin ? site->second.name.section(' ', -1) : site->second.name;
}

// The first match wins, so the order of the tests matters. An empty result means that the part has
// no name of its own here.
QString StackedGuideDesign::NameOf(const Part& part) const {
    if (part.first == Cone) return QObject::tr("Connecting Cone") + ' ' + QString::number(part.second);
    if (part.first == Index) return QObject::tr(Index.name) + ' ' + QString::number(part.second);
    // The remainder drops the share of the number that counts in steps of NextGuide, so bars that
    // differ only in that show the same connector number.
    if (part.first == Bar || part.first == ProsthesisBar || part.first == ReinforcementBar)
        return QObject::tr("Connector %1").arg(part.second % NextGuide);
    if (part.first == Connector) return QObject::tr("Connector %1").arg(part.second);
    if (part.first == Limit && part.second == EndLimit) return QObject::tr("End Limit");
    if (const QString sites = SitesText(*this, part); !sites.isEmpty()) return QObject::tr(Platform.name) + sites;
    if (isReduction && part.first == BonePiece) return QObject::tr("PRE OP");
    if (isReduction && part.first == BoneModel) return QObject::tr("POST OP");
    return {};
}

// Choices 3 and 4 repeat the kinds of 0 and 2 with the flag set: 4 gives Lite and true, 2 gives
// Lite and false. A choice out of range gives Natural and false. A reduction is Lite whatever the
// choice.
std::pair<Kind, bool> StackedGuideWorkflow::KindOf(const StackedGuideDesign& design, int choice) {
    constexpr Kind kinds[]{Kind::Standard, Kind::Natural, Kind::Lite, Kind::Standard, Kind::Lite};
    if (design.isReduction) return {Kind::Lite, false};
    return {choice >= 0 && choice < std::ssize(kinds) ? kinds[choice] : Kind::Natural, choice == 3 || choice == 4};
}

// Returns the message for the first problem, or an empty text if the pins fit. A reduction only
// needs one pin of whatever make. The kind is passed in, so a kind can be tested before the design
// takes it.
QString StackedGuideWorkflow::FindUnfitPins(const StackedGuideDesign& design, Kind kind) {
    const std::vector<int> pins = SitesOf(design, true);
    if (pins.empty()) return QObject::tr("At least one pin has to be added!");
    if (design.isReduction) return {};
    const QString maker = "VeruraZEDOZ", body = kind == Kind::Lite ? "Metal sleeve" : "Sleeveless";
    const QStringList fitting{body + " - Long pin", body + " - Short pin"};
    // All makers are checked before the first model, so a wrong maker is reported even if an
    // earlier pin has a wrong model.
    for (const int number : pins)
        if (design.sites.at(number).sleeveMaker.compare(maker, Qt::CaseInsensitive) != 0)
            return QObject::tr("Only \"VeruraZEDOZ\" pins are allowed!");
    for (const int number : pins)
        if (!fitting.contains(design.sites.at(number).sleeveModel, Qt::CaseInsensitive))
            return QObject::tr("Only") + " \"" + fitting.join("\" or \"") + "\" " + QObject::tr("pins are allowed!");
    return {};
}

// Each kind asks at one step of its own, and only for choices ending in 0: 0 and 10 ask, 11
// doesn't. Combined guides and designs that have a prosthesis never ask.
bool StackedGuideWorkflow::NeedsProsthesis(const StackedGuideDesign& design, int step, int choice) {
    const int asks = design.kind == Kind::Lite      ? SleeveIndexing
                     : design.kind == Kind::Natural ? NaturalUndercut
                                                    : ConnectorBars;
    return step == asks && choice % 10 == 0 && !design.isCombined && !design.Mesh(Prosthesis);
}

// Only the last digit of the choice counts: 1 and 11 lead there, 10 doesn't.
bool StackedGuideWorkflow::LeadsToPinHoleModel(int step, int choice) {
    return (step == CarrierModelation || step == ProsthesisReinforcementBars) && choice % 10 == 1;
}

// The places have to go round the jaw in order, so that 0-2 and 1-3 are the diagonals. For four
// places in one plane the length of their cross product is twice the enclosed area. Places in a
// line give zero, and so do the corners of a square clicked in zigzag, where both differences are
// parallel sides.
Act<StackedGuideDesign> StackedGuideWorkflow::SetPlane(const std::vector<vec3d>& places) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        constexpr double Least = 30;
        const vec3d across = places.size() == 4 ? cross(places[2] - places[0], places[3] - places[1]) : vec3d();
        if (length(across) < 1)
            return Refuse(QObject::tr("These places don't span a plane. Click four that stand around the jaw."));
        vec3d z = normalized(across);
        // The sense in which the places were clicked decides the sign of the product, so it is
        // turned to the design's up.
        if (dot(z, design.up) < 0) z = -z;
        const vec3d middle = (places[0] + places[1] + places[2] + places[3]) / 4;
        double half = Least;
        // Leaves a margin around the places: one 35 mm from the middle gives a half of 45.5, while
        // 20 mm would give 26 and stays at 30.
        for (const vec3d& place : places) half = std::max(half, 1.3 * distance(place, middle));
        design.Set(Plane, 0, MakePlaneMesh(ml::frame::upright(middle, z), half));
        return {};
    };
}

// Reads the frame back from the mesh, so the plane needs no other record. It takes the normal of
// the first triangle and the middle between the first and last point, which holds only for a mesh
// laid out as by MakePlaneMesh, with at least one triangle.
ml::frame StackedGuideWorkflow::FrameOf(xPolyData& plane, const vec3d& up) {
    const auto points = plane.Points();
    const auto& [a, b, c] = plane.Triangles().front();
    const vec3d z = normalized(cross(vec3d(points[b]) - vec3d(points[a]), vec3d(points[c]) - vec3d(points[a])));
    return ml::frame::upright((vec3d(points.front()) + vec3d(points.back())) / 2, dot(z, up) < 0 ? -z : z);
}

// Heights count along the plane's z, which FrameOf turns to the design's up. What lies below is
// therefore negated: a baseThickness of 3 gives a Base of -3. Without a plane, Reduction keeps its
// default.
stacked::GuideLevels StackedGuideWorkflow::LevelsOf(const StackedGuideDesign& design) {
    constexpr double Apart = 0.01;  // faces that coincide would leave folds in printed pieces
    stacked::GuideLevels levels;
    if (xPolyData* const plane = design.Mesh(Plane)) levels.Reduction = FrameOf(*plane, design.up);
    levels.Base = -design.baseThickness;
    levels.Platform = design.platformThickness;
    levels.Carrier = design.carrierThickness;
    levels.Model = -design.modelHeight;
    levels.Gap = std::max<double>(design.baseTolerance, Apart);
    return levels;
}

// The kind names the roles to read and the one to write, so one act serves several shells. The
// result is stored last; if making it fails, the earlier shell stays.
Act<StackedGuideDesign> StackedGuideWorkflow::MakeShell(const std::vector<GuideWorkflow::Area>& areas,
                                                        const GuideShape& shape, const ShellKind& kind) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        GuideRecipe recipe;
        recipe.Shape = shape;
        recipe.Scan = design.Mesh(kind.scan);
        auto shell = MakeSurgicalGuide(design.Mesh(kind.surface), GuideWorkflow::CurvesOf(areas), recipe, job);
        if (!shell) return tl::unexpected(shell.error());
        design.Set(kind.shell, 0, std::move(*shell));
        return {};
    };
}

// Puts another scan under the design. What was derived from the old one, the blocked-out surface
// and the custom offset area, is dropped. The plan must not be null.
Act<StackedGuideDesign> StackedGuideWorkflow::SetScan(const MeshPtr& scan, int jaw,
                                                      const std::shared_ptr<const StackedPlan>& plan) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        if (jaw != design.jaw) {
            Stand(design, jaw);
            // An undercut direction chosen for one jaw doesn't suit the other, whose up is
            // reversed. With the same jaw it is kept.
            design.blockout.UndercutDir = {};
        }
        design.blockout.CustomOffsetArea.clear();
        TakePlan(design, *plan);
        design.meshes[{Model, 0}] = scan;
        design.meshes.erase({BlockoutSurface, 0});
        return {};
    };
}

// A null bone removes the base. Erasing first means that no empty entry is left in the meshes.
Act<StackedGuideDesign> StackedGuideWorkflow::SetBoneBase(const MeshPtr& bone) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.meshes.erase({BoneBase, 0});
        if (bone) design.meshes[{BoneBase, 0}] = bone;
        return {};
    };
}

// The plan is renumbered after the design's present sites before these are replaced, as supports
// and other parts refer to sites by number. The bone models have holes for analogs and pins, so
// they are made again, but only if they had been made before.
Act<StackedGuideDesign> StackedGuideWorkflow::FollowPlan(const std::shared_ptr<const StackedPlan>& plan) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        TakePlan(design, plan->NumberedLike(design.sites));
        return design.Mesh(BonePiece) ? CreateBoneModels(design, job) : Status();
    };
}

// Takes over only the tolerances and the bores that depend on them; sites, implants and the other
// bodies stay as they are.
Act<StackedGuideDesign> StackedGuideWorkflow::SetTolerance(const std::shared_ptr<const StackedPlan>& plan) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.pinTolerance = plan->pinTolerance;
        design.sleeveTolerance = plan->sleeveTolerance;
        const StackedPlan same = plan->NumberedLike(design.sites);
        for (const auto& [part, mesh] : same.bodies) {
            const int site = part.second % NextBore;
            const auto known = design.sites.find(site);
            // A bore is replaced only if its site is still in the design with the same sleeve,
            // since the bore of another sleeve wouldn't match the bodies kept here. The test for a
            // known site has to come before its sleeve is read.
            if (part.first == Bore && known != design.sites.end() && known->second.sleeve == same.sites.at(site).sleeve)
                design.meshes[part] = mesh;
        }
        return {};
    };
}

// With forAll the values go to every site of the same sort, pins or implants, never to both. They
// are also kept in supports under the key of SettingsOf, and the bodies are then made anew from
// the sites.
Act<StackedGuideDesign> StackedGuideWorkflow::SetSupport(int site, const StackedSite& values, bool forAll) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        for (auto& [number, own] : design.sites) {
            if (own.isPin != values.isPin || (!forAll && number != site)) continue;
            own.TakeSupport(values);
            design.supports[SettingsOf(design, number)] = own;
        }
        return MakeSupports(design, values.isPin, job);
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::PutConnector(const StackedConnector& connector) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        StackedConnector own = connector;
        auto known = std::ranges::find(design.connectors, own.number, &StackedConnector::number);
        // A number that isn't in the list is replaced by the last one plus 1: after 1, 2 and 4
        // comes 5. Adding at the end keeps the numbers ascending, so the last is the highest and
        // the new one is free.
        if (known == design.connectors.end()) {
            own.number = design.connectors.empty() ? 1 : design.connectors.back().number + 1;
            known = design.connectors.insert(known, own);
        }
        *known = own;
        const auto placed = Place(design, own);
        if (!placed) return tl::unexpected(placed.error());
        auto made = xBRGPluginConnector::Make(placed->Sizes, 0, job);
        if (!made) return tl::unexpected(made.error());
        // The connector is made at its own origin and only then moved to its place.
        made->MoveTo(placed->Place);
        std::vector<xPolyDataPtr> parts;
        // The three bodies are moved out one by one through pointers, because an initializer list
        // would copy them. They become one mesh under the connector's number.
        for (xPolyDataPtr* const part : {&made->Body, &made->Top, &made->Pin}) parts.push_back(std::move(*part));
        design.Set(Connector, own.number, Merge(parts));
        return {};
    };
}

// The other connectors keep their numbers, so gaps can remain. Unknown numbers are passed over.
Act<StackedGuideDesign> StackedGuideWorkflow::RemoveConnectors(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            std::erase_if(design.connectors, [&](const auto& one) { return one.number == number; });
            design.meshes.erase({Connector, number});
        }
        return {};
    };
}

// Once a prosthesis is set, NeedsProsthesis no longer asks for one.
Act<StackedGuideDesign> StackedGuideWorkflow::SetProsthesis(const MeshPtr& prosthesis) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.meshes[{Prosthesis, 0}] = prosthesis;
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::SetAppliance(const MeshPtr& appliance) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.meshes[{Appliance, 0}] = appliance;
        return {};
    };
}

// The list replaces the old one as a whole. All cone bodies are erased first, or those left out of
// the new list would stay. The new ones are made for the plane and thicknesses of the moment.
Act<StackedGuideDesign> StackedGuideWorkflow::SetCones(const std::vector<StackedCone>& cones) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        std::erase_if(design.meshes, [](const auto& mesh) { return mesh.first.first == Cone; });
        design.cones = cones;
        for (const StackedCone& cone : cones)
            design.Set(Cone, cone.number, stacked::MakeCone(ConeOf(cone), LevelsOf(design)));
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::SetOutline(const std::vector<vec3f>& outline, float tolerance) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // The design's step at the time the act runs decides which outline is meant, so the act
        // has to run while its step is current. Outline and tolerance go to the same target.
        const bool strengthens = design.step == ReinforcementOutline;
        (strengthens ? design.reinforcementOutline : design.outline) = outline;
        (strengthens ? design.reinforcementTolerance : design.outlineTolerance) = tolerance;
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::AddText(const Role& piece, const MeshPtr& letters, bool engraved,
                                                      int body) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // The count runs on across bodies: after texts 1 and 2 of body 0, one for body 3 gets 3 *
        // NextBody + 3. The remainder takes the body out of the last number again, and the
        // quotient tells the body.
        const int last = design.texts.empty() ? 0 : design.texts.back().number % StackedText::NextBody;
        const int number = body * StackedText::NextBody + last + 1;
        design.texts.push_back({number, piece.type, engraved});
        design.meshes[{Letters, number}] = letters;
        return {};
    };
}

// Takes back the text added last; without texts it succeeds and does nothing. The mesh goes first,
// as its number is read from the entry that is then removed.
Act<StackedGuideDesign> StackedGuideWorkflow::RemoveText() {
    return [](StackedGuideDesign& design, Job&) -> Status {
        if (design.texts.empty()) return {};
        design.meshes.erase({Letters, design.texts.back().number});
        design.texts.pop_back();
        return {};
    };
}

// Built at the first call and kept until the program ends, so references to it and to its element
// stay valid after registration.
const Workflow<StackedGuideDesign>& StackedGuideWorkflow::Table() {
    static const Workflow<StackedGuideDesign> table = StackedSteps::MakeTable(false);
    return table;
}

const Workflow<StackedGuideDesign>& StackedGuideWorkflow::ReductionTable() {
    static const Workflow<StackedGuideDesign> table = StackedSteps::MakeTable(true);
    return table;
}

// Gives the heading under which a role is listed, as a text marked for translation but not yet
// translated, or null for a role without one. The cast holds because Register uses this function
// only for the two tables of this design type.
static const char* GroupOf(const Role& role, const Design& any) {
    const auto& design = static_cast<const StackedGuideDesign&>(any);
    const auto isOneOf = [&](const std::set<Role>& roles) { return roles.count(role) > 0; };
    if (isOneOf({BlockoutSurface, Shell, Clearance, Pillars, NaturalAnatomy, NaturalBlockout, NaturalShell}))
        return QT_TR_NOOP("Created");
    if (isOneOf({Plane, CarrierPlane, ScallopPlane, ReinforcementPlane})) return QT_TR_NOOP("Cutting Planes");
    // Whatever role has a row in Pieces counts as a guide, so a new piece is grouped without a
    // change here.
    if (std::ranges::count(Pieces(), role, &PieceRow::role))
        return design.isReduction ? QT_TR_NOOP("BRG Guides") : QT_TR_NOOP("Vadora Guides");
    if (role == Connector)
        return design.isReduction                              ? QT_TR_NOOP("BRG Locs")
               : design.kind == StackedGuideDesign::Kind::Lite ? QT_TR_NOOP("Stackable Locs")
                                                               : QT_TR_NOOP("Vadora Locs");
    if (role == SleeveSupport) return QT_TR_NOOP("Sleeve Supports");
    if (role == Letters) return QT_TR_NOOP("Texts");
    return nullptr;
}

void StackedGuideWorkflow::Register() {
    StackedPillars::Register();
    for (const auto* const table : {&Table(), &ReductionTable()}) TreeGroups::Register(table->element, GroupOf);
    const char* const needs = QT_TR_NOOP(
        "<b>Requirements:<ul><li>Scan of the jaw, or its bone<li>Implants and fixation pins with sleeves in the "
        "plan</ul>");
    // Both workflows need the same material; only the flag given to Begin tells them apart, and it
    // has to match the table.
    Workflows::Register<StackedGuideDesign>(Table(), "SurgicalGuide", needs,
                                            [](const WorkflowCase& material) { return Begin(material, false); });
    Workflows::Register<StackedGuideDesign>(ReductionTable(), "SurgicalGuide", needs,
                                            [](const WorkflowCase& material) { return Begin(material, true); });
}
