/*
 * Trims curves to the parts that lie near a surface. The lines are split into one mesh per curve,
 * KeepNear thins the points of each by a tree search, and curves left empty are dropped from the
 * list. The versions with one output mesh run through the list version and join what it leaves.
 */
#include "VexelCAD/library/curves/meshes/ExtractCurvesOnMesh.h"

#include "VexelCAD/library/curves/meshes/line_cells.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vtk::line_cells::curve;

bool IsUsable(xPolyData* surface) {
    return surface && surface->HasPointsPolys();
}

void KeepNear(curve& c, const ml::rtree::triangles& tree, float limit2) {
    // One byte a point, so that threads write to separate elements; the bits of a vector<bool>
    // would share bytes.
    std::vector<unsigned char> near(c.points.size());
    ml::alg::parallel_for(
        static_cast<long>(near.size()), [&](long i) { near[i] = bool(tree.closest(c.points[i], limit2)); }, 64);
    c.closed = c.closed && !near.empty() && near[0];
    std::size_t kept = 0;
    for (std::size_t i = 0; i < near.size(); ++i)
        if (near[i]) c.points[kept++] = c.points[i];
    // A lone point makes no curve. Emptying it here makes write produce a mesh without lines,
    // which the caller then erases.
    c.points.resize(kept < 2 ? 0 : kept);
}

}  // namespace

void ExtractCurvesOnMesh(xPolyData* lines, const ml::rtree::triangles& tree, xPolyData* surface, TCurves& curves,
                         double distance) {
    if (!IsUsable(surface)) return;
    ExtractCurves(lines, curves);
    const float limit = static_cast<float>(distance);
    for (const xPolyDataPtr& mesh : curves) {
        if (!mesh || !mesh->HasPointsLines()) continue;
        // Just the first line is read, and write replaces the whole mesh, so a mesh that came in
        // with several lines keeps one at most.
        curve c = ml::vtk::line_cells::read(mesh->Points(), mesh->Lines()[0]);
        KeepNear(c, tree, limit * limit);
        ml::vtk::line_cells::write({&c, 1}, mesh.get());
    }
    std::erase_if(curves, [](const xPolyDataPtr& mesh) { return !mesh || !mesh->HasPointsLines(); });
}

void ExtractCurvesOnMesh(xPolyData* lines, xPolyData* surface, TCurves& curves, double distance) {
    // The check comes before the tree is fetched, since that dereferences the surface.
    if (IsUsable(surface)) ExtractCurvesOnMesh(lines, *surface->polygon_tree(), surface, curves, distance);
}

void ExtractCurvesOnMesh(xPolyData* lines, const ml::rtree::triangles& tree, xPolyData* surface, xPolyData* output,
                         double distance) {
    TCurves curves;
    ExtractCurvesOnMesh(lines, tree, surface, curves, distance);
    std::vector<curve> all;
    for (const xPolyDataPtr& mesh : curves) all.push_back(ml::vtk::line_cells::read(mesh->Points(), mesh->Lines()[0]));
    ml::vtk::line_cells::write(all, output);
    if (all.size() > 1) CleanMesh(output, output, true, false);
}

void ExtractCurvesOnMesh(xPolyData* lines, xPolyData* surface, xPolyData* output, double distance) {
    if (IsUsable(surface)) ExtractCurvesOnMesh(lines, *surface->polygon_tree(), surface, output, distance);
}

}  // namespace xMeshLibrary
