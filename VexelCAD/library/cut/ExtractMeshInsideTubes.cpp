#include "VexelCAD/library/cut/ExtractMeshInsideTubes.h"

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Subdivide.h"

namespace xMeshLibrary {
namespace {

/// Divides long edges around the curves.
void Refine(xPolyData* mesh, const std::vector<xPolyData*>& curves, float radius, xPolyData* protection) {
    constexpr float Margin = 0.2f;
    const auto tree = mesh->point_tree();
    std::vector<long long> seeds;
    for (xPolyData* const curve : curves)
        for (const ml::vec3f& p : curve->Points()) seeds.push_back(tree->closest(p).id);
    std::vector<float> field;
    ComputeDistanceFieldFromPoints(mesh, seeds, field, radius + Margin);
    TProtection mask(field.size());
    for (std::size_t i = 0; i < mask.size(); ++i) mask[i] = field[i] < radius + Margin;
    ExpandProtection(mesh, mask, 1);
    InvertProtection(mask);
    if (protection) FillMeshProtection(mesh, protection, mask);
    constexpr int Enough = 8;  // halves edges to a 256th
    Subdivide(mesh, mask, nullptr, radius * 0.25f, Enough);
}

}  // namespace

Status ExtractMeshInsideTubes(xPolyData* mesh, const std::vector<xPolyData*>& curves, xPolyData* output, float radius,
                              bool outside, xPolyData* complement, xPolyData* protection) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!(radius > 0)) return Fail(Failure::Kind::BadInput, "A tube needs a radius.");
    std::vector<xPolyData*> closed;
    for (xPolyData* const curve : curves)
        if (curve && curve->GetNumberOfPoints() > 2) closed.push_back(curve);
    if (closed.empty()) return Fail(Failure::Kind::BadInput, "There is no curve to cut along.");
    if (protection && !protection->HasPointsPolys()) protection = nullptr;

    vtkNew<xPolyData> work;
    CopyMesh(mesh, work, false, false);
    Refine(work, closed, radius, protection);
    const auto points = work->Points();
    std::vector<float> distances(points.size(), ml::rtree::Anywhere);
    for (xPolyData* const curve : closed) {
        std::vector<std::array<int, 2>> pieces;
        const int count = static_cast<int>(curve->GetNumberOfPoints());
        for (int i = 0; i < count; ++i) pieces.push_back({i, (i + 1) % count});
        const ml::rtree::segments tree(curve->Points(), pieces);
        ml::alg::parallel_for(
            static_cast<long>(points.size()),
            [&](long i) { distances[i] = std::min(distances[i], std::sqrt(tree.closest(points[i]).distance2)); }, 64);
    }
    if (protection) {
        TProtection mask;
        FillMeshProtection(work, protection, mask);
        for (std::size_t i = 0; i < mask.size(); ++i)
            if (mask[i]) distances[i] = radius + 1;
    }
    using ml::csg::classification;
    return ml::cut::cut(work.GetPointer(), std::span<const float>(distances), radius,
                        outside ? classification::above : classification::below, output, complement, false);
}

Status ExtractMeshInsideTube(xPolyData* mesh, xPolyData* curve, xPolyData* output, float radius, bool outside,
                             xPolyData* complement, xPolyData* protection) {
    return ExtractMeshInsideTubes(mesh, {curve}, output, radius, outside, complement, protection);
}

}  // namespace xMeshLibrary
