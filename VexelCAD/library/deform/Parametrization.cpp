/*
 * Flattens open patches by several methods that share one frame, Flattened: it checks the patch,
 * finds the longest boundary, lets the method compute flat points and writes them with the patch's
 * triangles. A method reports failure by an empty matrix. The iterative methods start from a
 * harmonic map and improve it. Sampling lays a grid over the harmonic disc and looks up the
 * nearest points.
 */
#include "VexelCAD/library/deform/Parametrization.h"

#include <numbers>

#include "VexelCAD/library/deform/MeshMatrices.h"
#include "VexelCAD/library/deform/flattening.h"

namespace xLibiglLibrary {

namespace {

constexpr double Radius = 5;
constexpr int RigidIterations = 100;

/// Calls flatten(mesh, loop) and writes what it returns, `scale` times as large.
template <class Flatten>
bool Flattened(vtkPolyData* patch, vtkPolyData* output, double scale, Flatten&& flatten) {
    const xPolyDataPtr mesh = MakePolyData();
    if (!patch || !output || !mesh->Adopt(patch) || !mesh->HasPointsPolys()) return false;
    const std::vector<int> loop = ml::geom::longest_loop(mesh.get());
    // A closed mesh has no loop to lay out, and fewer than three points enclose nothing.
    if (loop.size() < 3) return false;
    const Eigen::MatrixXd flat = flatten(mesh.get(), loop);
    if (flat.rows() == 0) return false;
    Eigen::MatrixXd points;
    Eigen::MatrixXi triangles;
    // This is done for the triangles; the points are replaced by `flat`, whose rows must follow
    // the same numbering. The output isn't written before this stage, so a failure leaves it
    // alone.
    xMeshConvert::PolyDataToTriMesh(mesh.get(), points, triangles);
    xMeshConvert::TriMeshToPolyData(scale * flat, triangles, output);
    return true;
}

}  // namespace

bool HARMParametrization(vtkPolyData* patch, vtkPolyData* output) {
    return Flattened(patch, output, Radius,
                     [](xPolyData* mesh, auto& loop) { return ml::geom::flatten_harmonic(mesh, loop, 1); });
}

bool LSCMParametrization(vtkPolyData* patch, vtkPolyData* output) {
    return Flattened(patch, output, 5,
                     [](xPolyData* mesh, auto& loop) { return ml::geom::flatten_conformal(mesh, loop); });
}

bool ARAPParametrization(vtkPolyData* patch, vtkPolyData* output) {
    return Flattened(patch, output, 20, [](xPolyData* mesh, auto& loop) {
        Eigen::MatrixXd flat = ml::geom::flatten_harmonic(mesh, loop, 1);
        // flatten_rigid improves the harmonic start in place, so without a start it isn't called.
        return flat.rows() > 0 && ml::geom::flatten_rigid(mesh, RigidIterations, flat) ? flat : Eigen::MatrixXd();
    });
}

bool SLIMParametrization(vtkPolyData* patch, int iterations, vtkPolyData* output) {
    return Flattened(patch, output, 1, [&](xPolyData* mesh, auto& loop) {
        constexpr double Size = 15;
        // Lengths scale by 15 over the root of the area, so areas come out near 225: a patch of
        // area 100 is enlarged 1.5 times, and 100 * 2.25 = 225.
        const double scale = Size / std::sqrt(mesh->ComputeArea());
        Eigen::MatrixXd flat = ml::geom::flatten_harmonic(mesh, loop, 1);
        const bool done = flat.rows() > 0 && ml::geom::flatten_injective(mesh, loop, iterations, false, flat);
        return done ? Eigen::MatrixXd(scale * flat) : Eigen::MatrixXd();
    });
}

bool SCAFParametrization(vtkPolyData* patch, int iterations, vtkPolyData* output) {
    return Flattened(patch, output, 0.2, [&](xPolyData* mesh, auto& loop) {
        // The starting disc gets the same area as the patch, so the improvement begins at about
        // the right size: an area of 78.5 gives a radius of 5.
        const double radius = std::sqrt(mesh->ComputeArea() / std::numbers::pi);
        Eigen::MatrixXd flat = ml::geom::flatten_harmonic(mesh, loop, radius);
        const bool done = flat.rows() > 0 && ml::geom::flatten_injective(mesh, loop, iterations, true, flat);
        return done ? flat : Eigen::MatrixXd();
    });
}

std::vector<long long> MeshSamplingViaParametrization(vtkPolyData* patch, float step) {
    std::vector<long long> samples;
    const xPolyDataPtr disc = MakePolyData();
    // Written this way, the test also refuses a step that is NaN.
    if (!(step > 0) || !HARMParametrization(patch, disc.get())) return samples;
    const auto tree = disc->point_tree();
    // The grid runs from rim to rim, so the spacing is stretched to fit: a step of 0.5 gives 21
    // places 0.5 apart, a step of 3 gives 4 places 3.33 apart.
    const int count = static_cast<int>(2 * Radius / static_cast<double>(step)) + 1;
    // A step above 10 leaves one place, where dividing by count - 1 would fail. It lies at the
    // corner (-5, -5), outside the disc, so no sample comes out.
    const auto place = [&](int i) { return count == 1 ? -Radius : -Radius + 2 * Radius * i / (count - 1); };
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < count; ++k)
            if (std::hypot(place(i), place(k)) < Radius)
                samples.push_back(tree->closest({static_cast<float>(place(i)), static_cast<float>(place(k)), 0}).id);
    return samples;
}

}  // namespace xLibiglLibrary
