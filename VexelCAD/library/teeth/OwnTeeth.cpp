/*
 * Turns a patient's own teeth into library teeth, also for the side where they are missing.
 * FindMidline gives the plane by which Midline, MirroredBody and MirroredJaw reflect poses, bodies
 * and a jaw's surface. PartTeeth moves points of neighbouring bodies back to a plane between them,
 * in place. MakeLibraryTooth brings a body into the tooth's own frame, cuts off its bottom for the
 * crown and takes the landmarks from what is left.
 */
#include "VexelCAD/library/teeth/OwnTeeth.h"

#include <algorithm>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/teeth/NeckLine.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"

namespace teeth {

using ml::vec3d;
using ml::vec3f;

ToothPose Midline::Mirrored(const ToothPose& pose) const {
    // Mirroring the three axes changes the frame's handedness, and turning y round restores it.
    // This fits a mesh whose y is flipped, as MirroredTooth makes it. The normal must have length
    // 1.
    const auto turn = [this](const vec3d& v) { return v - normal * (2 * ml::dot(v, normal)); };
    return {turn(pose.x), -turn(pose.y), turn(pose.z), Mirrored(pose.origin)};
}

Result<Midline> FindMidline(std::span<const RowTooth> teeth) {
    Midline midline;
    int pairs = 0;
    for (const RowTooth& left : teeth) {
        if (QuadrantOf(left.number) != 2 && QuadrantOf(left.number) != 3) continue;
        const int other = QuadrantOf(left.number) == 2 ? left.number - 10 : left.number + 10;
        const auto right = std::ranges::find(teeth, other, &RowTooth::number);
        if (right == teeth.end()) continue;
        midline.place += (left.Centre() + right->Centre()) / 2;
        // The differences are added at full length, so a pair 50 mm apart counts five times as
        // much as one 10 mm apart.
        midline.normal += left.Centre() - right->Centre();
        ++pairs;
    }
    if (pairs > 0) {
        midline.place = midline.place / pairs;
        midline.normal = ml::normalized(midline.normal);
        return midline;
    }
    for (const RowTooth& tooth : teeth) {
        if (PlaceOf(tooth.number) != 1) continue;
        // The y axes lead to the left above, and to the right below.
        const double left = IsUpper(tooth.number) ? 1 : -1;
        const bool isLeft = QuadrantOf(tooth.number) == 2 || QuadrantOf(tooth.number) == 3;
        // Leads to the midline in the tooth's own frame: y is -1 for 21, whose y axis leads left,
        // and 1 for 31, whose y axis leads right. The hull's farthest point that way is taken to
        // lie on the plane.
        const vec3d own{0, isLeft ? -left : left, 0};
        return Midline{tooth.pose(tooth.hull->Farthest(own)), ml::normalized(tooth.pose.y) * left};
    }
    return Fail(Failure::Kind::BadInput, "A central incisor is needed to find the midline.");
}

xPolyDataPtr MirroredBody(xPolyData* body, const Midline& midline) {
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(body);
    copy->ClearNormals();
    for (vec3f& p : copy->Points()) p = vec3f(midline.Mirrored(vec3d(p)));
    copy->PointsModified();
    copy->ReversePolys();
    copy->ComputeNormals(false);
    return copy;
}

xPolyDataPtr MirroredJaw(xPolyData* surface, const Midline& midline, const vec3d& place) {
    // Leads to the side that is kept. For a place on the plane itself that is the left.
    const vec3d across = ml::dot(place - midline.place, midline.normal) < 0 ? -midline.normal : midline.normal;
    std::vector<float> away;
    for (const vec3f& p : surface->Points())
        away.push_back(static_cast<float>(ml::dot(vec3d(p) - midline.place, across)));
    xPolyDataPtr half = MakePolyData(), whole = MakePolyData();
    if (!ml::cut::cut<float>(surface, away, 0, ml::csg::classification::above, half.get(), nullptr, true))
        return nullptr;
    if (!half->HasPolys()) return nullptr;
    // The cut edge lies on the plane and is its own mirror image, so the halves meet there.
    xMeshLibrary::MergePolys({half.get(), MirroredBody(half.get(), midline).get()}, whole.get(), false, true);
    return whole;
}

void PartTeeth(std::span<const PlacedMesh> teeth) {
    for (const PlacedMesh& first : teeth)
        for (const PlacedMesh& second : teeth) {
            const int order = OrderOf(first.number);
            // Asking for the next in order lets a pair come up one way round only. 15 ends a jaw,
            // so the tooth after it is no neighbour.
            if (OrderOf(second.number) != order + 1 || order == 15) continue;
            const vec3d up = ml::normalized(first.up);
            const vec3d line = ToothHull(second.mesh).Centre() - ToothHull(first.mesh).Centre();
            const vec3d way = ml::normalized(line - up * ml::dot(line, up));
            double to = -1e9, from = 1e9;
            for (const vec3f& p : first.mesh->Points()) to = std::max(to, ml::dot(vec3d(p), way));
            for (const vec3f& p : second.mesh->Points()) from = std::min(from, ml::dot(vec3d(p), way));
            if (to <= from) continue;
            // If the first reaches to 5 and the second begins at 4, the plane is at 4.5: a point
            // of the first at 4.8 goes back by .3, one of the second at 4.2 forward by .3. Points
            // are laid onto the plane and none is removed, so the triangles stay the same.
            const double plane = (to + from) / 2;
            for (const auto& [mesh, side] : {std::pair(first.mesh, 1.), std::pair(second.mesh, -1.)}) {
                for (vec3f& p : mesh->Points())
                    if (const double over = (ml::dot(vec3d(p), way) - plane) * side; over > 0)
                        p = vec3f(vec3d(p) - way * (over * side));
                mesh->PointsModified();
                mesh->ComputeNormals(false);
            }
        }
}

Result<LibraryTooth> MakeLibraryTooth(int number, xPolyData* body, const ToothPose& stands,
                                      std::span<const vec3f> neck) {
    LibraryTooth tooth{number, PlacedTooth(body, stands.Inverse()), nullptr, {}};
    // Both share the whole body until the cut one takes the crown's place.
    tooth.pontic = tooth.crown;
    float low = 1e9f, high = -1e9f;
    std::vector<float> heights;
    for (const vec3f& p : tooth.pontic->Points()) {
        heights.push_back(p.z);
        low = std::min(low, p.z), high = std::max(high, p.z);
    }
    const auto fail = [number] {
        return Fail(Failure::Kind::NoResult, "Tooth " + ToothText(number).toStdString() + " has no usable crown.");
    };
    ml::vtk::poly::scalar_cutter cutter;
    // With z from -5 to 5 the cut is at -3.5, and the crown is what lies above.
    if (!cutter.build(tooth.pontic.get(), std::span<const float>(heights), low + (high - low) * NeckHeight))
        return fail();
    std::shared_ptr<xPolyData> crown = MakePolyData();
    if (cutter.empty(ml::csg::classification::above) ||
        !crown->Adopt(cutter.take(ml::csg::classification::above, false).mesh) || !crown->HasPointsPolys())
        return fail();
    // Loose pieces have to go before the landmarks are sought, as the contacts are the extremes
    // over all points.
    xMeshLibrary::ExtractBiggestMesh(crown.get(), crown.get(), nullptr, false);
    crown->ComputeNormals(false);
    tooth.crown = std::move(crown);
    tooth.landmarks = FindToothLandmarks(tooth.crown.get(), number);
    if (neck.empty()) return tooth;
    std::vector<vec3f> line;
    const ToothPose own = stands.Inverse();
    // The neck comes in the patient's coordinates and must follow the body into the tooth's frame.
    for (const vec3f& p : neck) line.emplace_back(own(vec3d(p)));
    tooth.neck = MakeMesh(line, {});
    xMeshLibrary::AssignLines(tooth.neck.get(), true);
    return tooth;
}

}  // namespace teeth
