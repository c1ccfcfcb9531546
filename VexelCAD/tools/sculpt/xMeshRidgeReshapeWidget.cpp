/*
 * Builds the grip with which a drag moves a crest or furrow of the mesh. Take measures curvature
 * around the picked point, derives a weight for the points near it, smooths these weights and
 * hands them to a deformer. The grip it returns adds up the ways of the drag and works out
 * positions from the total, by the deformer if that succeeds and otherwise by plain weights. Both
 * routes end in the tool's place call.
 */
#include "VexelCAD/tools/sculpt/xMeshRidgeReshapeWidget.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <algorithm>

#include "VexelCAD/document/drawing/Materials.h"
#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/library/deform/RidgeDeformer.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Where the object's material begins to show crests and furrows, or that of teeth.
xMeshLibrary::TBoundaryIntensityParameters LimitsFor(const xMeshLabel& object) {
    // An object whose own rendering doesn't show curvature is judged by the limits of the tooth
    // material.
    const Material& own = GetMaterial(object.GetCurvatureRendering());
    const Material& m = own.showsCurvature ? own : GetMaterial(TCurvatureRendering::Tooth);
    // There, what bends outwards is negative.
    const auto [low, high] = std::minmax(-m.baseFrom, -m.baseTo);
    return {static_cast<float>(-m.bulgeFrom), static_cast<float>(-m.furrowFrom), static_cast<float>(low),
            static_cast<float>(high)};
}

}  // namespace

std::unique_ptr<xMeshGlobalReshapeWidget::Grip> xMeshRidgeReshapeWidget::Take(Place& place) const {
    /// Every move begins from how the surface was, so that going back restores it.
    struct Patch : Grip {
        explicit Patch(SculptedMesh& held) : mesh(held) {}
        void Move(const vec3d& way) override {
            // Sums the ways in mesh coordinates. In the plain route a weight of 0.5 and ways of 2
            // and -2 give a total of 0, which is the starting surface again.
            total += mesh.WayToMesh(way);
            xml::xFreeFormTool& tool = mesh.GetTool();
            xPolyData* const surface = mesh.GetObject()->GetMesh();
            // The deformer writes into the surface itself, so its positions are read back from
            // there and passed to the tool.
            if (deformer.IsActive() && deformer.ApplyTranslation(surface, {total.x, total.y, total.z})) {
                std::vector<vec3f> to;
                for (const int id : deformer.GetDeformedVertices()) to.push_back(surface->Points()[id]);
                return tool.place(deformer.GetDeformedVertices(), to);
            }
            std::vector<vec3f> to = before;
            for (std::size_t i = 0; i < to.size(); ++i) to[i] += total * weights[i];
            tool.place(points, to);
        }
        SculptedMesh& mesh;
        // These three lists run in parallel: entry i of each concerns the same point.
        std::vector<int> points;
        std::vector<float> weights;
        std::vector<vec3f> before;
        vec3f total;
        xMeshLibrary::xMeshLabelRidgeLaplacianDeformer deformer;
    };
    constexpr float Searched = 1.6f;  // radii around the place, a little more than can matter
    // A radius of 5 searches 8 around the place.
    constexpr float Least = 0.005f;
    constexpr int MostUnknowns = 25000;
    SculptedMesh& mesh = *place.mesh;
    xMeshLabel& object = *mesh.GetObject();
    xPolyData* const surface = object.GetMesh();
    xml::xFreeFormTool& tool = mesh.GetTool();
    // Has to precede the curvature, which is computed for the nodes of this region only; other
    // points keep 0.
    tool.UpdateLocalRegion(place.vertex, surface->Points()[place.vertex], Searched * Radius());
    const double* const matrix = object.GetTransform()->GetMatrix()->GetData();
    xMeshLibrary::TRidgeSurface around{std::vector<float>(surface->Points().size()), LimitsFor(object),
                                       object.GetProtectionMask(), matrix};
    PrincipalCurvatures(
        *surface, tool.GetNodesInsideRegion(), [&](int point) { return tool.neighbours(point); },
        around.curvature.data());
    // Turned round to match the negated limits from LimitsFor, so that bending outwards is
    // positive.
    for (float& value : around.curvature) value = -value;

    xMeshLibrary::TRidgeLocalTranslateWeights found;
    if (!xMeshLibrary::RidgeLocalTranslateWeights(surface, around, place.vertex, Radius(), found)) return nullptr;
    auto patch = std::make_unique<Patch>(mesh);
    patch->points = std::move(found.vertices);
    patch->weights = std::move(found.weights);
    // Built once and shared by the smoothing and the deformer.
    const auto connectivity =
        xMeshLibrary::BuildCotangentPointConnectivity(surface, found.activeVertices, found.activeMask, matrix);
    auto smooth = xMeshLibrary::RidgeBiharmonicWeights(surface, found, MostUnknowns, matrix, &connectivity);
    if (smooth.status == xMeshLibrary::TRidgeFallback::None && !smooth.weights.empty()) {
        patch->points.clear();
        patch->weights.clear();
        // Smoothed weights are indexed by point id, unlike the patch's lists. Points at 0.005 or
        // less are left out: a drag of 10 would move them by 0.05 at most.
        for (const int id : found.activeVertices)
            if (smooth.weights[id] > Least) {
                patch->points.push_back(id);
                patch->weights.push_back(smooth.weights[id]);
            }
        if (patch->points.empty()) return nullptr;
    } else {
        // Without smoothed weights the first ones stay, spread out by point id because the
        // deformer takes them in that form.
        smooth.weights.assign(surface->Points().size(), 0);
        for (std::size_t i = 0; i < patch->points.size(); ++i) smooth.weights[patch->points[i]] = patch->weights[i];
    }
    for (const int id : patch->points) patch->before.push_back(surface->Points()[id]);
    tool.place(patch->points, patch->before);  // the stroke remembers them as they are
    // The deformer may move other points than the patch, so these are placed too, where they are
    // now. If it doesn't begin, the grip is still returned with its plain weights.
    if (patch->deformer.Begin(surface, found, {}, smooth.weights, matrix, &connectivity)) {
        std::vector<vec3f> now;
        for (const int id : patch->deformer.GetDeformedVertices()) now.push_back(surface->Points()[id]);
        tool.place(patch->deformer.GetDeformedVertices(), now);
    }
    return patch;
}
