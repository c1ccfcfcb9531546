#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"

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

/// From the patient's right to the left, as the teeth stand.
int PlaceInArch(int tooth) {
    const bool right = tooth / 10 == 1 || tooth / 10 == 4;
    return right ? -(tooth % 10) : tooth % 10;
}

std::vector<int> SitesOf(const StackedGuideDesign& design, bool pins) {
    std::vector<int> numbers;
    for (const auto& [number, site] : design.sites)
        if (site.isPin == pins) numbers.push_back(number);
    if (!pins) std::ranges::sort(numbers, {}, PlaceInArch);
    return numbers;
}

bool AnyIsCreated(const StackedGuideDesign& design, bool pins) {
    return std::ranges::any_of(design.sites,
                               [=](const auto& site) { return site.second.isPin == pins && site.second.create; });
}

/// A flat square with triangles of about 2 mm, on which curves can be drawn.
xPolyDataPtr MakePlaneMesh(const ml::frame& frame, double half) {
    const long long cells = static_cast<long long>(half);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (long long row = 0; row <= cells; ++row)
        for (long long column = 0; column <= cells; ++column) {
            const auto at = [&](long long i) {
                return half * (2. * static_cast<double>(i) / static_cast<double>(cells) - 1);
            };
            points.push_back(frame.Out({at(column), at(row), 0}));
            if (row == cells || column == cells) continue;
            const long long a = row * (cells + 1) + column, b = a + cells + 1;
            triangles.push_back({a, a + 1, b + 1});
            triangles.push_back({a, b + 1, b});
        }
    return MakeMesh(points, triangles);
}

Status NeedPlane(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(Plane)) return Refuse(QObject::tr("Cutting planes have to be defined first."));
    return {};
}

/// The bone as it is and as it will be, with the holes for analogs and pins. Only a closed body can be printed.
Status CreateBoneModels(StackedGuideDesign& design, Job& job) {
    constexpr double High = 1000;
    xPolyData* const bone = design.Mesh(Model);
    if (!xMeshLibrary::IsMeshClosed(bone)) return {};
    std::vector<xPolyData*> pinHoles, holes;
    for (const auto& [part, mesh] : design.meshes) {
        if (!(part.first == Hole)) continue;
        holes.push_back(mesh.get());
        if (design.sites.at(part.second).isPin) pinHoles.push_back(mesh.get());
    }
    const stacked::GuideLevels levels = LevelsOf(design);
    struct Printed {
        const Role& role;
        double high;
        const std::vector<xPolyData*>& holes;
    };
    for (const auto& [role, high, own] : {Printed{BonePiece, High, pinHoles}, Printed{BoneModel, 0, holes}}) {
        auto body = stacked::KeepBetween(bone, levels.Reduction, levels.Model, high, role.name, job);
        if (!body) return tl::unexpected(body.error());
        if (!own.empty()) {
            const auto all = UniteAll(own, job);
            if (!all) return tl::unexpected(all.error());
            body = SolidChain(std::move(*body), 1, job).Subtract(role.name, all->get()).Take();
            if (!body) return tl::unexpected(body.error());
        }
        constexpr double Crumb = 0.05;
        body = SolidChain(std::move(*body), 1, job).DropSmall(role.name, Crumb).Take();
        if (!body) return tl::unexpected(body.error());
        design.Set(role, 0, std::move(*body));
    }
    return {};
}

/// The supports' bodies, as they are shown. Those of pins end in the jaw.
Status MakeSupports(StackedGuideDesign& design, bool pins, Job& job) {
    const Role& role = pins ? PinSupport : SleeveSupport;
    std::erase_if(design.meshes, [&](const auto& mesh) { return mesh.first.first == role; });
    for (const int number : SitesOf(design, pins)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create) continue;
        const double length =
            pins ? stacked::ReachOf(site.sleeve, site.shape, design.Mesh(Clearance)) : site.sleeve.Height;
        auto body = stacked::MakeSupport(site.sleeve, site.shape, length, 0, job);
        if (!body) return tl::unexpected(body.error());
        design.Set(role, number, std::move(*body));
    }
    return {};
}

