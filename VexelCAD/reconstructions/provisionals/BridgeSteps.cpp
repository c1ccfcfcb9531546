/*
 * Turns the wax volume into the finished bridge, either directly or by way of shrinking. Both ways
 * start in MakeBody, which takes gum, bar and the other jaw out of the wax, and end in Finish,
 * which opens the screws and looks for thin walls. For shrinking, BeginReducing stores the body as
 * ShrinkBase with a value for each point that tells what to keep, and MakeReducedBridge later
 * builds on that base. Volume and blockout surface must be in the design beforehand.
 */
#include <numbers>

#include "VexelCAD/library/bridges/relief.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/bars/CoverBar.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/provisionals/Placing.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"

using namespace ProvisionalWorkflow;
using CrownWorkflow::Antagonist;
using CrownWorkflow::ScrewAccess;
using CrownWorkflow::ShrinkBase;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// Teeth that were modelled in wax may be too high.
Status ClearOtherJaw(CrownDesign& design, xPolyDataPtr& body, Job& job) {
    xPolyData* const other = design.Mesh(Antagonist);
    if (!other) return {};
    constexpr double Nothing = 0.05;
    const double before = body->ComputeVolume();
    // The other jaw faces this one, so up is reversed for it.
    const xPolyDataPtr above = bridges::MakeGround(body.get(), other, {.up = -UpOf(design)});
    auto free = SolidChain(body.get(), 2, job).Subtract("Bite", above.get()).KeepLargest("Bite").Take();
    if (!free) return tl::unexpected(free.error());
    // Includes any piece that the cut separated and KeepLargest dropped.
    const double taken = before - (*free)->ComputeVolume();
    // Below this the body stays untouched: going from 200 to 199.97 is no reason for a remark.
    if (taken < Nothing) return {};
    body = std::move(*free);
    Remark(design, design.Restored(),
           QObject::tr("It reached into the other jaw, and %1 mm³ were cut off.").arg(taken, 0, 'f', 1).toStdString());
    return {};
}

/// Where a channel leaves the wax, or a pillar nearly does, little is left around it, which breaks easily. So does what
/// hangs down thin beside the bar.
void WarnOfThinWalls(CrownDesign& design, xPolyData* bridge, float sound) {
    // Sends rays outwards from the axis of each open, straight channel, in 24 directions 15
    // degrees apart and at heights from 0 to 19.5. `sound` is the thickness from which a wall is
    // good enough.
    constexpr float Rounded = 0.02f, Far = 20, High = 20, Step = 0.5f, Wall = 2;
    constexpr int Around = 24;
    const auto surface = bridge->polygon_tree();
    for (const auto& [tooth, plan] : Own(design).channels) {
        if (!plan.params.ExtendTube || plan.channel.Inclined) continue;
        const abutments::Frame frame(plan.seat.platform, plan.seat.axis);
        float atScrew = sound, beside = sound;
        for (int i = 0; i < Around; ++i) {
            const double angle = 2 * std::numbers::pi * i / Around;
            const ml::vec3d way(std::cos(angle), std::sin(angle), 0);
            float before = sound;  // one that is thin at a single height is an edge
            for (float height = 0; height < High; height += Step) {
                const ml::vec3d from(frame.Out({0, 0, height})), to(frame.Out(way + ml::vec3d(0, 0, height)));
                std::vector<float> walls;
                for (const auto& hit : surface->hits({from, to - from}, 0, Far)) walls.push_back(hit.t);
                std::ranges::sort(walls);
                // The ray starts in the open channel, so the first hit enters the wall and the
                // second leaves it: hits at 1.3 and 1.6 mean 0.3. With fewer than two there is no
                // wall to measure, and it counts as sound.
                const float here = walls.size() > 1 ? walls[1] - walls[0] : sound;
                // Tells the wall of the screw from parts farther out: with a slot of 1.2, a wall
                // that begins before 3.2 is the screw's.
                const bool isNear = walls.empty() || walls.front() < plan.channel.SlotRadii + Wall;
                float& thinnest = isNear ? atScrew : beside;
                // Takes the thicker of two neighbouring heights, so only a wall that is thin at
                // both counts: 0.2 after 0.6 gives 0.6, but 0.3 after 0.2 gives 0.3.
                thinnest = std::min(thinnest, std::max(here, before));
                before = here;
            }
        }
        const auto warn = [&, tooth = tooth](float thinnest, const QString& text) {
            // With a sound wall of 0.4 the remark comes below 0.38.
            if (thinnest < sound - Rounded) Remark(design, {tooth}, text.arg(thinnest, 0, 'f', 1).toStdString());
        };
        warn(atScrew, QObject::tr("The wall around its screw is only %1 mm thick in places."));
        warn(beside, QObject::tr("Away from its screw it is only %1 mm thick in places, which break off easily."));
    }
}

