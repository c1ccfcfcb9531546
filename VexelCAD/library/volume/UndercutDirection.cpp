/*
 * Finds the frame in which a mesh is seen along a given direction, and has a volume computed in
 * it. Centred moves the points' mean to the origin and turns the direction onto an axis; the turn
 * still open about that axis comes from the spread of the points or from a search for the smallest
 * box. MeshVolumeOffsetUndercutDir takes the first way, turns a copy of the mesh, passes it to
 * MeshVolumeOffset and gives back the way to the mesh. In the matrix products the right factor
 * acts first.
 */
#include "VexelCAD/library/volume/UndercutDirection.h"

#include <vtkTransform.h>

#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/affine.h"

namespace xVolumeLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using ml::voxel::moved;

// The mean of the vertices, not of the surface, so densely meshed parts pull it towards them.
// Without points it divides by 1 rather than 0.
vec3d Center(std::span<const vec3f> points) {
    vec3d sum;
    for (const vec3f& p : points) sum += vec3d(p);
    return sum / static_cast<double>(std::max<std::size_t>(points.size(), 1));
}

/// The turn that brings the direction onto the axis, after the centre moved to the origin.
bool Centred(std::span<const vec3f> points, const vec3d* direction, const vec3d& axis, vtkMatrix4x4* out) {
    out->Identity();
    if (direction) {
        // Written as a negation so that NaN fails too. Leaving here lets the callers return false
        // before they touch their transform.
        if (!(length2(*direction) > 0) || !std::isfinite(length2(*direction))) return false;
        vtkNew<vtkTransform> turn;
        xMathLibrary::Vector2VectorTransformation(direction->data(), axis.data(), turn.Get());
        out->DeepCopy(turn->GetMatrix());
    }
    vtkNew<vtkTransform> move;
    const vec3d c = Center(points);
    move->Translate(-c.x, -c.y, -c.z);
    // The shift acts before the turn. The other way round, an offset measured in the unturned
    // frame would miss the origin.
    vtkMatrix4x4::Multiply4x4(out, move->GetMatrix(), out);
    return true;
}

/// The angle about x that brings the narrow side of the points, seen along x, onto y. 0 for points on a line.
double NarrowSide(std::span<const vec3f> points, vtkMatrix4x4* frame) {
    // Second moments across x. They measure spread only because the frame has already put the mean
    // at the origin.
    double yy = 0, yz = 0, zz = 0;
    for (const vec3f& p : points) {
        const vec3d q = moved(frame->GetData(), vec3d(p));
        yy += q.y * q.y, yz += q.y * q.z, zz += q.z * q.z;
    }
    // The smaller eigenvalue of the moments, which is the spread along the narrow side: yy = 4, zz
    // = 1, yz = 0 give 2.5 - 1.5 = 1. Next to nothing means that there is no width to align, and
    // <= also catches moments that are all 0.
    const double least = (yy + zz) / 2 - std::hypot((yy - zz) / 2, yz);
    if (least <= 1e-12 * (yy + zz)) return 0;
    // The angle from y to the wide side. In the example it is 0, so a turn of 90 degrees takes the
    // wide side from y to z. A wide side at -60 degrees would need 150, which the remainder
    // shortens to -30.
    const double wide = std::atan2(2 * yz, yy - zz) / 2;
    // Either end of the narrow side will do: the one that takes less of a turn.
    return std::remainder(M_PI / 2 - wide, M_PI);
}

ml::box3d BoundsOf(std::span<const vec3f> points, vtkMatrix4x4* frame) {
    const auto join = [](ml::box3d a, const ml::box3d& b) {
        a.add(b);
        return a;
    };
    return ml::alg::parallel_reduce(
        static_cast<long>(points.size()), ml::box3d{},
        [&](long begin, long end, ml::box3d box) {
            for (long i = begin; i < end; ++i) box.add(moved(frame->GetData(), vec3d(points[i])));
            return box;
        },
        join);
}

