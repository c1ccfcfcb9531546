/*
 * Lays a bar over the abutments of a jaw, keeps it off the gum and merges it into closed bodies
 * for milling. Open lays the first path of each jaw, and Table names the acts that lead from step
 * to step. Up to CreateBar the path is the source and the mesh is swept from it; Lay sets both, so
 * that they agree. From there on the mesh itself counts: brushes change it, MergeBar joins it with
 * the abutments, and SetBodies files the pieces by tooth. Paths given to Remember are kept by jaw
 * and laid again as long as they still meet the abutments.
 */
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/BaseWay.h"
#include "VexelCAD/library/bars/BarClearance.h"
#include "VexelCAD/library/bars/BarPillar.h"
#include "VexelCAD/library/bars/BarShape.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/reconstructions/bars/BarWaxup.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace BarWorkflow;
using CrownWorkflow::Antagonist;
using CrownWorkflow::ScrewAccess;
using Roles::Model;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

std::array<double, 3> Place(const ml::vec3d& p) {
    return {p.x, p.y, p.z};
}

/// In the middle of the part above the margin.
ml::vec3d FindAnchor(const abutments::Plan& plan) {
    return ml::vec3d(abutments::Middle(plan.profile.controls.back()) + plan.direction * (plan.params.Height / 2));
}

// The mean radius, from the length of the sampled margin: 15.7 mm around give 2.5 mm. The first
// distance closes the ring from its last sample to its first; without it the radius would come out
// too small.
float RadiusOf(const abutments::Plan& plan) {
    const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
    float around = distance(margin.back(), margin.front());
    for (std::size_t i = 1; i < margin.size(); ++i) around += distance(margin[i], margin[i - 1]);
    return around / (2 * std::numbers::pi_v<float>);
}

/// Between two abutments, in the middle of the bridge that goes over the bar.
std::vector<ml::vec3d> FindWayUnder(xPolyData* bridge, const ml::vec3d& from, const ml::vec3d& to,
                                    const ml::vec3d& up) {
    constexpr double Far = 14, Over = 1, Narrowest = 4, Longest = 12;  // mm
    const auto surface = bridge->polygon_tree();
    const ml::vec3d across = normalized(cross(up, to - from));
    // Abutments 10 mm apart get one place halfway, and those 15 mm apart get two, at 5 and 10 mm.
    const int pieces = distance(from, to) > Longest ? 3 : 2;
    std::vector<ml::vec3d> way;
    for (int i = 1; i < pieces; ++i) {
        const ml::vec3d place = from + (to - from) * (static_cast<double>(i) / pieces), seen = place + up * Over;
        // Two rays come from 14 mm outside towards each other and stop at the outer sides of the
        // bridge. Hits after 10 and 8 mm mean that it is 28 - 10 - 8 = 10 mm wide and that its
        // middle lies (10 - 8) / 2 = 1 mm along `across`.
        const auto one = surface->first_hit({seen - across * Far, across}, 0, 2 * Far),
                   other = surface->first_hit({seen + across * Far, -across}, 0, 2 * Far);
        // Where a side is missed or the bridge is too narrow no place is added, and the bar runs
        // straight on to the next one.
        if (one && other && 2 * Far - one.t - other.t > Narrowest)
            way.push_back(place + across * ((one.t - other.t) / 2));
    }
    return way;
}

