/*
 * Adds a bar under a waxup that is divided into a part on the implants and the crowns over it. The
 * way from the screw step makes abutments, the rooms for them and a waxup that is cut back, and
 * then opens a bar workflow as guest on these. There the user draws margins and shapes the bars,
 * and before the design goes on, each bar is cut to the waxup shrunk by its own amount. The
 * cut-back waxup, kept under the role SplitWaxup, links the two works.
 */
#include "VexelCAD/reconstructions/hybrids/SplitBar.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace HybridTeeth;
using BarRoles::Bar;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

// The common direction of all crowned teeth, each with the same weight.
ml::vec3f UpOf(const CrownDesign& design) {
    ml::vec3f up;
    for (const int tooth : design.Crowned()) up += design.DirectionOf(tooth);
    return normalized(up);
}

/// As exact for a few teeth as for a whole arch, and as fast. `grid`: mm.
Status Offset(xPolyData* body, float by, double grid, xPolyData* made, Job& job) {
    std::array<double, 6> box;
    body->GetBounds(box.data());
    const double longest = std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]});
    // Samples along the longest side. With a grid of 0.2, a body of 60 mm gets 300. One of 8 mm
    // would get 40 and is raised to 50; one of 90 mm would get 450 and is held at 350, which makes
    // its grid coarser, about 0.26.
    const int samples = std::clamp(static_cast<int>(longest / grid), 50, 350);
    return xMeshLibrary::MeshOffsetViaDistanceMap(body, by, made, false, samples, job);
}

