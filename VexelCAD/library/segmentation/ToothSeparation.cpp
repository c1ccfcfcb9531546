#include "VexelCAD/library/segmentation/ToothSeparation.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/segmentation/one_piece.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Even triangles of this size show grooves, but neither noise nor the scanner's own grain. In mm, as all of these.
constexpr float edgeLength = 0.35f;
/// A groove that bends this much, in 1/mm, lets half of the field through.
constexpr float halfBend = 0.1f;
/// A click's surroundings belong to its tooth as far as no groove ends them; quite near it even beyond one. Molars are
/// clicked where their fissures meet.
constexpr float clickReach = 1.65f, clickCore = 0.6f, molarReach = 2.5f, molarCore = 2;
constexpr float grooveBend = 0.2f;
/// No crown reaches so far from its mark.
constexpr float crownReach = 12.6f;
/// The field fades over this distance, so that what nobody has marked belongs to no tooth.
constexpr double fading = 40;

}  // namespace

struct ToothSeparation::Ground {
    struct Neighbour {
        int id;
        float bend;  ///< of the surface between the two, in 1/mm; positive in a groove
        double weight() const { return bend <= 0 ? 1 : std::max(1e-3, 1 / (1 + std::pow(bend / halfBend, 2.))); }
    };
    std::vector<vec3f> points;
    std::vector<int> offsets;
    std::vector<Neighbour> neighbours;  ///< of point i from offsets[i] on
    std::vector<float> areas;
    ml::rtree::points tree;

    /// Where each point of the scan lies here.
    struct Place {
        std::array<int, 3> corners;
        std::array<float, 3> shares;
    };
    std::vector<Place> places;
    ml::topology::id_lists scan;  ///< the neighbours of its points

    std::span<const Neighbour> Around(int i) const {
        return {neighbours.data() + offsets[i], neighbours.data() + offsets[i + 1]};
    }
    void Measure(xPolyData& mesh);
    void Place(xPolyData& mesh, std::span<const vec3f> scanned);
    void Mark(const ToothMark& mark, std::vector<int>& fixed) const;
    std::vector<int> Fix(std::span<const ToothMark> marks) const;
};

ToothSeparation::ToothSeparation(std::unique_ptr<const Ground> ground) : m_ground(std::move(ground)) {}
ToothSeparation::~ToothSeparation() = default;
ToothSeparation::ToothSeparation(ToothSeparation&&) noexcept = default;
ToothSeparation& ToothSeparation::operator=(ToothSeparation&&) noexcept = default;

/// How it bends is measured on a smoothed copy.
void ToothSeparation::Ground::Measure(xPolyData& mesh) {
    const auto own = mesh.Points();
    points.assign(own.begin(), own.end());
    tree = ml::rtree::points(points);
    const xPolyDataPtr smooth = MakePolyData();
    xMeshLibrary::CopyMesh(&mesh, smooth.get(), false, false);
    ml::vtk::poly::simple_smooth(smooth.get(), 2);
    const auto at = smooth->Points();
    std::vector<vec3f> normals(at.size());
    areas.assign(at.size(), 0);
    for (const auto& [a, b, c] : smooth->Triangles()) {
        const vec3f normal = cross(at[b] - at[a], at[c] - at[a]);
        for (const auto id : {a, b, c}) normals[id] += normal, areas[id] += length(normal) / 6;
    }
    for (vec3f& normal : normals) normal = normalized(normal);
    const auto next = mesh.point_point_connectivity();
    offsets.assign(next->offsets.begin(), next->offsets.end());
    neighbours.resize(next->ids.size());
    ml::alg::parallel_for(next->size(), [&](long i) {
        for (int k = offsets[i]; k < offsets[i + 1]; ++k) {
            const int other = next->ids[k];
            const vec3f way = at[other] - at[i];
            neighbours[k] = {other, -dot(normals[other] - normals[i], way) / std::max(length2(way), 1e-8f)};
        }
    });
}

void ToothSeparation::Ground::Place(xPolyData& mesh, std::span<const vec3f> scanned) {
    const auto surface = mesh.polygon_tree();
    const auto triangles = mesh.Triangles();
    places.resize(scanned.size());
    ml::alg::parallel_for(
        static_cast<long>(scanned.size()),
        [&](long i) {
            const auto on = surface->closest(scanned[i]);
            const auto& [a, b, c] = triangles[std::max(on.id, 0)];
            const vec3d p(on.point), pa(points[a]), pb(points[b]), pc(points[c]), normal = cross(pb - pa, pc - pa);
            const double whole = std::max(length2(normal), 1e-30);
            const double u = std::clamp(dot(cross(pc - pb, p - pb), normal) / whole, 0., 1.);
            const double v = std::clamp(dot(cross(pa - pc, p - pc), normal) / whole, 0., 1. - u);
            places[i] = {{static_cast<int>(a), static_cast<int>(b), static_cast<int>(c)},
                         {static_cast<float>(u), static_cast<float>(v), static_cast<float>(1 - u - v)}};
        },
        256);
}