/// From abutment to abutment, and a little beyond the last ones where no tooth stands.
BarPath StartPath(const BarDesign& design) {
    constexpr int Steps = 20;
    constexpr double Beyond = 2;
    std::vector<const abutments::Plan*> plans;
    std::vector<ml::vec3d> places;
    for (const int tooth : design.Restored())
        if (const auto plan = design.abutments.find(tooth); plan != design.abutments.end()) {
            plans.push_back(&plan->second);
            places.push_back(FindAnchor(plan->second));
        }
    // The spline only gives the directions in which the bar leaves its outer abutments, so that
    // its ends follow the arch. The points of the path are the anchors themselves.
    const auto line = xMeshLibrary::SampleSpline(places, Steps, false, SplineCardinal, false);
    const auto end = [&](const ml::vec3d& last, const ml::vec3d& before, const abutments::Plan& plan) {
        constexpr double Least = 1, Over = 3;  // in the abutment; and where the bar will be
        constexpr float Room = 2.5f;
        const ml::vec3d way = normalized(last - before);
        // Counted from the anchor in the middle of the abutment, hence its radius on top: one of
        // 2.5 mm lets the bar go 4.5 mm. A scan can shorten this, though never below `Least`.
        double longest = Beyond + RadiusOf(plan);
        if (xPolyData* const scan = design.Mesh(Model))
            longest = bars::FindFreeWay(scan, last + ml::vec3d(design.up) * Over, way, longest, Room);
        return last + way * std::max(Least, longest);
    };
    const ml::vec3d first = end(places.front(), line[1], *plans.front()),
                    last = end(places.back(), line.back(), *plans.back());
    BarPath path;
    path.points.push_back(Place(first));
    xPolyData* const bridge = design.isUnderBridge ? design.Mesh(WaxupWorkflow::Waxup) : nullptr;
    // The points have to follow each other along the arch, so those under the bridge are added
    // before the abutment at which they end. Four abutments without a bridge give six points, with
    // the two ends.
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (bridge && i > 0)
            for (const ml::vec3d& place : FindWayUnder(bridge, places[i - 1], places[i], ml::vec3d(design.up)))
                path.points.push_back(Place(place));
        path.points.push_back(Place(places[i]));
    }
    path.points.push_back(Place(last));
    // SectionsOf reads constraints and sections by the index of the point, so all three lists must
    // have the same length.
    path.constraints.assign(path.points.size(), 0);
    path.sections.assign(path.points.size(), {.maxilla = design.jaw == xDocument::Maxilla});
    return path;
}

/// How far the bar goes on beyond its last abutment until it comes near to the outside of what goes over it.
double FindCovered(const BarDesign& design, const ml::vec3d& last, const ml::vec3d& end) {
    constexpr double Above = 0.5, Beside = 1, Far = 20;
    // Needs the waxup and a swept bar; LayFirst sees to both before it measures.
    const auto cover = design.Mesh(WaxupWorkflow::Waxup)->polygon_tree();
    const ml::vec3d up(design.up), way = normalized(end - last), across = normalized(cross(up, way));
    double covered = distance(last, end);
    for (const ml::vec3f& p : design.Mesh(BarRoles::Bar)->Points()) {
        const ml::vec3d from(p);
        const double along = dot(from - last, way);
        // Skips what lies before the abutment, what is already cut off, and what is more than 10
        // mm aside, where the arch may have come round again.
        if (along < 0 || along > covered || std::abs(dot(from - last, across)) > Far / 2) continue;
        // A scan from the mouth also shows the gum behind the last tooth, which lies lower than the bar.
        const auto top = cover->first_hit({from, up}, 0, Far);
        const bool isOut = !top || top.t < Above || cover->first_hit({from, way}, 0, Beside) ||
                           cover->first_hit({from, across}, 0, Beside) || cover->first_hit({from, -across}, 0, Beside);
        // Can only shrink, as points beyond it are skipped above. With 5 mm at first, an uncovered
        // point at 4 and a later one at 3 leave 3.
        if (isOut) covered = along;
    }
    return covered;
}

/// By jaws.
OfStudy<std::map<int, BarPath>> laid;