Result<xPolyDataPtr> CloseWaxup(const CrownDesign& design, Job& job) {
    // Works on a copy, as the design's waxup is shared and must keep its open rim. It is turned
    // outwards only after the holes are filled: an open surface has no clear inside.
    xPolyDataPtr waxup = MakePolyData();
    xMeshLibrary::CopyMesh(design.Mesh(WaxupWorkflow::Waxup), waxup.get(), false, false);
    if (Status closed = xMeshLibrary::FillAllHoles(waxup.get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    FaceOutwards(*waxup);
    return waxup;
}

/// The waxup without that much all around. Towards the gum it goes on, as the bar stands there.
Result<xPolyDataPtr> ShrinkWaxup(const CrownDesign& design, float by, const ml::vec3f& up, Job& job) {
    // The shrunk body is joined with copies of itself that are 1.5 and 3 mm lower. The one in the
    // middle keeps the union without gaps wherever the body is at least 1.5 mm high.
    constexpr float Down = 1.5f;
    auto waxup = CloseWaxup(design, job);
    if (!waxup) return waxup;
    xPolyDataPtr reduced = MakePolyData();
    if (const Status cut = Offset(waxup->get(), -by, 0.2, reduced.get(), job); !cut) return tl::unexpected(cut.error());
    // Owns the lowered copies. `all` has only plain pointers to them, so this must live until they
    // are united.
    std::vector<xPolyDataPtr> lower;
    std::vector<xPolyData*> all{reduced.get()};
    for (const float step : {1.f, 2.f}) {
        xPolyDataPtr copy = MakePolyData();
        xMeshLibrary::CopyMesh(reduced.get(), copy.get(), false, false);
        for (ml::vec3f& p : copy->Points()) p -= up * (step * Down);
        copy->PointsModified();
        all.push_back(lower.emplace_back(std::move(copy)).get());
    }
    return UniteAll(all, job);
}

Status CutWaxupBack(CrownDesign& design, Job& job) {
    // The amount for a bar with default settings, as the user hasn't shaped any yet. StayWithin
    // counts on this and takes the result for that amount.
    auto body = ShrinkWaxup(design, OneBar().shrink, UpOf(design), job);
    if (!body) return tl::unexpected(body.error());
    design.Set(SplitBar::SplitWaxup, 0, std::move(*body));
    design.meshes[{BarRoles::Gum, 0}] = design.Shared(Roles::Model);
    return {};
}

bool HasSeveral(const Design& any) {
    const auto& design = static_cast<const HybridDesign&>(any);
    // A bar needs at least two screwed teeth to join, so the way is closed for fewer.
    return std::ranges::count_if(design.teeth, [&](const auto& one) { return IsScrewed(design.KindOf(one.first)); }) >
           1;
}

/// Of the bar on whose margin line the piece stands.
float ShrinkOf(xPolyData& piece, const TelescopicShape& shape) {
    const auto surface = piece.polygon_tree();
    float shrink = shape.shrink, least = std::numeric_limits<float>::max();
    // The nearest bar is found by the first point of its margin line, so no line may be empty.
    // Squared distances do for comparing: with 0.04 and 25 the first bar wins. Without any bars
    // the shape's own amount is used.
    for (std::size_t bar = 0; bar < shape.Count(); ++bar)
        if (const float away = surface->closest(shape.At(bar).margin.front()).distance2; away < least)
            least = away, shrink = shape.At(bar).shrink;
    return shrink;
}

/// What the user has drawn may reach out of the waxup. Each bar stays as far within it as he wants.
Status StayWithin(BarDesign& design, Job& job) {
    xPolyData* const bar = design.Mesh(Bar);
    if (!bar || !design.Mesh(SplitBar::SplitWaxup))
        return Fail(Failure::Kind::NotFound, Tr("There is no bar any more."));
    // One waxup for each different amount, as shrinking is slow. Three bars with 1, 1 and 1.5 need
    // two waxups, and the one for the default amount is there from the start.
    std::map<float, MeshPtr> waxups{{OneBar().shrink, design.Shared(SplitBar::SplitWaxup)}};
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(bar, pieces, false);
    // The bars are cut one by one, since each may have another amount. The cut changes the piece
    // itself, and the pieces are merged again afterwards.
    for (const xPolyDataPtr& piece : pieces) {
        const float shrink = ShrinkOf(*piece, design.telescopic);
        if (!waxups.count(shrink)) {
            auto waxup = ShrinkWaxup(design, shrink, design.up, job);
            if (!waxup) return tl::unexpected(waxup.error());
            waxups[shrink] = MeshPtr(std::move(*waxup));
        }
        if (const Status cut = xMeshLibrary::Combine(piece.get(), waxups[shrink].get(), BooleanIntersection, job); !cut)
            return cut;
    }
    std::vector<xPolyData*> all;
    for (const xPolyDataPtr& piece : pieces) all.push_back(piece.get());
    xPolyDataPtr body = MakePolyData();
    xMeshLibrary::MergePolys(all, body.get(), true, false);
    // Even triangles in place of the slivers that the cut leaves: more is joined to it.
    constexpr float Rounding = -0.01f;
    xPolyDataPtr even = MakePolyData();
    if (const Status made = Offset(body.get(), Rounding, 0.13, even.get(), job); !made) return made;
    constexpr double Small = 0.05;
    // With several bars, a small share lets the shorter ones stay beside the longest while crumbs
    // of the cut go. A single bar is held to the full share.
    const double share = design.telescopic.others.empty() ? 1 : Small;
    auto left = SolidChain(std::move(even), 1, job).DropSmall(Tr("Split Bar"), share).Take();
    if (!left) return tl::unexpected(left.error());
    design.Set(Bar, 0, std::move(*left));
    return {};
}

/// Whatever the teeth would get without a bar.
Status ShapeAll(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned())
        if (Status made = WaxupAbutments::Shape({}, tooth)(design, job); !made) return made;
    return {};
}

/// Those of deep seats may pass through themselves, and nothing sound could be cut with them. What fits is the inside
/// of the abutments, so they needn't be exact.
Status MakeRooms(CrownDesign& design, Job& job) {
    // The surface is made anew from a distance map, 0.01 mm wider, which replaces one that may
    // cross itself. A failure names the tooth.
    constexpr float Wider = 0.01f;
    if (Status made = BarOnCustomAbutments::MakeRooms(design, job); !made) return made;
    for (const int tooth : design.Crowned()) {
        xPolyDataPtr room = MakePolyData();
        const Status sound = Offset(design.Mesh(BarRoles::Room, tooth), Wider, 0.08, room.get(), job);
        if (!sound) return OfTooth(tooth, sound.error());
        design.Set(BarRoles::Room, tooth, std::move(room));
    }
    return {};
}

const WorkflowTable& Table() {
    static const WorkflowTable table = [] {
        // A copy of the bar workflow with its own names, which shows the cut-back waxup in place
        // of the full one at the margin step.
        WorkflowTable own = BarWorkflow::Table();
        own.element = "SplitBarReconstruction";
        own.name = QT_TR_NOOP("Split Bar");
        own.jaws = "SplitBarOpposingReconstructionsMap";
        auto& margin = own.steps.at(TelescopicBar::MarginLine);
        margin.title = QT_TR_NOOP("Split Bar Margin");
        margin.panel = "SplitBarMargins";
        margin.makes.insert(SplitBar::SplitWaxup);
        margin.shows.erase(WaxupWorkflow::Waxup);
        auto& shape = own.steps.at(TelescopicBar::Shape);
        shape.title = QT_TR_NOOP("Split Bar");
        auto& acts = shape.ways.front().acts;
        // Must come first: the acts after it go on with the bar, and they need it already cut to
        // the waxup.
        acts.insert(acts.begin(), Workflow<BarDesign>::Any(StayWithin));
        for (const int step : {TelescopicBar::MarginLine, TelescopicBar::InsertDirection, TelescopicBar::Shape})
            own.steps.at(step).shows[SplitBar::SplitWaxup] = 0.3;
        return own;
    }();
    return table;
}

std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start = BarOnCustomAbutments::Start(hosts);
    // Relies on Start giving one design for each host, in the same order. The full waxup goes
    // along with the cut-back one because StayWithin shrinks it again for bars with another
    // amount. Both are shared, not copied.
    for (std::size_t i = 0; i < start.size(); ++i) {
        start[i].isSplit = true;
        for (const Role& role : {SplitBar::SplitWaxup, WaxupWorkflow::Waxup})
            start[i].meshes[{role, 0}] = hosts[i]->Shared(role);
    }
    return TelescopicBar::Open(std::move(start), Table(), true);
}

}  // namespace

void SplitBar::AddStep(WorkflowTable& waxup, int screws, int number) {
    const auto any = &Workflow<CrownDesign>::Any;
    constexpr int Choice = 5;  // projects know the way by it
    auto& ways = waxup.steps.at(screws).ways;
    // The acts build on each other: the rooms are made for the abutments, so these come first. The
    // waxup is cut back for the whole jaw, whatever the teeth stand on.
    ways.push_back(
        {Choice,
         number,
         QT_TR_NOOP("Split Bar"),
         {any(WaxupBridge::TakeHand), For(IsScrewed, ShapeAll), For(IsScrewed, MakeRooms), any(CutWaxupBack)},
         HasSeveral});
    // Adds the step, so `number` must not be in use in the table. What it makes are the roles that
    // the acts above fill on the way in.
    auto& bar = waxup.steps[number];
    bar.title = QT_TR_NOOP("Split Bar");
    bar.makes = {WaxupAbutments::Abutment, BarRoles::Room, BarRoles::Gum, SplitWaxup};
    bar.guest = Open;
}

void SplitBar::Register() {
    Guests::Register<CrownDesign>(Table());
}
