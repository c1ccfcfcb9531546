/*
 * Derives directions from point sets, computing in double and giving out floats or the caller's
 * type. PointsEigenVectors and FitPlane share one path: CenterOf gives the mean, Spread the
 * eigenvectors about it, and Column picks one with a settled sign. PointsMeanAxis instead adds up
 * the turns between neighbouring points, so the order of the points matters there.
 * GetPointsDiameterRange projects the points on many directions across the axis.
 */
#include "VexelCAD/library/curves/points/PrincipalAxes.h"

#include <Eigen/Eigenvalues>

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

// Divides by the number of points, so callers must rule out an empty set first.
vec3d CenterOf(std::span<const vec3f> all) {
    return ml::alg::sum_of<vec3d>(static_cast<long>(all.size()), [&](long i) { return vec3d(all[i]); }) /
           static_cast<double>(all.size());
}

/// Its columns are the directions of least, middle and greatest spread.
Eigen::Matrix3d Spread(std::span<const vec3f> all, const vec3d& center) {
    // The return type forces a finished matrix; Eigen would otherwise hand back an unevaluated sum
    // that refers to a and b.
    const auto add = [](const Eigen::Matrix3d& a, const Eigen::Matrix3d& b) -> Eigen::Matrix3d { return a + b; };
    // The sum is not divided by the number of points: that would scale the eigenvalues but leave
    // the directions alone.
    const Eigen::Matrix3d covariance = ml::alg::parallel_reduce(
        static_cast<long>(all.size()), Eigen::Matrix3d(Eigen::Matrix3d::Zero()),
        [&](long begin, long end, Eigen::Matrix3d sum) {
            for (long i = begin; i < end; ++i) {
                const vec3d d = vec3d(all[i]) - center;
                const Eigen::Vector3d v(d.x, d.y, d.z);
                sum += v * v.transpose();
            }
            return sum;
        },
        add);
    // Eigen sorts the eigenvalues of this solver in ascending order. FitPlane relies on that when
    // it takes column 0 as the normal, and PointsEigenVectors when it counts down from 2.
    return Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(covariance).eigenvectors();
}

/// Of the two opposite directions the one with more positive components, so that results repeat.
vec3d Column(const Eigen::Matrix3d& m, int column) {
    const vec3d v(m(0, column), m(1, column), m(2, column));
    const auto sign = [](double x) { return (x > 0) - (x < 0); };
    return sign(v.x) + sign(v.y) + sign(v.z) < 0 ? -v : v;
}

}  // namespace

void PointsMeanAxis(vtkPoints* points, const std::variant<double*, float*>& center,
                    const std::variant<double*, float*>& axis) {
    const auto all = ml::vtk::range::points(points);
    if (all.size() < 2) return;
    const vec3d c = std::visit([](const auto* p) { return vec3d(p); }, center);
    const auto turn = [&](std::size_t i, std::size_t k) {
        // The unit normal of the triangle of the centre and two points: (1, 0, 0) and (0, 1, 0)
        // about zero give (0, 0, 1). As it is normalized, each step weighs the same, whatever its
        // angle or distance from the centre.
        return normalized(cross(normalized(vec3d(all[i]) - c), normalized(vec3d(all[k]) - c)));
    };
    // The first and the last point count too: for a closed curve that takes out its surplus of one.
    vec3d sum = all.size() > 2 ? turn(0, all.size() - 1) : vec3d();
    sum += ml::alg::sum_of<vec3d>(static_cast<long>(all.size()) - 1, [&](long i) { return turn(i, i + 1); });
    sum = normalized(sum);
    std::visit(
        [&](auto* out) {
            for (int i = 0; i < 3; ++i) out[i] = static_cast<std::remove_pointer_t<decltype(out)>>(sum[i]);
        },
        axis);
}

void PointsEigenVectors(vtkPoints* points, std::vector<std::array<float, 3>>& directions) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return;
    const Eigen::Matrix3d spread = Spread(all, CenterOf(all));
    for (int column = 2; column >= 0; --column) {
        const vec3f d(Column(spread, column));
        directions.push_back({d.x, d.y, d.z});
    }
}

void FitPlane(vtkPoints* points, float* normal, float* origin) {
    constexpr double Near = 0.1;
    const auto all = ml::vtk::range::points(points);
    if (all.size() < 3) return;
    vec3d center = CenterOf(all), n = Column(Spread(all, center), 0);
    // The plane passes through the mean, which may lie away from all the points. Then normal and
    // origin are replaced together. The limit is an absolute distance and doesn't grow with the
    // size of the set.
    if (std::none_of(all.begin(), all.end(),
                     [&](const vec3f& p) { return std::abs(dot(vec3d(p) - center, n)) < Near; })) {
        center = {};
        n = {0, 0, 1};
    }
    std::copy_n(vec3f(n).data(), 3, normal);
    std::copy_n(vec3f(center).data(), 3, origin);
}

std::pair<float, float> GetPointsDiameterRange(vtkPoints* points, const float* axis) {
    constexpr int Steps = 360;
    const auto all = ml::vtk::range::points(points);
    if (!axis || all.size() < 2) return {0, 0};
    // Any two directions across the axis will do: all half turns are looked at.
    const vec3d z = normalized(vec3d(axis));
    // The helper direction must not be near the axis, or the cross product would shrink towards
    // zero and lose its direction. The y direction needs no normalizing, as z and x are
    // perpendicular unit vectors.
    const vec3d x = normalized(cross(std::abs(z.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0), z)), y = cross(z, x);
    std::array<double, Steps> widths;
    ml::alg::parallel_for(
        Steps,
        [&](long i) {
            // Half a turn is enough, since opposite directions give the same width. Step 0 looks
            // along y and step 180 along x.
            const double angle = M_PI * static_cast<double>(i) / Steps;
            const vec3d across = std::sin(angle) * x + std::cos(angle) * y;
            double low = std::numeric_limits<double>::max(), high = std::numeric_limits<double>::lowest();
            for (const vec3f& p : all) {
                const double place = dot(vec3d(p), across);
                low = std::min(low, place);
                high = std::max(high, place);
            }
            // Only the difference counts, so the points need no centring: places from -1 to 3 give
            // 4. Each step writes its own element, which lets them run in parallel.
            widths[i] = high - low;
        },
        4);
    const auto [least, most] = std::minmax_element(widths.begin(), widths.end());
    return {static_cast<float>(*least), static_cast<float>(*most)};
}

}  // namespace xMeshLibrary