/// What the user has laid on these abutments before.
std::optional<BarPath> FindLaid(const BarDesign& design) {
    constexpr double Near = 2;  // mm beside the bar
    const auto known = laid->find(design.jaw);
    if (known == laid->end()) return {};
    const bars::Line line = FindLine(known->second, design.up);
    const ml::vec3d up(design.up);
    for (const auto& [tooth, plan] : design.abutments) {
        const ml::vec3d anchor = FindAnchor(plan);
        const auto isOn = [&](const auto& p) {
            const ml::vec3d way = ml::vec3d(p) - anchor;
            // Takes out the part along `up`, so that only the distance sideways counts and a bar
            // raised high over its abutments is still known again. With `up` along z, an offset of
            // (1, 1, 5) leaves (1, 1, 0), which is 1.4 mm and near enough.
            return length(way - up * dot(way, up)) < Near;
        };
        // A single abutment off the line rejects the whole path.
        if (std::ranges::none_of(line.points, isOn)) return {};
    }
    return known->second;
}

Status LayFirst(BarDesign& design, Job& job) {
    // Has to come first, since finding, starting and raising a path all measure along `up`. The
    // sum is normalized, so each abutment has the same weight however many there are.
    for (const auto& [tooth, plan] : design.abutments) design.up += plan.direction;
    design.up = normalized(design.up);
    if (const auto before = FindLaid(design)) {
        // Counted on a fresh path, because the remembered one may have gained or lost points
        // since.
        design.firstPoints = static_cast<int>(StartPath(design).points.size());
        return Lay(*before)(design, job);
    }
    BarPath path = StartPath(design);
    design.firstPoints = static_cast<int>(path.points.size());
    if (Status laid = Lay(path)(design, job); !laid) return laid;
    const Status clear = KeepClear(design.clearance)(design, job);
    if (!design.isUnderBridge || !design.Mesh(WaxupWorkflow::Waxup)) return clear;
    // Takes the path back from the design, as KeepClear may have raised it since it was laid.
    path = design.bar;
    const auto shorten = [&](std::size_t at, std::size_t before) {
        constexpr double Least = 0.5;
        const ml::vec3d last(path.points[before].data()), end(path.points[at].data());
        // Moves only the end point, along its line from the abutment. It stays at least 0.5 mm
        // away, so that the two points don't fall together and the end keeps a direction.
        path.points[at] = Place(last + normalized(end - last) * std::max(Least, FindCovered(design, last, end)));
    };
    shorten(0, 1);
    shorten(path.points.size() - 1, path.points.size() - 2);
    design.bar = path;
    // The mesh still shows the long ends, so the bar is raised and swept again from the shortened
    // path.
    return KeepClear(design.clearance)(design, job);
}

/// Crowns and gum may come so near that the bar can't be kept clean, which the user may want.
Status NeedClearance(BarDesign& design, Job&) {
    constexpr float Slack = 0.05f;
    const auto distance = FindClearance(design);
    // The slack keeps rounding from raising the question: with a clearance of 2 mm a bar at 1.96
    // passes, and one at 1.9 asks. Without a bar or a gum there is nothing to ask.
    if (!distance || *distance > design.clearance - Slack) return {};
    const QString text = *distance > 0
                             ? QObject::tr("The bar comes as near as %1 mm to the gingiva. Go on all the same?")
                                   .arg(*distance, 0, 'f', 1)
                             : QObject::tr("The bar reaches into the gingiva. Go on all the same?");
    return design.Confirm(text.toStdString());
}

/// One sound surface, fine enough for brushes.
Status CreateBar(BarDesign& design, Job& job) {
    constexpr float Edge = 0.4f;
    // Swept anew from the path. The overlaps go before the edges are divided, and the design gets
    // the mesh only at the end, so a failure leaves its bar as it was.
    xPolyDataPtr bar = Sweep(design.bar, design.up), fine = MakePolyData();
    if (Status sound = UniteOverlaps(bar.get(), job); !sound) return sound;
    if (Status divided = xMeshLibrary::AdaptiveSubdivide(bar.get(), fine.get(), Edge); !divided) return divided;
    design.Set(BarRoles::Bar, 0, std::move(fine));
    return {};
}