// Replaces what the transform held and leaves it in PostMultiply mode, so that what a caller adds
// later acts after this matrix.
void Set(vtkTransform* transform, vtkMatrix4x4* matrix) {
    transform->Identity();
    transform->Concatenate(matrix->GetData());
    transform->PostMultiply();
}

std::optional<vec3d> Widen(const auto* v) {
    return v ? std::optional(vec3d(v)) : std::nullopt;
}

}  // namespace

template <class T>
bool UndercutDirTransform(xPolyData* mesh, vtkTransform* transform, const T* direction) {
    const std::optional<vec3d> from = Widen(direction);
    vtkNew<vtkMatrix4x4> frame;
    if (!Centred(mesh->Points(), from ? &*from : nullptr, {-1, 0, 0}, frame)) return false;
    vtkNew<vtkTransform> turn;
    // A turn about x leaves the direction on -x, so the two steps don't disturb each other.
    turn->RotateX(NarrowSide(mesh->Points(), frame) * 180 / M_PI);
    vtkMatrix4x4::Multiply4x4(turn->GetMatrix(), frame, frame);
    Set(transform, frame);
    return true;
}
template bool UndercutDirTransform(xPolyData*, vtkTransform*, const float*);
template bool UndercutDirTransform(xPolyData*, vtkTransform*, const double*);

template <class T>
bool MinimalUndercutDirTransform(xPolyData* mesh, vtkTransform* transform, const T* direction, const T* axis) {
    if (!mesh || !mesh->HasPoints()) return true;
    const std::optional<vec3d> from = Widen(direction);
    vtkNew<vtkMatrix4x4> frame;
    if (!Centred(mesh->Points(), from ? &*from : nullptr, vec3d(axis), frame)) return false;
    // Each angle counts from the same frame, which must therefore stay unchanged until the search
    // is over.
    const auto turned = [&](double degrees, vtkMatrix4x4* out) {
        vtkNew<vtkTransform> turn;
        turn->RotateWXYZ(degrees, vec3d(axis).data());
        vtkMatrix4x4::Multiply4x4(turn->GetMatrix(), frame, out);
    };
    const auto cost = [&](double degrees) {
        vtkNew<vtkMatrix4x4> matrix;
        turned(degrees, matrix);
        const ml::box3d box = BoundsOf(mesh->Points(), matrix);
        // The 1 keeps a side of 0 from hiding the other: a flat strip of 0 by 20 costs 21, and
        // turned by 45 degrees 15.14 squared, about 229.
        return (box.max.y - box.min.y + 1) * (box.max.z - box.min.z + 1);
    };
    // One angle has few valleys: look everywhere in coarse steps, then ever closer around the best one.
    double best = 0, least = cost(0);
    // The middle comes by value, so a better angle found on the way doesn't shift the range being
    // walked. Of equal costs the first one found stays, beginning with angle 0.
    const auto look = [&](double middle, double reach, double step) {
        for (double angle = middle - reach; angle <= middle + reach; angle += step)
            if (const double c = cost(angle); c < least) least = c, best = angle;
    };
    look(0, 180, 3);
    // Each round reaches as far as the step before it: 3 degrees in steps of 1, then 1 in steps of
    // 1/3, down to about 0.0014 in the seventh. With the coarse look that makes some 170 passes
    // over all points.
    for (double step = 1; step > 0.001; step /= 3) look(best, 3 * step, step);
    turned(best, frame);
    Set(transform, frame);
    return true;
}
template bool MinimalUndercutDirTransform(xPolyData*, vtkTransform*, const float*, const float*);
template bool MinimalUndercutDirTransform(xPolyData*, vtkTransform*, const double*, const double*);