/// What the library needs of the supports that are made. They name bodies of the design, or their own ones here.
struct Held {
    std::vector<stacked::Support> supports;
    std::vector<xPolyDataPtr> holes;
};

Held HeldBy(const StackedGuideDesign& design, bool pins) {
    constexpr double Outside = 20, Deep = 30;
    Held held;
    for (const int number : SitesOf(design, pins)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create) continue;
        stacked::Support& support = held.supports.emplace_back();
        support.Held.Name = site.name.toStdString();
        support.Held.Sleeve = site.sleeve;
        support.Shape = site.shape;
        if (site.parametric) {
            const double radius = site.holeDiameter / 2;
            const SleeveAxes axes(site.sleeve);
            held.holes.push_back(bars::Revolve({{0, -Outside}, {radius, -Outside}, {radius, Deep}, {0, Deep}},
                                               {site.sleeve.Origin, axes.x, axes.y, axes.z}));
            support.Held.Bores = {held.holes.back().get()};
            continue;
        }
        for (int bore = number; xPolyData* const mesh = design.Mesh(Bore, bore); bore += NextBore)
            support.Held.Bores.push_back(mesh);
    }
    return held;
}

/// The shell is cut into the guides, and the pins get their supports.
Status CreateGuides(StackedGuideDesign& design, Job& job) {
    xPolyData* const shell = design.Mesh(Shell);
    if (!shell) return Refuse(QObject::tr("Guide has to be created first."));
    const stacked::GuideLevels levels = LevelsOf(design);
    stacked::ShellParts parts{shell, design.Mesh(BlockoutSurface), nullptr, nullptr, {}};
    for (const int number : SitesOf(design, true)) {
        const GuideSleeve& sleeve = design.sites.at(number).sleeve;
        parts.Pins.emplace_back(sleeve.Origin, sleeve.Direction);
    }
    xPolyDataPtr inside, rest;
    if (!design.isReduction) {
        std::vector<vec3d> arch;
        for (const int number : SitesOf(design, false)) {
            const GuideSleeve& sleeve = design.sites.at(number).sleeve;
            const double height = dot(levels.Reduction.origin - sleeve.Origin, levels.Reduction.z);
            const double along = dot(normalized(sleeve.Direction), levels.Reduction.z);
            arch.push_back(sleeve.Origin + normalized(sleeve.Direction) * (height / along));
        }
        inside = stacked::MakeInside(arch, levels);
        parts.Inside = inside.get();
        constexpr double Apart = 0.15;  // the pin guide slides along the base there
        rest = stacked::MakeInside(arch, levels, Apart);
        parts.Rest = rest.get();
    }
    auto pieces = stacked::SplitShell(parts, levels, job);
    if (!pieces) {
        if (pieces.error().kind == Failure::Kind::Cancelled) return tl::unexpected(pieces.error());
        return Refuse(
            QObject::tr("The algorithm was not able to generate guides!\tAdjust the guide or the cutting planes.") +
            '\n' + QString::fromStdString(pieces.error().text));
    }
    design.Set(PinGuide, 0, std::move(pieces->PinGuide));
    design.Set(Platform, 0, std::move(pieces->Platform));
    design.Set(Carrier, 0, std::move(pieces->Carrier));
    design.Set(Base, 0, std::move(pieces->Base));
    design.Set(ReducedModel, 0, std::move(pieces->ReducedModel));
    return {};
}

Status InitializePinSupports(StackedGuideDesign& design, Job& job) {
    constexpr float Gap = 0.1f;
    auto room = stacked::Grow(design.Mesh(BlockoutSurface), Gap, job);
    if (!room) return tl::unexpected(room.error());
    design.Set(Clearance, 0, std::move(*room));
    for (auto& [number, site] : design.sites) {
        if (!site.isPin) continue;
        site.shape.Diameter = design.kind == Kind::Lite ? 7 : static_cast<float>(site.sleeve.Diameter);
        site.shape.Angle = design.isReduction ? 5 : 0;
        site.shape.Roundness = 0.25f;
    }
    return MakeSupports(design, true, job);
}

