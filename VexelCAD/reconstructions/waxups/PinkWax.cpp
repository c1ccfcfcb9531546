#include "VexelCAD/reconstructions/waxups/PinkWax.h"

#include <ranges>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

using namespace CrownWorkflow;

bool HasPinkWax(const CrownDesign& design, int tooth) {
    // It goes on from one tooth to the next right above the jaw; crowns meet higher up.
    constexpr float Same = 0.01f, Above = 0.25f;  // of the height
    xPolyData* const wax = design.Mesh(Crown, tooth);
    if (!design.implants.Registered(tooth) || !wax || !xMeshLibrary::IsMeshClosed(wax)) return false;
    const ml::vec3f up = ml::normalized(design.DirectionOf(tooth));
    const auto height = [&](const ml::vec3f& p) { return dot(p, up); };
    const auto [low, high] = std::ranges::minmax(wax->Points() | std::views::transform(height));
    const float least = low + Above * (high - low);
    return std::ranges::any_of(design.Restored(), [&](int other) {
        xPolyData* const beside = other == tooth ? nullptr : design.Mesh(Crown, other);
        if (!beside) return false;
        const auto surface = beside->polygon_tree();
        return std::ranges::any_of(
            wax->Points(), [&](const ml::vec3f& p) { return height(p) < least && surface->closest(p, Same * Same); });
    });
}

namespace {

/// Wax may hang lower than the crown's edge, and would lie against that from below.
xPolyDataPtr RoomUnderEdge(xPolyData* inside, const ml::vec3f& direction) {
    constexpr float Deep = 8, Wider = 0.05f, Over = 0.1f;
    abutments::Ring edge = crowns::BorderOf(inside);
    const ml::vec3f middle = abutments::Middle(edge), up = ml::normalized(direction);
    for (ml::vec3f& p : edge) p += ml::normalized(p - middle) * Wider + up * Over;
    abutments::Ring deep = edge;
    for (ml::vec3f& p : deep) p -= up * Deep;
    const ml::vec3f below = abutments::Middle(deep), above = abutments::Middle(edge);
    return abutments::MakeSurface({deep, edge}, &below, &above);
}

/// All wax around the crown, which ends on its inside, with a way for the base from below.
Result<xPolyDataPtr> AddWax(const CrownDesign& design, int tooth, bool isAboveEdge, Job& job) {
    constexpr float Deep = 8, Wall = 1.5f, Way = 1.1f;  // of the least thickness, which both keep
    xPolyData* const inside = design.Mesh(Bottom, tooth);
    const ml::vec3f direction = design.DirectionOf(tooth);
    const float least = design.BottomOf(tooth).MinimalThickness;
    auto crown = crowns::FinishCrown(design.Mesh(Merged, tooth), inside, direction, Wall * least, job);
    if (!crown)  // it folds where it is led to a narrow base from afar
        crown = waxups::OpenWax(design.Mesh(Crown, tooth), inside, direction)
                    .and_then([&](const xPolyDataPtr& open) {
                        return crowns::MergeCrown(open.get(), inside, direction, design.preservation, job);
                    })
                    .and_then([&](const xPolyDataPtr& merged) {
                        return crowns::FinishCrown(merged.get(), inside, direction, Wall * least, job);
                    });
    if (!crown) return tl::unexpected(crown.error());
    // The wax gives way as far as the crown's own wall fills it again.
    auto way = crowns::MakeMinimalThickness(inside, direction, Way * least, job);
    if (!way) return way;
    xMeshLibrary::ExtrudeMesh(way->get(), Deep, direction.data(), true, true, 1);
    if (Status closed = xMeshLibrary::FillAllHoles(way->get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    const std::string step = QObject::tr("Waxup").toStdString();
    return SolidChain(design.Mesh(Crown, tooth), 4, job)
        .Subtract(step, way->get())
        .Subtract(step, isAboveEdge ? RoomUnderEdge(inside, direction).get() : nullptr)
        .Unite(step, crown->body.get())
        .KeepLargest(step)
        .Take()
        .map([&](const xPolyDataPtr& body) { return crowns::OutsideOf(crowns::sheet(body.get()), {inside}).ToMesh(); });
}

}  // namespace

Status WaxupBridgeDesign::KeepGum(const std::vector<int>& teeth, Job& job) {
    std::vector<int> own;
    for (const int tooth : teeth)
        if (!profiles.count(tooth) && HasPinkWax(*this, tooth)) own.push_back(tooth);
    return MakeForEach(own, *this, Merged, [&](int tooth) -> Result<xPolyDataPtr> {
        const float least = BottomOf(tooth).MinimalThickness;
        const auto finish = [&](xPolyData* merged, float wall) {
            return crowns::FinishCrown(merged, Mesh(Bottom, tooth), DirectionOf(tooth), wall, job);
        };
        for (const bool isAboveEdge : {false, true}) {
            auto whole = AddWax(*this, tooth, isAboveEdge, job);
            if (job.IsCancelled()) return whole;
            const auto made = whole ? finish(whole->get(), least) : tl::unexpected(whole.error());
            if (!made) continue;
            if (crowns::FindThinnestWall(made->body.get(), Mesh(Bottom, tooth), seat, least).thickness >= least)
                return whole;
            constexpr float More = 1.1f;  // beside a steep edge walls grow a little less than they should
            const auto thicker = finish(whole->get(), More * least);
            if (!thicker) return whole;
            auto outside = crowns::OutsideOf(crowns::sheet(thicker->body.get()), {Mesh(Bottom, tooth)}).ToMesh();
            if (finish(outside.get(), least)) return outside;
            return whole;
        }
        xPolyDataPtr crown = MakePolyData();  // ends at its base like any other
        crown->ShallowCopy(Mesh(Merged, tooth));
        return crown;
    });
}
