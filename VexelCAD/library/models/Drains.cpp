/*
 * Builds the mesh of the drain channels: long prisms that fan out from one place near the back of
 * the bottom. UpdateDrain sets up axes from Axis and `front`, measures the bottom along them, then
 * sweeps the outline from Profile along each channel's direction. It needs ExtrudeMesh and
 * BoundaryEdges filled beforehand. When it returns false, DrainPatternMesh has been emptied.
 */
#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The outline of a channel of height 1 about its middle, counter-clockwise: a triangle with round corners, which
/// prints without supports.
std::vector<std::array<double, 2>> Profile() {
    constexpr int Steps = 10;
    // The triangle's 0.5 and a rounding of 0.25 above and below add up to height 1.
    constexpr double Rounding = 0.25, Triangle = 0.5, Side = 2 * Triangle / 1.7320508;
    std::vector<std::array<double, 2>> outline;
    const std::array<double, 2> corners[3]{{Side / 2, -Triangle / 2}, {0, Triangle / 2}, {-Side / 2, -Triangle / 2}};
    for (int corner = 0; corner < 3; ++corner)
        for (int i = 0; i <= Steps; ++i) {
            // Each corner turns by 120 degrees, the first from -90 to 30. The next begins at the
            // angle where the last ended, so the sides between them are straight tangents.
            const double angle = M_PI * (-0.5 + 2. / 3 * (corner + static_cast<double>(i) / Steps));
            outline.push_back(
                {corners[corner][0] + Rounding * std::cos(angle), corners[corner][1] + Rounding * std::sin(angle)});
        }
    return outline;
}

}  // namespace

bool xBoundaryExtrude::UpdateDrain(float drainHeight, int numberOfChannels, const float* front,
                                   const DrainPlace& moved) {
    constexpr double FromEnds = 5, Start = 10, Beyond = 30;
    DrainPatternMesh->ResetMesh();
    const vec3d up = -vec3d(Axis), ahead = vec3d(front) - up * dot(vec3d(front), up);
    if (!ExtrudeMesh->HasPointsPolys() || length(ahead) < 1e-3 * length(vec3d(front))) return false;
    vec3d y = normalized(ahead), x = cross(y, up);

    ml::box3f box;  // of the bottom, across the jaw, from back to front and upwards
    // Skips as many points as BoundaryEdges has; the bottom's must come after those in
    // ExtrudeMesh.
    for (const vec3f& p : ExtrudeMesh->Points().subspan(BoundaryEdges->Points().size())) {
        const vec3d q(p);
        box.add(vec3f(vec3d(dot(q, x), dot(q, y), dot(q, up))));
    }
    const vec3d from = x * (0.5 * (box.min.x + box.max.x) + moved.Aside) + y * (box.min.y + FromEnds + moved.Ahead) +
                       up * double{box.min.z};
    DrainOrigin = vec3f(from);
    // Turned only after `from` is set, so Aside and Ahead keep to the jaw's directions.
    x = x * std::cos(moved.Turn) + y * std::sin(moved.Turn);
    y = cross(up, x);
    // From a start inside the box no way out is longer than its diagonal, so the channel ends
    // beyond it at whatever angle.
    const double end = length(vec3d(box.max - box.min)) + Beyond;

    // A quarter of the height more lies below the bottom, so that the channel is open there.
    const double size = 1.25 * drainHeight, middle = drainHeight - size / 2;
    const auto profile = Profile();
    const long long n = static_cast<long long>(profile.size());
    vtkNew<vtkPoints> points;
    std::vector<ml::triangle_ids> triangles;
    for (int channel = 0; channel < numberOfChannels; ++channel) {
        // Three channels run at 0, 90 and 180 degrees, a single one straight ahead at 90.
        const double angle = numberOfChannels > 1 ? M_PI * channel / (numberOfChannels - 1) : M_PI / 2;
        const vec3d along = x * std::cos(angle) + y * std::sin(angle), aside = cross(up, along);
        const long long first = points->GetNumberOfPoints();
        for (const double way : {Start, end})
            for (const auto& [a, b] : profile)
                points->InsertNextPoint((from + along * way + aside * (a * size) + up * (middle + b * size)).data());
        for (long long i = 0; i < n; ++i) {
            const long long p = first + i, q = first + (i + 1) % n;
            triangles.push_back({p, q, q + n});
            triangles.push_back({p, q + n, p + n});
            // The caps are fans from `first`; at both ends of the loop a triangle would name it
            // twice.
            if (i == 0 || i == n - 1) continue;
            triangles.push_back({first, q, p});
            triangles.push_back({first + n, p + n, q + n});
        }
    }
    DrainPatternMesh->SetPoints(points);
    DrainPatternMesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return true;
}