/// Bodies that lie apart, as one object.
xPolyDataPtr Merge(const std::vector<xPolyDataPtr>& bodies) {
    std::vector<xPolyData*> parts;
    for (const xPolyDataPtr& body : bodies) parts.push_back(body.get());
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(parts, all.get(), false, false);
    return all;
}

xPolyDataPtr Copy(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(mesh);
    return copy;
}

QString NameOf(const StackedConnector& connector) {
    return QObject::tr("Connector %1").arg(connector.number);
}

/// Where it stands, with its sizes.
Result<stacked::PlacedConnector> Place(const StackedGuideDesign& design, const StackedConnector& connector) {
    const TBRGPluginConnectorParams sizes(connector.size);
    const auto place = stacked::PlaceConnector(connector.near, design.Mesh(Clearance), LevelsOf(design), sizes);
    if (!place) return Refuse(QObject::tr("There is no jaw beside this place. Click one on the side of the guide."));
    return stacked::PlacedConnector{NameOf(connector).toStdString(), sizes, *place};
}

Status AttachPinSupports(StackedGuideDesign& design, Job& job) {
    if (!AnyIsCreated(design, true)) return Refuse(QObject::tr("At least one pin has to be added!"));
    if (design.connectors.empty()) return Refuse(QObject::tr("At least one connector has to be placed."));
    std::vector<stacked::PlacedConnector> connectors;
    for (const StackedConnector& one : design.connectors) {
        const auto placed = Place(design, one);
        if (!placed) return tl::unexpected(placed.error());
        connectors.push_back(*placed);
    }
    const Held pins = HeldBy(design, true);
    stacked::GuidePieces pieces{Copy(design.Mesh(PinGuide)), Copy(design.Mesh(Platform)), Copy(design.Mesh(Carrier)),
                                Copy(design.Mesh(Base)), nullptr};
    if (Status attached = stacked::AttachPins(pieces, pins.supports, design.Mesh(Clearance), LevelsOf(design), job);
        !attached)
        return attached;
    const auto locks =
        stacked::AttachConnectors(pieces, connectors, pins.supports, design.Mesh(Clearance), LevelsOf(design), job);
    if (!locks) return tl::unexpected(locks.error());
    design.Set(ConnectorPins, 0, Merge(*locks));
    design.Set(PinGuide, 0, std::move(pieces.PinGuide));
    design.Set(Platform, 0, std::move(pieces.Platform));
    design.Set(Carrier, 0, std::move(pieces.Carrier));
    design.Set(Base, 0, std::move(pieces.Base));
    return {};
}

Status InitializeImplantSupports(StackedGuideDesign& design, Job& job) {
    for (auto& [number, site] : design.sites) {
        if (site.isPin) continue;
        site.shape.Diameter = design.kind == Kind::Lite ? 12 : static_cast<float>(site.sleeve.Diameter);
        site.shape.Notches = design.isReduction ? 0 : 6;
        site.shape.Roundness = design.isReduction ? 0.25f : 0;
        site.shape.Angle = design.isReduction ? 5 : 0;
    }
    return MakeSupports(design, false, job);
}

Status NeedSleeve(StackedGuideDesign& design, Job&) {
    if (AnyIsCreated(design, false)) return {};
    return Refuse(QObject::tr("At least one sleeve support has to be enabled."));
}

/// Where the outline is drawn.
Status ShowCarrierPlane(StackedGuideDesign& design, Job&) {
    const stacked::GuideLevels levels = LevelsOf(design);
    xPolyDataPtr plane = MakePolyData();
    plane->DeepCopy(design.Mesh(Plane));
    constexpr double Over = 0.05;  // the guide's face, which would flicker through it
    for (vec3f& p : plane->Points()) p += vec3f(levels.Reduction.z * (levels.Carrier + Over));
    plane->PointsModified();
    design.Set(CarrierPlane, 0, std::move(plane));
    return {};
}