// Compares two boxes in the new frame, the mesh's own and one that also holds the corners of the
// widened old box. A square of 10 by 10 with margins of 1, turned by 45 degrees, reaches 7.07 from
// its centre and 8.49 with them, so each margin becomes 1.41.
void MeshBoundsUndercutTransform(xPolyData* mesh, vtkTransform* transform, const std::variant<double*, float*>& margins,
                                 const std::variant<double*, float*>& out) {
    const auto margin = [&](int side) { return std::visit([&](auto* m) { return double(m[side]); }, margins); };
    double b[6];
    mesh->GetBounds(b);
    vtkMatrix4x4* frame = transform->GetMatrix();
    const ml::box3d own = BoundsOf(mesh->Points(), frame);
    // Growing from the mesh's own box keeps the results from falling below 0.
    ml::box3d grown = own;
    for (int corner = 0; corner < 8; ++corner) {
        vec3d p;
        for (int axis = 0; axis < 3; ++axis) {
            const bool high = corner >> axis & 1;
            p[axis] = b[2 * axis + high] + (high ? 1 : -1) * margin(2 * axis + high);
        }
        grown.add(moved(frame->GetData(), p));
    }
    // The margins have all been read by now, so both arguments may be the same array, as
    // MeshVolumeOffsetUndercutDir passes them.
    std::visit(
        [&]<class T>(T* m) {
            for (int axis = 0; axis < 3; ++axis) {
                m[2 * axis] = static_cast<T>(own.min[axis] - grown.min[axis]);
                m[2 * axis + 1] = static_cast<T>(grown.max[axis] - own.max[axis]);
            }
        },
        out);
}

template <class T>
Result<VolumeCap> MeshVolumeOffsetUndercutDir(xPolyData* mesh, vtkImageData* volume, vtkTransform* transform,
                                              const T* direction, const UndercutOffset& how,
                                              std::variant<int, float> samplesOrSpacing, const OffsetOptions& options,
                                              Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The mesh has no triangles");
    vtkNew<vtkTransform> frame;
    if (!UndercutDirTransform(mesh, frame, direction))
        return Fail(Failure::Kind::BadInput, "The insertion direction has no length");
    float margins[6]{};
    if (how.margins) std::copy_n(how.margins, 6, margins);
    if (how.marginsFromMeshBox) MeshBoundsUndercutTransform(mesh, frame, margins, margins);

    // Turning and scaling happen on a copy, so the caller's mesh keeps its points.
    const xPolyDataPtr turned = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, turned.get(), false, true);
    turned->TransformPoints(frame, false);
    const auto [before, after] = how.scales;
    const bool scaled = before != 1 && after != 1;
    const double center = Center(turned->Points()).x;
    if (scaled) {
        // With 0.5 before and 2 after, a point 4 from the centre is sampled at 2, and stretching
        // the volume puts it back at 4. Only factors whose product is 1 restore the true lengths.
        for (vec3f& p : turned->Points()) p.x = static_cast<float>((p.x - center) * before + center);
        turned->PointsModified();
    }
    const int* samples = std::get_if<int>(&samplesOrSpacing);
    const auto cap = MeshVolumeOffset(
        turned.get(), volume, how.offset == 0 ? 0.2f : how.offset, how.signedDistance, margins,
        samples ? *samples : EstimateVolumeSamples(turned.get(), std::get<float>(samplesOrSpacing)), options, job);
    if (!cap) return cap;
    if (scaled) {
        double spacing[3], origin[3];
        volume->GetSpacing(spacing);
        volume->GetOrigin(origin);
        // Only the grid is stretched. The values stay as they were computed on the scaled mesh.
        volume->SetSpacing(spacing[0] * after, spacing[1], spacing[2]);
        volume->SetOrigin(center + (origin[0] - center) * after, origin[1], origin[2]);
    }
    // Up to here the frame led from the mesh to the volume; callers get the opposite way.
    frame->Inverse();
    Set(transform, frame->GetMatrix());
    return cap;
}
template Result<VolumeCap> MeshVolumeOffsetUndercutDir(xPolyData*, vtkImageData*, vtkTransform*, const float*,
                                                       const UndercutOffset&, std::variant<int, float>,
                                                       const OffsetOptions&, Job&);
template Result<VolumeCap> MeshVolumeOffsetUndercutDir(xPolyData*, vtkImageData*, vtkTransform*, const double*,
                                                       const UndercutOffset&, std::variant<int, float>,
                                                       const OffsetOptions&, Job&);

}  // namespace xVolumeLibrary