/// The bar as one closed body with its abutments, in which the screws have their way.
Status MergeBar(BarDesign& design, Job& job) {
    xPolyData* const bar = design.Mesh(BarRoles::Bar);
    if (!bar) return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    // The chain works on a copy, because the bar as modelled is needed again: for the pillars
    // here, and later in MakeJawWithBar.
    xPolyDataPtr copy = MakePolyData();
    xMeshLibrary::CopyMesh(bar, copy.get(), false, false);
    const std::string step = Tr("Bar Merge");
    const auto& all = design.abutments;
    SolidChain chain(std::move(copy), 4 * static_cast<int>(all.size()), job);
    for (const auto& [tooth, plan] : all)
        for (const xPolyDataPtr& pillar : bars::MakePillar(plan, bar)) chain.Unite(step, pillar.get());
    constexpr float Spare = 0.1f;
    const float wall = design.material.MinimalThickness.usual + Spare;
    for (const auto& [tooth, plan] : all)
        if (xPolyData* const base = design.Mesh(BarRoles::Base, tooth))
            chain.Unite(step, abutments::MakeBaseSleeve(base, plan.seat, wall).get());
    // Only after all pillars and sleeves are in, so that the rooms are also cut out of what these
    // have added. The abutments follow last, or the rooms would be cut out of them too.
    for (const auto& [tooth, plan] : all) chain.Subtract(step, design.Mesh(BarRoles::Room, tooth));
    for (const auto& [tooth, plan] : all) chain.Unite(step, design.Mesh(BarRoles::Abutment, tooth));
    auto united = chain.Take();
    if (!united) return tl::unexpected(united.error());
    const double whole = (*united)->ComputeVolume();
    constexpr double Crumbs = 0.005, Small = 0.02;
    const std::size_t bars = 1 + design.telescopic.others.size();
    // Sets what may be dropped against the number of bars, which is more than one when telescopic
    // ones exist.
    auto body = SolidChain(std::move(*united), 1, job).DropSmall(step, bars > 1 ? Small : 1).Take();
    if (!body) return tl::unexpected(body.error());
    // An abutment that the bar misses shows up here in one of two ways. If its piece was dropped,
    // more than 0.5 % of the volume is gone, such as over 10 of 2000 mm³; if it was kept, there
    // are more regions than bars.
    if ((*body)->ComputeVolume() < (1 - Crumbs) * whole ||
        static_cast<std::size_t>((*body)->GetNumberOfRegions()) > bars)
        return Fail(Failure::Kind::BadInput,
                    Tr("The bar doesn't hold all abutments together. Lay it so that it meets each of them."));
    SetBodies(design, BarRoles::Merged, std::move(*body));
    // Cut after all uniting, so that no added body closes the way of a screw again.
    return CrownWorkflow::CutScrewAccesses(design, job);
}

/// Teeth stand as high over the gum as if there were no bar, whose abutments have left openings there.
std::unique_ptr<xReconstruction> DesignWaxup(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs jaws;
    for (const auto& host : hosts) {
        // The gum is filled in a copy, so the jaw of the bar keeps its openings. If filling fails
        // the copy goes on with the open gum.
        const auto jaw = jaws.emplace_back(std::make_shared<Design>(*host));
        xPolyData* const open = host->Mesh(Model);
        if (!open) continue;
        xPolyDataPtr gum = MakePolyData();
        xMeshLibrary::CopyMesh(open, gum.get(), false, false);
        if (xMeshLibrary::FillAllHoles(gum.get(), {.taut = true, .keepLongest = true}))
            jaw->Set(Model, 0, std::move(gum));
    }
    return BarWaxup::Open(jaws);
}