/// What lies below the wax, where pillars leave it on their way to the gum.
xPolyDataPtr BelowWax(const CrownDesign& design, xPolyData* body) {
    constexpr float Down = -0.3f;
    const ml::vec3f up = UpOf(design);
    xPolyData* const wax = design.Mesh(Volume);
    const auto points = wax->Points();
    std::vector<ml::triangle_ids> underside;
    // Takes triangles that face down by more than about 17 degrees and leaves out steep sides.
    // Swapping two corners turns them over, so that they face up as the ground does.
    for (const auto& [a, b, c] : wax->Triangles())
        if (dot(ml::normalized(cross(points[b] - points[a], points[c] - points[a])), up) < Down)
            underside.push_back({a, c, b});
    return bridges::MakeGround(body, MakeMesh(points, underside).get(), {.up = up});
}

/// What the wax has to cover at least, so that it doesn't break over the bar; null without a bar.
Result<xPolyDataPtr> MakeCover(const CrownDesign& design, const TBlockoutParams& blockout, Job& job) {
    // Null is a valid result here, apart from an error, so callers check for both.
    xPolyData* const bar = design.Mesh(Bar);
    if (!bar || blockout.MinimalThickness <= 0) return xPolyDataPtr();
    // Measured from the bar, so the gap counts too: an offset of 0.05 and a thickness of 0.5 give
    // 0.55.
    auto cover = BarWorkflow::CoverBar(bar, blockout.Offset + blockout.MinimalThickness, job);
    if (!cover) return cover;
    return SolidChain(cover->get(), 1, job)
        .Subtract(Tr("Minimal Thickness"), BelowWax(design, cover->get()).get())
        .Take();
}

/// The wax without what gum and bar take of it, still closed over its screws. `grows`: where it is thin over the bar.
Result<xPolyDataPtr> MakeBody(CrownDesign& design, bool grows, Job& job) {
    constexpr double Grown = 0.5;  // mm3
    // Remarks of an earlier run would pile up otherwise; the steps below add their own.
    design.remarks.clear();
    const std::string step = Tr("Blockout Cut");
    // The default Result holds null and no error, so both cases go the same way from here.
    const auto cover = grows ? MakeCover(design, Own(design).blockout, job) : Result<xPolyDataPtr>();
    if (!cover) return tl::unexpected(cover.error());
    auto whole = SolidChain(design.Mesh(Volume), 1, job).Unite(Tr("Minimal Thickness"), cover->get()).Take();
    if (!whole) return whole;
    if ((*whole)->ComputeVolume() > design.Mesh(Volume)->ComputeVolume() + Grown)
        Remark(design, design.Restored(),
               QObject::tr("It grew over the bar, where it would be thinner than %1 mm. Look at its contacts.")
                   .arg(Own(design).blockout.MinimalThickness, 0, 'f', 2)
                   .toStdString());
    // Comes after the cover was added, so that whatever of it lies within the blockout is taken
    // away again.
    auto body =
        SolidChain(whole->get(), 2, job).Subtract(step, design.Mesh(Roles::BlockoutSurface)).KeepLargest(step).Take();
    if (!body) return body;
    if (Status free = ClearOtherJaw(design, *body, job); !free) return tl::unexpected(free.error());
    return body;
}