/// Through the middle of all supports.
Status InitializeBars(StackedGuideDesign& design, Job&) {
    constexpr float Diameter = 2.6f;
    const stacked::GuideLevels levels = LevelsOf(design);
    BarPath path;
    for (const int number : SitesOf(design, false)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create) continue;
        const vec3d middle = site.sleeve.Origin + normalized(site.sleeve.Direction) * (site.sleeve.Height / 2);
        path.points.push_back({middle.x, middle.y, middle.z});
        path.constraints.push_back(0);
        xParametricCrossSection& section = path.sections.emplace_back();
        section.shape = TCrossSectionShape::Circle;
        section.minorDiameter = Diameter;
    }
    design.bar = {};
    design.meshes.erase({Bar, 0});
    if (path.points.size() < 2) return {};
    design.bar = path;
    design.Set(Bar, 0, BarWorkflow::Sweep(path, vec3f(levels.Reduction.z)));
    return {};
}

Status AttachSupports(StackedGuideDesign& design, xPolyData* piece, const std::vector<xPolyData*>& joined, double from,
                      Job& job) {
    const Held sleeves = HeldBy(design, false);
    auto whole =
        stacked::AttachSleeves(piece, sleeves.supports, joined, design.Mesh(Base), from, LevelsOf(design), job);
    if (!whole) return tl::unexpected(whole.error());
    design.Set(Platform, 0, std::move(*whole));
    return {};
}

Status AttachBars(StackedGuideDesign& design, Job& job) {
    xPolyData* const laid = design.Mesh(Bar);
    if (!laid) return Refuse(QObject::tr("At least one bar has to be added and defined."));
    const stacked::GuideLevels levels = LevelsOf(design);
    xPolyDataPtr bar = Copy(laid);
    if (Status sound = UniteOverlaps(bar.get(), job); !sound) return sound;
    constexpr double High = 1000;
    const auto above = stacked::KeepBetween(bar.get(), levels.Reduction, levels.Gap, High, "Connector", job);
    if (!above) return tl::unexpected(above.error());
    return AttachSupports(design, design.Mesh(Platform), {above->get()}, levels.Gap, job);
}

/// The plate becomes part of the carrier guide, and carries the sleeves.
Status AttachOutline(StackedGuideDesign& design, Job& job) {
    if (design.outline.size() < 4) return Refuse(QObject::tr("Prosthesis outline curve has to be defined."));
    const stacked::GuideLevels levels = LevelsOf(design);
    auto plate = stacked::MakePlate(design.outline, design.Mesh(ReducedModel), design.outlineTolerance, levels, job);
    if (!plate) return tl::unexpected(plate.error());
    const Held pins = HeldBy(design, true);
    const auto rooms = stacked::MakeRooms(pins.supports, design.Mesh(Clearance), levels, job);
    if (!rooms) return tl::unexpected(rooms.error());
    const std::string step = "Carrier Guide Outline";
    for (const Role& role : {Carrier, Platform}) {
        auto joined = SolidChain(design.Mesh(role), 2, job).Unite(step, plate->get()).KeepLargest(step).Take();
        if (!joined) return tl::unexpected(joined.error());
        auto free = stacked::KeepOffBase(std::move(*joined), step, pins.supports, *rooms, design.Mesh(Base), job);
        if (!free) return tl::unexpected(free.error());
        design.Set(role, 0, std::move(*free));
    }
    return AttachSupports(design, design.Mesh(Platform), {}, levels.Carrier, job);
}

/// What the prosthesis stands on has to pass through the carrier guide to the implants.
Status OpenCarrier(StackedGuideDesign& design, Job& job) {
    constexpr double Radius = 4, Long = 100, Crumb = 0.02;
    const std::vector<int> implants = SitesOf(design, false);
    SolidChain chain(design.Mesh(Carrier), static_cast<int>(implants.size()) + 1, job);
    for (const int number : implants) {
        const GuideSleeve& sleeve = design.sites.at(number).sleeve;
        const auto way = bars::Revolve({{0, -Long}, {Radius, -Long}, {Radius, Long}, {0, Long}},
                                       ml::frame::upright(sleeve.Origin, normalized(sleeve.Direction)));
        chain.Subtract(Carrier.name, way.get());
    }
    auto open = chain.DropSmall(Carrier.name, Crumb).Take();
    if (!open) return tl::unexpected(open.error());
    if ((*open)->GetNumberOfRegions() > 1)
        return Refuse(
            QObject::tr("The carrier guide falls apart where the implants need their way through it. Go back and make "
                        "the guide or its outline wider there."));
    design.Set(Carrier, 0, std::move(*open));
    return {};
}

