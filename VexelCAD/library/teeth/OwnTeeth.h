#pragma once

#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/TeethRow.h"

/// What it takes to make a library of a patient's own teeth.
namespace teeth {

/// The plane between the patient's sides. Its normal leads to the left.
struct Midline {
    ml::vec3d place, normal;

    ml::vec3d Mirrored(const ml::vec3d& point) const { return point - normal * (2 * ml::dot(point - place, normal)); }
    /// How the same tooth of the other side stands, whose mesh is a mirror image too.
    ToothPose Mirrored(const ToothPose& pose) const;
};

/// From teeth that stand on both sides or, without any, beside a central incisor. Fails when there is neither.
Result<Midline> FindMidline(std::span<const RowTooth> teeth);

/// A closed body that lies in the patient, on the other side. It faces outwards again.
xPolyDataPtr MirroredBody(xPolyData* body, const Midline& midline);

/// A jaw's surface whose one side is the mirror image of the other, on which the place lies. Null when nothing is
/// there.
xPolyDataPtr MirroredJaw(xPolyData* surface, const Midline& midline, const ml::vec3d& place);

/// Bodies of separated teeth were closed where no scan could see them, and may reach into each other there. Cuts them
/// back to upright planes between neighbours. Changes the meshes.
void PartTeeth(std::span<const PlacedMesh> teeth);

/// A tooth of a library from a closed body that lies in the patient. The body is the pontic; without its bottom it is
/// the crown. `neck`: where the gum begins on it.
Result<LibraryTooth> MakeLibraryTooth(int number, xPolyData* body, const ToothPose& stands,
                                      std::span<const ml::vec3f> neck = {});

}  // namespace teeth