/// Opens it to its screws. `sound`: as thick as the wall around them has to be.
Status Finish(CrownDesign& design, xPolyDataPtr body, float sound, Job& job) {
    constexpr float Below = 3;
    const std::vector<int> teeth = design.Restored();
    // All restored teeth share one body, stored under the first of them. The list must not be
    // empty.
    for (const int tooth : teeth) design.bodies[tooth] = teeth.front();
    design.Set(Bridge, teeth.front(), std::move(body));
    for (const auto& [tooth, plan] : Own(design).channels) {
        // Erased for closed channels too, or an old access would still be cut.
        design.meshes.erase({ScrewAccess, tooth});
        if (plan.params.ExtendTube) design.Set(ScrewAccess, tooth, MakeScrewAccess(plan, Below));
    }
    // Has to come before the walls are measured, as those rays start inside the open channel.
    if (Status open = CrownWorkflow::CutScrewAccesses(design, job); !open) return open;
    WarnOfThinWalls(design, design.Mesh(Bridge, teeth.front()), sound);
    return {};
}

/// What lies on gum and bar keeps its place, and so does the wall around each screw.
std::vector<float> FindKept(const CrownDesign& design, xPolyData& body) {
    // Gives one value per point, in their order and at most 1; zero or less means that the point
    // lies on the blockout or within the wall of a screw. A point 0.04 from the surface gets
    // -0.01.
    constexpr float Far = 1, On = 0.05f;
    const auto fit = design.Mesh(Roles::BlockoutSurface)->polygon_tree();
    const auto& own = static_cast<const ProvisionalDesign&>(design);
    std::vector<float> away;
    for (const ml::vec3f& p : body.Points()) {
        // The limit is a squared distance, as is the result.
        const auto near = fit->closest(p, Far * Far);
        float least = near ? std::sqrt(near.distance2) - On : Far;
        for (const auto& [tooth, plan] : own.channels)
            if (plan.params.ExtendTube)
                least = std::min(least, static_cast<float>(abutments::DistanceToChannel(plan.seat, plan.channel, p)) -
                                            own.tubeThickness);
        away.push_back(std::min(least, Far));
    }
    return away;
}

}  // namespace

Status ProvisionalWorkflow::MakeBridge(CrownDesign& design, Job& job) {
    constexpr float Sound = 0.4f;
    auto body = MakeBody(design, design.anticipatesThickness, job);
    return body ? Finish(design, std::move(*body), Sound, job) : tl::unexpected(body.error());
}

Status ProvisionalWorkflow::BeginReducing(CrownDesign& design, Job& job) {
    // Doesn't grow over the bar yet, because shrinking would thin that again; MakeReducedBridge
    // adds the cover afterwards.
    auto body = MakeBody(design, false, job);
    if (!body) return tl::unexpected(body.error());
    std::vector<unsigned char> held(static_cast<std::size_t>((*body)->GetNumberOfPoints()));
    // Changes the points, so it has to come before FindKept, whose values go by point.
    xMeshLibrary::Subdivide(body->get(), held, nullptr, 0.5f, 5);
    const int first = design.teeth.begin()->first;  // which the user sees chosen
    design.shrinkAreas.clear();
    // Reads the body, which the next line moves away.
    design.shrinkAreas[first].keep = FindKept(design, **body);
    design.Set(ShrinkBase, first, std::move(*body));
    return {};
}

Status ProvisionalWorkflow::MakeReducedBridge(CrownDesign& design, Job& job) {
    const int first = design.teeth.begin()->first;  // which the user sees chosen
    if (Status cut = CrownWorkflow::FinishShrunkCrowns(CrownWorkflow::Whole)(design, job); !cut) return cut;
    const auto cover = MakeCover(design, Own(design).blockout, job);
    if (!cover) return tl::unexpected(cover.error());
    // Limits the cover to the body before shrinking, from which gum, bar and the other jaw were
    // already cut. So it gives back lost thickness but never reaches beyond that body.
    if (*cover)
        if (Status within =
                xMeshLibrary::Combine(cover->get(), design.Mesh(ShrinkBase, first), BooleanIntersection, job);
            !within)
            return within;
    const std::string step = Tr("Minimal Thickness");
    auto body =
        SolidChain(design.Mesh(CrownWorkflow::Whole, first), 2, job).Unite(step, cover->get()).KeepLargest(step).Take();
    // Here the wall around a screw is sound at the chosen tube thickness, not at the fixed 0.4 of
    // MakeBridge.
    return body ? Finish(design, std::move(*body), Own(design).tubeThickness, job) : tl::unexpected(body.error());
}