Result<ToothSeparation> ToothSeparation::Make(xPolyData* scan, Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    using enum ml::csg::remesh_operation_t;
    constexpr ml::csg::remesh_operation_t steps[] = {split_long_edges, collapse_short_edges, flip_edges,
                                                     relax_area_normals};
    const xPolyDataPtr even = MakePolyData();
    std::vector<unsigned char> free;
    if (const Status done =
            ml::vtk::poly::remesh(scan, even.get(), free, steps, {.target_edge_length = edgeLength}, false, job);
        !done)
        return tl::unexpected(done.error());
    if (!even->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    auto ground = std::make_unique<Ground>();
    ground->Measure(*even);
    ground->Place(*even, scan->Points());
    ground->scan = *scan->point_point_connectivity();
    if (job.IsCancelled()) return Cancelled();
    return ToothSeparation(std::move(ground));
}

void ToothSeparation::Ground::Mark(const ToothMark& mark, std::vector<int>& fixed) const {
    const bool molar = mark.tooth % 10 > 5;
    const float reach = !mark.IsClick() ? mark.radius : molar ? molarReach : clickReach;
    const float core = !mark.IsClick() ? mark.radius : molar ? molarCore : clickCore;
    const auto start = tree.closest(mark.place, 4);
    if (!start) return;
    std::vector<int> reached{start.id};
    const auto near = tree.within(points[start.id], reach);  // ascending
    std::vector<unsigned char> seen(near.size());
    const auto visit = [&](int id) {
        const auto at = std::lower_bound(near.begin(), near.end(), id);
        return at != near.end() && *at == id && !std::exchange(seen[at - near.begin()], 1);
    };
    visit(start.id);
    for (std::size_t i = 0; i < reached.size(); ++i) {
        fixed[reached[i]] = mark.tooth;
        for (const Neighbour& next : Around(reached[i]))
            if ((next.bend < grooveBend || distance(points[next.id], points[start.id]) < core) && visit(next.id))
                reached.push_back(next.id);
    }
}

/// To whom a point belongs from the start; -1 for most.
std::vector<int> ToothSeparation::Ground::Fix(std::span<const ToothMark> marks) const {
    std::vector<int> fixed(points.size(), -1);
    std::vector<vec3f> teeth;
    for (const ToothMark& mark : marks) {
        Mark(mark, fixed);
        if (mark.tooth) teeth.push_back(mark.place);
    }
    const ml::rtree::points marked(teeth);
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        if (fixed[i] < 0 && !marked.closest(points[i], crownReach * crownReach)) fixed[i] = 0;
    });
    return fixed;
}

/// Each tooth has a field that is 1 at its own marks, 0 at all others, and hardly passes grooves. A point belongs to
/// the tooth with the strongest field, if that is stronger than what all fields together lack.
Result<ToothLabels> ToothSeparation::Separate(std::span<const ToothMark> marks, Job& job) const {
    const Ground& ground = *m_ground;
    std::vector<int> teeth;
    for (const ToothMark& mark : marks)
        if (mark.tooth) teeth.push_back(mark.tooth);
    std::sort(teeth.begin(), teeth.end());
    teeth.erase(std::unique(teeth.begin(), teeth.end()), teeth.end());
    ToothLabels labels(ground.places.size());
    if (teeth.empty()) return labels;
    const auto column = [&](int tooth) { return std::lower_bound(teeth.begin(), teeth.end(), tooth) - teeth.begin(); };

    const std::vector<int> fixed = ground.Fix(marks);
    const int count = static_cast<int>(fixed.size());
    std::vector<int> row(count, -1);
    int rows = 0;
    for (int i = 0; i < count; ++i)
        if (fixed[i] < 0) row[i] = rows++;
    std::vector<Eigen::Triplet<double>> entries;
    Eigen::MatrixXd fields = Eigen::MatrixXd::Zero(rows, static_cast<Eigen::Index>(teeth.size()));
    for (int i = 0; i < count; ++i) {
        if (row[i] < 0) continue;
        double own = 1e-9 + ground.areas[i] * std::sqrt(3.) / (fading * fading);
        for (const auto& next : ground.Around(i)) {
            const double weight = next.weight();
            own += weight;
            if (row[next.id] >= 0 && next.id < i)
                entries.emplace_back(row[i], row[next.id], -weight);
            else if (fixed[next.id] > 0)
                fields(row[i], column(fixed[next.id])) += weight;
        }
        entries.emplace_back(row[i], row[i], own);
    }
    if (rows > 0) {
        Eigen::SparseMatrix<double> matrix(rows, rows);
        matrix.setFromTriplets(entries.begin(), entries.end());
        ml::sparse::cholesky solver;
        if (job.IsCancelled()) return Cancelled();
        if (!solver.factor(matrix)) return Fail(Failure::Kind::NoResult, "The teeth of this scan can't be told apart.");
        solver.solve(fields);
    }
    if (job.IsCancelled()) return Cancelled();

    ml::alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
        const auto& [corners, shares] = ground.places[i];
        double strongest = 0, rest = 1;
        for (std::size_t k = 0; k < teeth.size(); ++k) {
            double field = 0;
            for (int c = 0; c < 3; ++c)
                field += shares[c] * (row[corners[c]] < 0 ? double(fixed[corners[c]] == teeth[k])
                                                          : fields(row[corners[c]], static_cast<Eigen::Index>(k)));
            rest -= field;
            if (field > strongest) strongest = field, labels[i] = static_cast<unsigned char>(teeth[k]);
        }
        if (strongest <= rest) labels[i] = 0;
    });
    MakeTeethOnePiece(labels, ground.scan);
    return labels;
}