stacked::ConnectingCone ConeOf(const StackedCone& cone) {
    return {(QObject::tr("Connecting Cone") + ' ' + QString::number(cone.number)).toStdString(), cone.place,
            cone.sizes};
}

/// Without cones both stay as they are.
Status AttachCarrierCones(StackedGuideDesign& design, Job& job) {
    if (design.cones.empty()) return {};
    if (!design.Mesh(Prosthesis)) return Refuse(QObject::tr("Prosthesis has to be selected first."));
    std::vector<stacked::ConnectingCone> cones;
    for (const StackedCone& cone : design.cones) cones.push_back(ConeOf(cone));
    xPolyDataPtr carrier = Copy(design.Mesh(Carrier)), prosthesis = Copy(design.Mesh(Prosthesis));
    if (Status done = stacked::AttachCones(carrier, prosthesis, cones, design.conesTolerance, LevelsOf(design), job);
        !done)
        return done;
    design.Set(Carrier, 0, std::move(carrier));
    design.Set(Prosthesis, 0, std::move(prosthesis));
    return {};
}

Act<StackedGuideDesign> SetKind(int choice) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        std::tie(design.kind, design.isCombined) = KindOf(design, choice);
        const bool lite = design.kind == Kind::Lite;  // its pins sit in sleeves of metal
        design.platformThickness = lite ? 3 : 1.25f;
        design.baseThickness = lite ? 8 : 4;
        return {};
    };
}

bool IsLite(const StackedGuideDesign& design) {
    return design.kind == Kind::Lite;
}
bool IsNotLite(const StackedGuideDesign& design) {
    return design.kind != Kind::Lite;
}