/// Once the bar is finished its waxup becomes what the patient wears over it. Who has none designs it now.
void AddOverdenture(WorkflowTable& bar) {
    const char* const label = QT_TR_NOOP("Overdenture");
    for (const int from : {int{FreeFormModeling}, int{FinalFreeFormModeling}, int{BarParts::Spacers}}) {
        auto& ways = bar.steps.at(from).ways;
        int choice = 0;
        // Finds the first free number: after choices 0 and 1 the new ways get 2, 3 and 4. The
        // first two exclude each other, and the third is there only for teeth placed before.
        for (const auto& way : ways) choice = std::max(choice, way.choice + 1);
        ways.push_back({choice, OverdentureStep, label, {}, BarWaxup::Has});
        ways.push_back(
            {choice + 1, BarWorkflow::DigitalWaxup, Steps::DigitalWaxup.title, {}, std::not_fn(BarWaxup::Has)});
        ways.push_back(
            {choice + 2, BarWorkflow::DigitalWaxup, QT_TR_NOOP("Modify Digital Waxup"), {}, BarWaxup::HasTeeth});
    }
    auto& waxup = bar.steps[BarWorkflow::DigitalWaxup];
    waxup.title = Steps::DigitalWaxup.title;
    waxup.guest = DesignWaxup;
    waxup.ways = {{0, OverdentureStep, label, {BarWaxup::Take}, {}}};
    bar.steps.at(BarConstruction).makes.insert(BarWaxup::Tooth);
    // Goes over the ways that exist by now, including those of the parts, and puts the act last.
    // On the way out of the digital waxup it therefore runs after Take. A way added later would
    // miss it.
    for (auto& [number, from] : bar.steps)
        for (auto& way : from.ways)
            if (way.to == OverdentureStep) way.acts.push_back(Workflow<BarDesign>::Any(BarParts::OpenScrews));
    auto& step = bar.steps[OverdentureStep];
    step.makes = {BarRoles::ScrewWay};
    step.title = label;
    step.guest = Overdenture::Open;
}

}  // namespace

// clang-format off
const WorkflowTable& BarWorkflow::Table() {
    static const WorkflowTable table = [] {
        Workflow<BarDesign> own(17, "BarReconstruction", QT_TR_NOOP("Bar"), "BarOpposingReconstructionsMap");
        // Milling is that of crowns.
        own.steps = MakeTable({own.type, own.element, own.name, own.jaws, own.kind, 0,
                               {{&Steps::Anatomical, FreeFormModeling}, {&Steps::MillingDirection, MillingDirection},
                                {&Steps::MillingSubtraction, MillingSubtraction}, {&Steps::MillingEnd, FinalFreeFormModeling}}}).steps;
        own.step(BarConstruction, QT_TR_NOOP("Bar Construction"), "BarConstruction")
                .makes({Model, Antagonist, BarRoles::Abutment, BarRoles::Room, BarRoles::Base, ScrewAccess, BarRoles::Bar, WaxupWorkflow::Waxup})
                .shows({{Model, 1}, {BarRoles::Abutment, 1}, {BarRoles::Bar, 0.5}, {WaxupWorkflow::Waxup, 0.1}})
                .next(0, BarModelation, QT_TR_NOOP("Next Step"), {NeedClearance, CreateBar})
            .step(BarModelation, QT_TR_NOOP("Bar Modelation"), "BarModelation").makes({BarRoles::Bar})
                .shows({{Model, 1}, {Antagonist, 1}, {BarRoles::Abutment, 1}, {BarRoles::Bar, 1}, {WaxupWorkflow::Waxup, 0.1}})
                .next(0, FreeFormModeling, QT_TR_NOOP("Bar Only"), {MergeBar})
            .step(FreeFormModeling, QT_TR_NOOP("Free Form Modeling"), "BarFinish").makes({BarRoles::Merged})
                .shows({{Model, 1}, {BarRoles::Merged, 1}});
        own.steps.at(FinalFreeFormModeling).panel = "BarFinish";
        for (const int made : {FreeFormModeling, FinalFreeFormModeling}) own.steps.at(made).ends = true;
        // Has to run before AddOverdenture, which looks up the step of the spacers with `at` and
        // adds its act to the ways that lead to the overdenture.
        BarParts::AddSteps(own);
        TelescopicBar::AddSteps(own);
        AddOverdenture(own);
        return own;
    }();
    return table;
}
// clang-format on

