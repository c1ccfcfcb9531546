#include "VexelCAD/library/deform/Parametrization.h"

#include <numbers>

#include "VexelCAD/library/deform/MeshMatrices.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xLibiglLibrary {

namespace {

constexpr double Radius = 5;

/// The boundary loop with the most points, each once.
std::span<const int> LongestLoop(const ml::topology::id_lists& loops) {
    std::span<const int> longest;
    for (int i = 0; i < loops.size(); ++i)
        if (loops[i].size() > longest.size()) longest = loops[i];
    return longest.empty() ? longest : longest.first(longest.size() - 1);
}

}  // namespace

bool HARMParametrization(vtkPolyData* patch, vtkPolyData* output) {
    const xPolyDataPtr mesh = MakePolyData();
    if (!patch || !output || !mesh->Adopt(patch) || !mesh->HasPointsPolys()) return false;
    const auto loops = ml::topology::compute_boundary_paths(mesh->Triangles(), *mesh->point_poly_connectivity());
    const std::span<const int> rim = LongestLoop(loops);
    if (rim.size() < 3) return false;

    const auto points = mesh->Points();
    std::vector<double> along(rim.size() + 1);
    for (std::size_t i = 0; i < rim.size(); ++i)
        along[i + 1] = along[i] + ml::distance(points[rim[i]], points[rim[(i + 1) % rim.size()]]);
    Eigen::MatrixXd flat = Eigen::MatrixXd::Zero(static_cast<long>(points.size()), 3);
    std::vector<unsigned char> fixed(points.size());
    for (std::size_t i = 0; i < rim.size(); ++i) {
        const double turn = 2 * std::numbers::pi * along[i] / along.back();
        flat.row(rim[i]) << Radius * std::cos(turn), Radius * std::sin(turn), 0;
        fixed[rim[i]] = 1;
    }
    if (!ml::sparse::fill_in(xMeshLibrary::BuildCotangentPointConnectivity(mesh.get()), {}, fixed, 1, flat))
        return false;
    Eigen::MatrixXd places;
    Eigen::MatrixXi triangles;
    xMeshConvert::PolyDataToTriMesh(mesh.get(), places, triangles);
    xMeshConvert::TriMeshToPolyData(flat, triangles, output);
    return true;
}

std::vector<long long> MeshSamplingViaParametrization(vtkPolyData* patch, float step) {
    std::vector<long long> samples;
    const xPolyDataPtr disc = MakePolyData();
    if (!(step > 0) || !HARMParametrization(patch, disc.get())) return samples;
    const auto tree = disc->point_tree();
    const int count = static_cast<int>(2 * Radius / static_cast<double>(step)) + 1;
    const auto place = [&](int i) { return count == 1 ? -Radius : -Radius + 2 * Radius * i / (count - 1); };
    for (int i = 0; i < count; ++i)
        for (int k = 0; k < count; ++k)
            if (std::hypot(place(i), place(k)) < Radius)
                samples.push_back(tree->closest({static_cast<float>(place(i)), static_cast<float>(place(k)), 0}).id);
    return samples;
}

}  // namespace xLibiglLibrary