Workflow<StackedGuideDesign> MakeTable(bool isReduction) {
    const std::map<Role, double> finished{{PinGuide, 0},     {Base, 1},          {Platform, 1},
                                          {Carrier, 1},      {BonePiece, 0},     {BoneModel, 0},
                                          {ReducedModel, 1}, {ConnectorPins, 1}, {Prosthesis, 0.5}};
    // clang-format off
    Workflow<StackedGuideDesign> table(isReduction ? 53 : 49,
                            isReduction ? "BRGPluginReconstruction" : "VadoraPluginReconstruction",
                            isReduction ? QT_TR_NOOP("BRG Reconstruction") : QT_TR_NOOP("VeruraZEDOZ Reconstruction"));
    table
        .step(EditObject, QT_TR_NOOP("Edit Object"), "ObjectEdit")
            .makes({Pin, Implant, Sleeve, Bore, Hole}).shows({{Model, 1}})
            .next(0, PathOfInsertion, QT_TR_NOOP("Next Step"))
        .step(PathOfInsertion, QT_TR_NOOP("Pin Guide Path of Insertion"), "StackedBlockout").makes({BlockoutSurface})
            .shows({{Model, 1}, {BlockoutSurface, 1}})
        .step(GuidePlanes, QT_TR_NOOP("Set Guide Planes"), "StackedPlanes").makes({Plane})
            .shows({{BlockoutSurface, 1}, {Plane, 0.5}, {Pin, 1}, {Implant, 1}, {Sleeve, 1}})
            .next(0, CreatePinGuide, QT_TR_NOOP("Next Step"), {NeedPlane, CreateBoneModels})
        .step(CreatePinGuide, QT_TR_NOOP("Create Pin Guide"), "StackedShell").makes({Shell, BonePiece, BoneModel})
            .shows({{BlockoutSurface, 1}, {Plane, 0.5}, {Pin, 1}, {Implant, 1}, {Sleeve, 1}, {Shell, 1}})
            .next(0, PinSupportDesign, QT_TR_NOOP("Next Step"), {CreateGuides, InitializePinSupports})
        .step(PinSupportDesign, QT_TR_NOOP("Pin Support Design"), "StackedPins")
            .makes({PinGuide, Base, Platform, Carrier, ReducedModel, PinSupport, Clearance, Connector})
            .shows({{PinGuide, 0.5}, {Base, 1}, {ReducedModel, 1}, {PinSupport, 0.5}, {Connector, 1}, {Pin, 1},
                    {Sleeve, 1}})
            .next(0, SleeveIndexing, QT_TR_NOOP("Next Step"), {AttachPinSupports, InitializeImplantSupports})
        .step(SleeveIndexing, QT_TR_NOOP("Sleeve Indexing"), "StackedSleeves").makes({SleeveSupport, ConnectorPins})
            .shows({{Base, 1}, {Platform, 1}, {ReducedModel, 1}, {SleeveSupport, 0.5}, {Implant, 1}, {Sleeve, 1}})
            .next(0, CarrierOutline, QT_TR_NOOP("Carrier Guide Outline"), {NeedSleeve, ShowCarrierPlane}).when(IsLite)
            .next(1, ConnectorBars, QT_TR_NOOP("Next Step"), {NeedSleeve, InitializeBars}).when(IsNotLite)
        .step(ConnectorBars, QT_TR_NOOP("Osteotomy Connector Bar Design"), "StackedBars").makes({Bar})
            .shows({{Base, 1}, {Platform, 1}, {ReducedModel, 0.5}, {SleeveSupport, 1}, {Bar, 1}})
            .next(0, CarrierModelation, QT_TR_NOOP("Next Step"), {AttachBars, OpenCarrier})
        .step(CarrierOutline, QT_TR_NOOP("Carrier Guide Outline"), "StackedOutline").makes({CarrierPlane})
            .shows({{Base, 1}, {Platform, 1}, {ReducedModel, 1}, {SleeveSupport, 0.5}, {CarrierPlane, 0.3}})
            .next(0, CarrierModelation, QT_TR_NOOP("Next Step"), {AttachOutline, OpenCarrier})
        .step(CarrierModelation, QT_TR_NOOP("Carrier Guide Modelation"), "StackedCones").makes({Cone})
            .shows({{Base, 1}, {Carrier, 1}, {Prosthesis, 0.5}, {Cone, 1}})
            .next(0, EditGuides, QT_TR_NOOP("Edit Guides && Add Text"), {AttachCarrierCones})
        .step(EditGuides, QT_TR_NOOP("Edit Guides & Add Text"), "StackedEdit").shows(finished)
            .next(0, ExportData, QT_TR_NOOP("Export Data"))
        .step(ExportData, QT_TR_NOOP("Export Data"), "StackedExport").shows(finished);
    // clang-format on
    table.from(PathOfInsertion);
    const std::vector<const char*> names =
        isReduction ? std::vector{QT_TR_NOOP("Next Step")}
                    : std::vector{QT_TR_NOOP("VeruraZEDOZ Standard"), QT_TR_NOOP("VeruraZEDOZ Natural FP1"),
                                  QT_TR_NOOP("VeruraZEDOZ LITE"), QT_TR_NOOP("RuvodAzoza Standard"),
                                  QT_TR_NOOP("RuvodAzoza LITE")};
    for (int choice = 0; const char* const name : names) {
        table.next(choice, GuidePlanes, name, {SetKind(choice), Blockout::Need<StackedGuideDesign>});
        ++choice;
    }
    return table;
}