Status BarWorkflow::NeedSeveral(const Design& design) {
    if (design.teeth.size() > 1) return {};
    return Fail(Failure::Kind::BadInput, Tr("A bar needs two implants in its jaw at least."));
}

void BarWorkflow::AddAbutment(BarDesign& bar, int tooth, const abutments::Plan& plan, const MeshPtr& body,
                              const MeshPtr& room) {
    constexpr float BelowPlatform = 5;
    bar.abutments[tooth] = plan;
    xMarginLine& margin = bar.margins[tooth];
    margin.tooth = tooth;
    // The last ring of the profile serves as the margin. SetBodies later finds the piece of this
    // tooth by the middle of these points, and MeasureBar needs them for its connections.
    margin.points = abutments::Sample(plan.profile.controls.back());
    margin.direction = plan.direction;
    bar.meshes[{BarRoles::Abutment, tooth}] = body;
    if (room) bar.meshes[{BarRoles::Room, tooth}] = room;
    if (plan.type == 0) bar.Set(ScrewAccess, tooth, MakeScrewAccess(plan, BelowPlatform));
}

std::unique_ptr<xReconstruction> BarWorkflow::Open(std::vector<BarDesign> start) {
    WorkflowTable::Designs designs;
    for (BarDesign& design : start) {
        design.step = BarConstruction;
        (void)LayFirst(design, Job::Silent());  // a bar that can't be kept clear is laid all the same
        designs.push_back(std::make_shared<BarDesign>(std::move(design)));
    }
    return Guests::Open<CrownDesign>(Table(), designs);
}

void BarWorkflow::Remember(int jaw, const BarPath& path) {
    (*laid)[jaw] = path;
}

// The cast is unchecked, so the workflow has to be one whose designs are bars. A jaw that isn't in
// it gives an empty design.
BarDesign BarWorkflow::TakeJaw(const xReconstruction& workflow, int jaw) {
    for (const auto& design : workflow.Take())
        if (design->jaw == jaw) return static_cast<const BarDesign&>(*design);
    return {};
}

std::vector<BarDesign> BarWorkflow::TakeBars(const BarDesign& design) {
    std::vector<BarDesign> bars;
    for (const int tooth : design.Restored()) {
        // A body bears the number of its first tooth, so just that tooth passes. Teeth 17, 15 and
        // 13 with bodies 17, 17 and 13 give two designs, one with 17 and 15 and one with 13. Only
        // `teeth` is narrowed; the rest is copied whole.
        if (design.BodyOf(tooth) != tooth) continue;
        BarDesign& own = bars.emplace_back(design);
        std::erase_if(own.teeth, [&](const auto& one) { return design.BodyOf(one.first) != tooth; });
    }
    return bars;
}

