/*
 * Brings meshes from elsewhere to the place of one that already stands in the design. StandIn and
 * Mirrored both change a deep copy and end in MoveTo, which shifts it until its top point meets
 * that of the standing mesh. CoversNeck only tests, so that a caller can leave a crown where it
 * lies. ReplaceAntagonist asks before it moves a scan that hardly overlaps the old one.
 */
#include "VexelCAD/reconstructions/crowns/CrownShapes.h"

#include <limits>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// In the middle of what is seen from above, at the highest place.
vec3d TopOf(xPolyData& mesh, const vec3d& up) {
    // The helper axis changes when `up` runs close to x, because the cross product of parallel
    // vectors has no length to normalize: for (1, 0, 0) it is (0, 1, 0).
    const vec3d x = normalized(cross(up, std::abs(up.x) < 0.8 ? vec3d(1, 0, 0) : vec3d(0, 1, 0))), y = cross(up, x);
    vec3d least(1, 1, 1), most(-1, -1, -1);
    least = least * std::numeric_limits<double>::max();
    most = most * std::numeric_limits<double>::max();
    for (const vec3f& p : mesh.Points()) {
        const vec3d own(dot(vec3d(p), x), dot(vec3d(p), y), dot(vec3d(p), up));
        for (int axis = 0; axis < 3; ++axis) {
            least[axis] = std::min(least[axis], own[axis]);
            most[axis] = std::max(most[axis], own[axis]);
        }
    }
    return x * ((least.x + most.x) / 2) + y * ((least.y + most.y) / 2) + up * most.z;
}

xPolyDataPtr Copy(xPolyData& mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(&mesh);
    copy->ClearNormals();
    return copy;
}

MeshPtr MoveTo(xPolyDataPtr shape, xPolyData& standing, const vec3f& up) {
    const vec3d direction = normalized(vec3d(up));
    const vec3f way(TopOf(standing, direction) - TopOf(*shape, direction));
    for (vec3f& p : shape->Points()) p += way;
    shape->PointsModified();
    shape->ComputeNormals(false);
    return MeshPtr(std::move(shape));
}

}  // namespace

// Splits the way from the neck's middle to the crown's centre into a part along `direction` and
// one to the side. With a radius of 5, the centre has to lie less than 5 to the side and less than
// 15 up or down.
bool CrownWorkflow::CoversNeck(xPolyData& crown, const std::vector<ml::vec3f>& neck, const ml::vec3f& direction) {
    const ml::vec3d middle = ml::crest::middle_of(neck);
    double radius = 0;
    for (const ml::vec3f& p : neck) radius = std::max(radius, ml::distance(ml::vec3d(p), middle));
    const ml::vec3d way = ml::vec3d(crown.GetPointsCenter()) - middle, up(direction);
    return ml::length(way - up * ml::dot(way, up)) < radius && std::abs(ml::dot(way, up)) < 3 * radius;
}

MeshPtr CrownWorkflow::StandIn(xPolyData& shape, xPolyData& standing, const vec3f& up) {
    return MoveTo(Copy(shape), standing, up);
}

MeshPtr CrownWorkflow::Mirrored(xPolyData& opposite, const vec3f& oppositeUp, xPolyData& standing, const vec3f& up) {
    xPolyDataPtr shape = Copy(opposite);
    const vec3d from(opposite.GetPointsCenter()), to(standing.GetPointsCenter());
    // Teeth lean to the tongue, on both sides alike: only together do they tell how the jaw stands.
    vec3d across = to - from;
    if (length(oppositeUp) > 0) {
        const vec3d upright = normalized(normalized(vec3d(up)) + normalized(vec3d(oppositeUp)));
        across -= upright * dot(across, upright);
    } else {
        // One may reach farther down than the other, but both bite at the same height.
        const vec3d direction = normalized(vec3d(up));
        across = TopOf(standing, direction) - TopOf(opposite, direction);
    }
    across = normalized(across);
    // Mirrors at the plane through `from` that `across` is normal to: with `from` at 20 along it,
    // a point at 23 goes to 17. Where the plane lies doesn't matter, since MoveTo shifts the
    // result anyway.
    for (vec3f& p : shape->Points()) p = vec3f(vec3d(p) - across * (2 * dot(vec3d(p) - from, across)));
    // Mirroring turns the winding of the polygons round, so it is reversed before MoveTo computes
    // the normals.
    shape->ReversePolys();
    return MoveTo(std::move(shape), standing, up);
}

Act<CrownDesign> CrownWorkflow::ReplaceAntagonist(MeshPtr scan) {
    return [=](CrownDesign& design, Job&) -> Status {
        xPolyData* const standing = design.Mesh(Antagonist);
        if (!standing) return {};
        constexpr double Over = 0.3;
        MeshPtr placed = scan;
        if (BoundingBoxIntersectionRatio(standing, scan.get()) < Over) {
            const Status agreed = design.Confirm(
                QObject::tr("The scan lies elsewhere in the patient. It can be moved to the place of the old one, but "
                            "contacts are only right once it is matched to the bite. Do you want to proceed anyway?")
                    .toStdString());
            if (!agreed) return agreed;
            // Out of the gum of the other jaw, so downwards when the work is on the mandible.
            placed = StandIn(*scan, *standing, {0, 0, design.jaw == xDocument::Mandible ? -1.f : 1.f});
        }
        design.meshes[{Antagonist, 0}] = placed;
        return {};
    };
}
