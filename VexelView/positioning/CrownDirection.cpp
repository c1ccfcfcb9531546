/*
 * Finds the direction in which a crown casts the smallest shadow, by turning a trial direction
 * until the summed triangle areas seen along it are least. The work is done in a frame whose Z is
 * the given axis, with the crown stretched along it, and the result is brought back at the end.
 */
#include "VexelView/positioning/CrownDirection.h"

#include <vtkAmoebaMinimizer.h>

namespace positioning {
namespace {

struct Search {
    std::vector<Vec> areas;  ///< of the triangles, as normals
    vtkNew<vtkAmoebaMinimizer> minimizer;

    /// The minimiser's unit is 20 degrees.
    Vec Direction() {
        Vec d(0, 0, 1);
        d = Turn(d, {1, 0, 0}, 20 * minimizer->GetParameterValue("rotX"));
        d = Turn(d, {0, 1, 0}, 20 * minimizer->GetParameterValue("rotY"));
        return Turn(d, {0, 0, 1}, 20 * minimizer->GetParameterValue("rotZ"));
    }
    static void Minimize(void* data) {
        Search& search = *static_cast<Search*>(data);
        const Vec d = search.Direction();
        double covered = 0;
        // Front and back both count, and the cross products are twice the triangles' areas. Such
        // constant factors don't move the minimum.
        for (const Vec& area : search.areas) covered += std::abs(ml::dot(area, d));
        search.minimizer->SetFunctionValue(covered);
    }
};

}  // namespace

Vec GetCrownMinimalAreaDirection(xPolyData* crown, const Vec& axis) {
    // The helper vector is switched when the axis lies near X, since the cross product would
    // otherwise shrink to nothing.
    const Vec x = ml::normalized(ml::cross(axis, std::abs(axis.x) < 0.7 ? Vec(1, 0, 0) : Vec(0, 1, 0)));
    const Vec y = ml::cross(axis, x);
    // Stretched along the axis, so that a low crown doesn't seem to lie on its side.
    constexpr double Stretch = 2;
    std::vector<Vec> points;
    for (const ml::vec3f& p : crown->Points()) {
        const Vec v(p);
        points.emplace_back(ml::dot(v, x), ml::dot(v, y), Stretch * ml::dot(v, axis));
    }
    Search search;
    for (const auto& [a, b, c] : crown->Triangles())
        search.areas.push_back(ml::cross(points[b] - points[a], points[c] - points[a]));
    search.minimizer->SetFunction(&Search::Minimize, &search);
    // Zero turns mean the axis itself; the first steps are 0.8 * 20 = 16 degrees.
    for (const char* name : {"rotX", "rotY", "rotZ"}) {
        search.minimizer->SetParameterValue(name, 0);
        search.minimizer->SetParameterScale(name, 0.8);
    }
    search.minimizer->Minimize();
    const Vec found = search.Direction();
    return ml::normalized(x * found.x + y * found.y + axis * (found.z / Stretch));
}

}  // namespace positioning