void BarWorkflow::SetBodies(CrownDesign& design, const Role& role, xPolyDataPtr mesh) {
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(mesh.get(), pieces, false);
    const std::vector<int> teeth = design.Restored();
    std::map<int, std::size_t> nearest;  // the piece of each tooth whose place is known
    for (const int tooth : teeth) {
        const auto line = design.margins.find(tooth);
        if (line == design.margins.end() || line->second.points.empty()) continue;
        const ml::vec3f place = abutments::Middle(line->second.points);
        const auto away = [&](const xPolyDataPtr& piece) {
            // The wall of a cavity faces inwards and has a negative volume. It is put infinitely
            // far away, or a tooth next to a cavity would get that instead of the body around it.
            const bool isHollow = SignedVolume(*piece) < 0;
            return isHollow ? std::numeric_limits<float>::max() : piece->polygon_tree()->closest(place).distance2;
        };
        nearest[tooth] = static_cast<std::size_t>(std::ranges::min_element(pieces, {}, away) - pieces.begin());
    }
    const auto pieceOf = [&](int tooth) -> std::size_t {  // pontics belong to the next abutment
        const auto steps = [&](const auto& one) { return std::abs(teeth::OrderOf(one.first) - teeth::OrderOf(tooth)); };
        // Counts steps along the arch, not millimetres. When no margin is known at all, every
        // tooth gets the first piece.
        return nearest.empty() ? 0 : std::ranges::min_element(nearest, {}, steps)->second;
    };
    // Old bodies go first, because there may be fewer now or they may bear other numbers.
    std::erase_if(design.meshes, [&](const auto& one) { return one.first.first == role; });
    std::map<std::size_t, int> first;
    for (const int tooth : teeth) {
        const std::size_t piece = pieceOf(tooth);
        // `emplace` keeps the tooth that came first: 17, 15 and 13 on pieces 0, 0 and 1 get the
        // bodies 17, 17 and 13.
        design.bodies[tooth] = first.emplace(piece, tooth).first->second;
    }
    // A single body takes the mesh whole, with its cavities and loose pieces, and needs no
    // merging.
    if (first.size() == 1) return design.Set(role, first.begin()->second, std::move(mesh));
    std::map<std::size_t, std::vector<xPolyData*>> bodies;
    for (const auto& [piece, tooth] : first) bodies[piece] = {pieces[piece].get()};
    // Hollows, and what no tooth stands next to, stay with the nearest body.
    for (std::size_t i = 0; i < pieces.size() && !bodies.empty(); ++i) {
        if (first.count(i)) continue;
        // One point is enough to place a piece. It is compared with the main piece of each body
        // only, so the order in which pieces are added doesn't matter.
        const ml::vec3f place = pieces[i]->Points()[0];
        const auto away = [&](const auto& one) { return pieces[one.first]->polygon_tree()->closest(place).distance2; };
        std::ranges::min_element(bodies, {}, away)->second.push_back(pieces[i].get());
    }
    for (const auto& [piece, tooth] : first) {
        xPolyDataPtr body = MakePolyData();
        xMeshLibrary::MergePolys(bodies.at(piece), body.get(), true, false);
        design.Set(role, tooth, std::move(body));
    }
}

Status BarWorkflow::Change(xReconstruction& workflow, int jaw, const QString& what, const Act<BarDesign>& act) {
    return workflow.Change(what, {Workflow<BarDesign>::Any([=](BarDesign& design, Job& job) {
                               // The act is offered to the design of each jaw; the others report
                               // success and stay as they are.
                               return design.jaw == jaw ? act(design, job) : Status();
                           })});
}

static std::vector<bars::Section> SectionsOf(const BarPath& path) {
    std::vector<bars::Section> sections;
    for (std::size_t i = 0; i < path.points.size(); ++i)
        sections.push_back({bars::MakeRing(path.sections[i].GetOutline(), path.rotation), path.constraints[i] != 0});
    return sections;
}

bars::Line BarWorkflow::FindLine(const BarPath& path, const ml::vec3f& up) {
    std::vector<ml::vec3d> places;
    for (const auto& point : path.points) places.emplace_back(point.data());
    bars::Line line = bars::MakeFreeLine(places, SectionsOf(path), path.closed);
    line.up.assign(line.points.size(), up);
    return line;
}

xPolyDataPtr BarWorkflow::Sweep(const BarPath& path, const ml::vec3f& up) {
    return bars::MakeBar(FindLine(path, up), SectionsOf(path), path.roundedEnd);
}

Act<BarDesign> BarWorkflow::Lay(const BarPath& path) {
    // The path is captured by value, so the act can run after the caller's path is gone.
    return [=](BarDesign& design, Job&) -> Status {
        design.bar = path;
        design.Set(BarRoles::Bar, 0, Sweep(path, design.up));
        return {};
    };
}