Result<std::vector<StackedGuideDesign>> Begin(const WorkflowCase& material, bool isReduction) {
    const MeshPtr scan = material.lowerJaw ? material.lowerJaw : material.upperJaw;
    if (!scan || !material.stackedPlan || material.stackedPlan->sites.empty())
        return Refuse(
            QObject::tr("Guides that stack are made for implants and pins of the plan, on a scan of the jaw or "
                        "its bone. Open them from the planning window."));
    StackedGuideDesign design;
    const bool upper = !material.lowerJaw;
    design.jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
    design.step = EditObject;
    design.up = {0, 0, upper ? -1. : 1.};
    design.isReduction = isReduction;
    design.baseTolerance = isReduction ? 0.15f : 0;
    design.sites = material.stackedPlan->sites;
    design.meshes = material.stackedPlan->bodies;
    design.meshes[{Model, 0}] = scan;
    if (material.prosthesis) design.meshes[{Prosthesis, 0}] = material.prosthesis;
    return std::vector{design};
}

}  // namespace

QString StackedGuideDesign::PlaceOf(const Part& part) const {
    const auto site = sites.find(part.second % NextBore);
    if (!part.second || site == sites.end()) return {};
    return site->second.isPin ? site->second.name.section(' ', -1) : site->second.name;
}

QString StackedGuideDesign::NameOf(const Part& part) const {
    if (part.first == Cone) return QObject::tr("Connecting Cone") + ' ' + QString::number(part.second);
    if (part.first == Connector) return QObject::tr("Connector %1").arg(part.second);
    if (isReduction && part.first == BonePiece) return QObject::tr("PRE OP");
    if (isReduction && part.first == BoneModel) return QObject::tr("POST OP");
    return {};
}

std::pair<Kind, bool> StackedGuideWorkflow::KindOf(const StackedGuideDesign& design, int choice) {
    constexpr Kind kinds[]{Kind::Standard, Kind::Natural, Kind::Lite, Kind::Standard, Kind::Lite};
    if (design.isReduction) return {Kind::Lite, false};
    return {choice >= 0 && choice < std::ssize(kinds) ? kinds[choice] : Kind::Natural, choice == 3 || choice == 4};
}

QString StackedGuideWorkflow::FindUnfitPins(const StackedGuideDesign& design, Kind kind) {
    const std::vector<int> pins = SitesOf(design, true);
    if (pins.empty()) return QObject::tr("At least one pin has to be added!");
    if (design.isReduction) return {};
    const QString maker = "VeruraZEDOZ", body = kind == Kind::Lite ? "Metal sleeve" : "Sleeveless";
    const QStringList fitting{body + " - Long pin", body + " - Short pin"};
    for (const int number : pins)
        if (design.sites.at(number).sleeveMaker.compare(maker, Qt::CaseInsensitive) != 0)
            return QObject::tr("Only \"VeruraZEDOZ\" pins are allowed!");
    for (const int number : pins)
        if (!fitting.contains(design.sites.at(number).sleeveModel, Qt::CaseInsensitive))
            return QObject::tr("Only") + " \"" + fitting.join("\" or \"") + "\" " + QObject::tr("pins are allowed!");
    return {};
}

Act<StackedGuideDesign> StackedGuideWorkflow::SetPlane(const std::vector<vec3d>& places) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        constexpr double Least = 30;
        const vec3d across = places.size() == 4 ? cross(places[2] - places[0], places[3] - places[1]) : vec3d();
        if (length(across) < 1)
            return Refuse(QObject::tr("These places don't span a plane. Click four that stand around the jaw."));
        vec3d z = normalized(across);
        if (dot(z, design.up) < 0) z = -z;
        const vec3d middle = (places[0] + places[1] + places[2] + places[3]) / 4;
        double half = Least;
        for (const vec3d& place : places) half = std::max(half, 1.3 * distance(place, middle));
        design.Set(Plane, 0, MakePlaneMesh(ml::frame::upright(middle, z), half));
        return {};
    };
}

