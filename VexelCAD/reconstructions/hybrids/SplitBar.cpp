#include "VexelCAD/reconstructions/hybrids/SplitBar.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/hybrids/HybridTeeth.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace HybridTeeth;
using BarRoles::Bar;
using CrownWorkflow::Finished;

namespace {

constexpr float ShrinkValue = 0.4f;  ///< mm

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

ml::vec3f UpOf(const CrownDesign& design) {
    ml::vec3f up;
    for (const int tooth : design.Crowned()) up += design.DirectionOf(tooth);
    return normalized(up);
}

Result<xPolyDataPtr> CloseWaxup(const CrownDesign& design, Job& job) {
    xPolyDataPtr waxup = MakePolyData();
    xMeshLibrary::CopyMesh(design.Mesh(WaxupWorkflow::Waxup), waxup.get(), false, false);
    if (Status closed = xMeshLibrary::FillAllHoles(waxup.get(), 0, true, false, false, job); !closed)
        return tl::unexpected(closed.error());
    if (waxup->ComputeVolume() < 0) waxup->ReversePolys();
    return waxup;
}

/// Towards the gum it goes on, as the bar stands there.
Status CutWaxupBack(CrownDesign& design, Job& job) {
    constexpr int Samples = 300;
    constexpr float Down = 1.5f;
    auto waxup = CloseWaxup(design, job);
    if (!waxup) return tl::unexpected(waxup.error());
    xPolyDataPtr reduced = MakePolyData();
    if (const Status cut =
            xMeshLibrary::MeshOffsetViaDistanceMap(waxup->get(), -ShrinkValue, reduced.get(), false, Samples, job);
        !cut)
        return cut;
    std::vector<xPolyDataPtr> lower;
    std::vector<xPolyData*> all{reduced.get()};
    for (const float step : {1.f, 2.f}) {
        xPolyDataPtr copy = MakePolyData();
        xMeshLibrary::CopyMesh(reduced.get(), copy.get(), false, false);
        for (ml::vec3f& p : copy->Points()) p -= UpOf(design) * (step * Down);
        copy->PointsModified();
        all.push_back(lower.emplace_back(std::move(copy)).get());
    }
    auto body = UniteAll(all, job);
    if (!body) return tl::unexpected(body.error());
    design.Set(SplitBar::SplitWaxup, 0, std::move(*body));
    design.meshes[{BarRoles::Gum, 0}] = design.Shared(Roles::Model);
    return {};
}

bool HasSeveral(const Design& any) {
    const auto& design = static_cast<const HybridDesign&>(any);
    return std::ranges::count_if(design.teeth, [&](const auto& one) { return IsScrewed(design.KindOf(one.first)); }) >
           1;
}

/// What the user has drawn may reach out of the waxup.
Status StayWithin(BarDesign& design, Job& job) {
    xPolyData *const bar = design.Mesh(Bar), *const waxup = design.Mesh(SplitBar::SplitWaxup);
    if (!bar || !waxup) return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    xPolyDataPtr body = MakePolyData();
    xMeshLibrary::CopyMesh(bar, body.get(), false, false);
    if (const Status cut = xMeshLibrary::Combine(body.get(), waxup, BooleanIntersection, job); !cut) return cut;
    // Even triangles in place of the slivers that the cut leaves: more is joined to it.
    constexpr int Samples = 350;
    constexpr float Rounding = -0.01f;
    xPolyDataPtr even = MakePolyData();
    if (const Status made =
            xMeshLibrary::MeshOffsetViaDistanceMap(body.get(), Rounding, even.get(), false, Samples, job);
        !made)
        return made;
    auto left = SolidChain(std::move(even), 1, job).KeepLargest(Tr("Split Bar")).Take();
    if (!left) return tl::unexpected(left.error());
    design.Set(Bar, 0, std::move(*left));
    return {};
}

/// Those of deep seats may pass through themselves, and nothing sound could be cut with them. What fits is the inside
/// of the abutments, so they needn't be exact.
Status MakeRooms(CrownDesign& design, Job& job) {
    constexpr int Samples = 200;
    constexpr float Wider = 0.01f;
    if (Status made = BarOnCustomAbutments::MakeRooms(design, job); !made) return made;
    for (const int tooth : design.Crowned()) {
        xPolyDataPtr room = MakePolyData();
        const Status sound = xMeshLibrary::MeshOffsetViaDistanceMap(design.Mesh(BarRoles::Room, tooth), Wider,
                                                                    room.get(), false, Samples, job);
        if (!sound) return OfTooth(tooth, sound.error());
        design.Set(BarRoles::Room, tooth, std::move(room));
    }
    return {};
}

const WorkflowTable& Table() {
    static const WorkflowTable table = [] {
        WorkflowTable own = BarWorkflow::Table();
        own.element = "SplitBarReconstruction";
        own.name = QT_TR_NOOP("Split Bar");
        own.jaws = "SplitBarOpposingReconstructionsMap";
        auto& margin = own.steps.at(TelescopicBar::MarginLine);
        margin.title = QT_TR_NOOP("Split Bar Margin");
        margin.makes.insert(SplitBar::SplitWaxup);
        auto& shape = own.steps.at(TelescopicBar::Shape);
        shape.title = QT_TR_NOOP("Split Bar");
        shape.ways.front().acts.insert(shape.ways.front().acts.begin(), Workflow<BarDesign>::Any(StayWithin));
        for (const int step : {TelescopicBar::MarginLine, TelescopicBar::InsertDirection, TelescopicBar::Shape})
            own.steps.at(step).shows[SplitBar::SplitWaxup] = 0.3;
        return own;
    }();
    return table;
}

std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start = BarOnCustomAbutments::Start(hosts);
    for (std::size_t i = 0; i < start.size(); ++i)
        start[i].meshes[{SplitBar::SplitWaxup, 0}] = hosts[i]->Shared(SplitBar::SplitWaxup);
    return TelescopicBar::Open(std::move(start), Table());
}