std::optional<float> BarWorkflow::FindClearance(const BarDesign& design) {
    xPolyData *const bar = design.Mesh(BarRoles::Bar), *const gum = design.Mesh(Model);
    if (!bar || !gum) return {};
    return bars::FindClearance(bar, gum);
}

MeshPtr BarWorkflow::MakeJawWithBar(const BarDesign& design) {
    std::vector<xPolyData*> all{design.Mesh(Model)};
    bool isFinished = false;
    for (const auto& [part, mesh] : design.meshes) {
        isFinished |= part.first == BarRoles::Merged;
        // Where a seat also has a parametric form, the plain one stays out, as the two share a
        // number.
        for (const Role& role : {BarRoles::Merged, BarRoles::Locator, BarRoles::ScrewSeat, BarRoles::Spacer})
            if (part.first == role &&
                !(role == BarRoles::ScrewSeat && design.Mesh(BarRoles::ParametricScrewSeat, part.second)))
                all.push_back(mesh.get());
        // What snaps onto a bought attachment is glued into the denture.
        if (part.first == CrownWorkflow::AttachmentHousing ||
            (part.first == CrownWorkflow::AttachmentMatrix &&
             !design.Mesh(CrownWorkflow::AttachmentHousing, part.second)))
            all.push_back(mesh.get());
    }
    // A spacer already holds the room over its locator, so the support from the library counts
    // only without one.
    for (const int locator : BarParts::Standing(design, BarPart::Kind::Locator))
        if (xPolyData* const support = BarParts::SupportOf(design, locator);
            support && !design.Mesh(BarRoles::Spacer, locator))
            all.push_back(support);
    // The model stands first in the list, so this also covers a jaw without one. Nothing is given
    // before the bar is merged.
    if (!isFinished || !all.front()) return {};
    // Owns the pillars until they are merged, since `all` holds bare pointers.
    std::vector<xPolyDataPtr> closed;  // the ways of the screws, into which no denture reaches
    if (xPolyData* const bar = design.Mesh(BarRoles::Bar))
        for (const auto& [tooth, plan] : design.abutments)
            for (xPolyDataPtr& pillar : bars::MakePillar(plan, bar))
                all.push_back(closed.emplace_back(std::move(pillar)).get());
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::MergePolys(all, jaw.get(), true, false);
    return MeshPtr(std::move(jaw));
}

Act<BarDesign> BarWorkflow::KeepClear(float distance) {
    return [=](BarDesign& design, Job& job) -> Status {
        // Kept even if the raising fails, so that NeedClearance then measures against the distance
        // that was asked for.
        design.clearance = distance;
        xPolyData* const gum = design.Mesh(Model);
        if (!gum) return {};
        BarPath path = design.bar;
        std::vector<ml::vec3d> places;
        for (const auto& point : path.points) places.emplace_back(point.data());
        const auto put = [&path](const std::vector<ml::vec3d>& all) {
            // Replaces places only and leaves constraints and sections alone, so the number of
            // points must stay the same.
            std::ranges::transform(all, path.points.begin(), Place);
        };
        // Each trial is swept from its own places, so the distance is that of the real bar and not
        // of its line. The trials overwrite `path`, which is why the result is put in again
        // afterwards. A failure leaves the bar of the design untouched.
        const auto raised = bars::RaiseOver(gum, design.up, distance, std::move(places), [&](const auto& all) {
            put(all);
            return Sweep(path, design.up);
        });
        if (!raised) return Fail(Failure::Kind::NoResult, Tr("The bar can't be raised that far from the gingiva."));
        put(*raised);
        return Lay(path)(design, job);
    };
}

void BarWorkflow::Register() {
    Guests::Register<CrownDesign>(Table());
    Guests::Register<CrownDesign>(Overdenture::Table());
}