stacked::GuideLevels StackedGuideWorkflow::LevelsOf(const StackedGuideDesign& design) {
    stacked::GuideLevels levels;
    if (xPolyData* const plane = design.Mesh(Plane)) {
        const auto points = plane->Points();
        const auto& [a, b, c] = plane->Triangles().front();
        vec3d z = normalized(cross(vec3d(points[b]) - vec3d(points[a]), vec3d(points[c]) - vec3d(points[a])));
        if (dot(z, design.up) < 0) z = -z;
        levels.Reduction = ml::frame::upright((vec3d(points.front()) + vec3d(points.back())) / 2, z);
    }
    levels.Base = -design.baseThickness;
    levels.Platform = design.platformThickness;
    levels.Carrier = design.carrierThickness;
    levels.Model = -design.modelHeight;
    levels.Gap = design.baseTolerance;
    return levels;
}

Act<StackedGuideDesign> StackedGuideWorkflow::MakeShell(const std::vector<GuideWorkflow::Area>& areas,
                                                        const GuideShape& shape) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        GuideRecipe recipe;
        recipe.Shape = shape;
        recipe.Scan = design.Mesh(Model);
        auto shell = MakeSurgicalGuide(design.Mesh(BlockoutSurface), GuideWorkflow::CurvesOf(areas), recipe, job);
        if (!shell) return tl::unexpected(shell.error());
        design.Set(Shell, 0, std::move(*shell));
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::SetSupport(int site, const StackedSite& values, bool forAll) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        for (auto& [number, own] : design.sites) {
            if (own.isPin != values.isPin || (!forAll && number != site)) continue;
            own.create = values.create;
            own.parametric = values.parametric;
            own.holeDiameter = values.holeDiameter;
            own.shape = values.shape;
        }
        return MakeSupports(design, values.isPin, job);
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::PutConnector(const StackedConnector& connector) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        StackedConnector own = connector;
        auto known = std::ranges::find(design.connectors, own.number, &StackedConnector::number);
        if (known == design.connectors.end()) {
            own.number = design.connectors.empty() ? 1 : design.connectors.back().number + 1;
            known = design.connectors.insert(known, own);
        }
        *known = own;
        const auto placed = Place(design, own);
        if (!placed) return tl::unexpected(placed.error());
        auto made = xBRGPluginConnector::Make(placed->Sizes, 0, job);
        if (!made) return tl::unexpected(made.error());
        made->MoveTo(placed->Place);
        std::vector<xPolyDataPtr> parts;
        for (xPolyDataPtr* const part : {&made->Body, &made->Top, &made->Pin}) parts.push_back(std::move(*part));
        design.Set(Connector, own.number, Merge(parts));
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::RemoveConnectors(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            std::erase_if(design.connectors, [&](const auto& one) { return one.number == number; });
            design.meshes.erase({Connector, number});
        }
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::SetProsthesis(const MeshPtr& prosthesis) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        if (!xMeshLibrary::IsMeshClosed(prosthesis.get())) return Refuse(QObject::tr("Prosthesis has boundary edges."));
        design.meshes[{Prosthesis, 0}] = prosthesis;
        return {};
    };
}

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
        design.outline = outline;
        design.outlineTolerance = tolerance;
        return {};
    };
}

Act<StackedGuideDesign> StackedGuideWorkflow::LayBar(const BarPath& path) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.bar = path;
        design.Set(Bar, 0, BarWorkflow::Sweep(path, vec3f(LevelsOf(design).Reduction.z)));
        return {};
    };
}

const Workflow<StackedGuideDesign>& StackedGuideWorkflow::Table() {
    static const Workflow<StackedGuideDesign> table = MakeTable(false);
    return table;
}

const Workflow<StackedGuideDesign>& StackedGuideWorkflow::ReductionTable() {
    static const Workflow<StackedGuideDesign> table = MakeTable(true);
    return table;
}

void StackedGuideWorkflow::Register() {
    const char* const needs = QT_TR_NOOP(
        "<b>Requirements:<ul><li>Scan of the jaw, or its bone<li>Implants and fixation pins with sleeves in the "
        "plan</ul>");
    Workflows::Register<StackedGuideDesign>(Table(), "SurgicalGuide", needs,
                                            [](const WorkflowCase& material) { return Begin(material, false); });
    Workflows::Register<StackedGuideDesign>(ReductionTable(), "SurgicalGuide", needs,
                                            [](const WorkflowCase& material) { return Begin(material, true); });
}