/// Where a low waxup hardly covers the bar it has a hole, or is thin: the user is told.
void RemarkHoles(CrownDesign& design, const BarDesign& bar, xPolyData* waxup) {
    constexpr double Least = 0.3, Above = 30;
    const auto surface = waxup->polygon_tree();
    const ml::vec3d up(bar.up);
    std::set<int> bare;
    for (const auto& [part, body] : bar.meshes) {
        if (!(part.first == BarRoles::Merged)) continue;
        for (const ml::vec3f& p : body->Points()) {
            const auto top = surface->first_hit({ml::vec3d(p) + up * Above, up * -1.}, 0, 2 * Above);
            if (!top || Above - top.t > Least) continue;
            const auto away = [&](const auto& one) { return distance(one.second.seat.platform, p); };
            bare.insert(std::ranges::min_element(bar.abutments, {}, away)->first);
        }
    }
    for (const int tooth : bare)
        Remark(design, {tooth},
               Tr("The bar reaches through the waxup here, or nearly. Make the waxup higher, or the bar lower."));
}

/// The waxup without the room for the bar, on which it can be put.
Status MakeOverdenture(CrownDesign& design, Job& job) {
    constexpr float Gap = 0.1f;
    const BarDesign bar = BarWorkflow::TakeJaw(*design.guest, design.jaw);
    const MeshPtr jaw = BarWorkflow::MakeJawWithBar(bar);
    if (!jaw) return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    auto waxup = CloseWaxup(design, job);
    if (!waxup) return tl::unexpected(waxup.error());
    design.remarks.clear();
    RemarkHoles(design, bar, waxup->get());
    const auto room =
        BlockOutUndercuts(jaw.get(), ml::vec3d(bar.up), {.Offset = Gap, .Retention = 0, .Spacing = 0.15f}, job);
    if (!room) return tl::unexpected(room.error());
    constexpr double Crumb = 0.05;
    const std::string step = Tr("Overdenture");
    auto body = SolidChain(std::move(*waxup), 2, job).Subtract(step, room->get()).DropSmall(step, Crumb).Take();
    if (!body) return tl::unexpected(body.error());
    const std::vector<int> teeth = design.Restored();
    design.bodies.clear();
    for (const int tooth : teeth) design.bodies[tooth] = teeth.front();
    // It sits on the bar, and no longer on what the crowns were made for.
    std::erase_if(design.meshes, [](const auto& mesh) {
        const Role& role = mesh.first.first;
        return role == CrownWorkflow::Bottom || role == CrownWorkflow::Prepared || role == CrownWorkflow::ScrewAccess;
    });
    for (auto& [tooth, margin] : design.margins) margin.points.clear();
    design.Set(Finished, teeth.front(), std::move(*body));
    return {};
}

}  // namespace

void SplitBar::AddSteps(WorkflowTable& waxup, const Steps& steps) {
    const auto any = &Workflow<CrownDesign>::Any;
    auto& ways = waxup.steps.at(steps.screws).ways;
    ways.push_back({static_cast<int>(ways.size()),
                    steps.bar,
                    QT_TR_NOOP("Split Bar"),
                    {any(WaxupBridge::TakeHand), For(IsScrewed, WaxupAbutments::Shape({})), For(IsScrewed, MakeRooms),
                     any(CutWaxupBack)},
                    HasSeveral});
    auto& bar = waxup.steps[steps.bar];
    bar.title = QT_TR_NOOP("Split Bar");
    bar.makes = {WaxupAbutments::Abutment, BarRoles::Room, BarRoles::Gum, SplitWaxup};
    bar.guest = Open;
    bar.ways = {{0, steps.overdenture, QT_TR_NOOP("Overdenture"), {any(MakeOverdenture)}, {}}};
    auto& overdenture = waxup.steps[steps.overdenture];
    overdenture.title = QT_TR_NOOP("Free Form Modeling");
    overdenture.panel = "CrownFinish";
    overdenture.makes = {Finished};
    overdenture.shows = {{Roles::Model, 1}, {CrownWorkflow::Antagonist, 0}, {Finished, 1}};
}

void SplitBar::Register() {
    Guests::Register<CrownDesign>(Table());
}
