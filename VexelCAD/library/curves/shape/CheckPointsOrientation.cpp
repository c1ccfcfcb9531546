/*
 * Gives closed curves a common direction and start, and joins point sets. Both alignment functions
 * build a frame from the first curve, the centre and the normal, judge each curve in that frame
 * and then reorder its own points through Align. Their reports come back in the order of the
 * input. The AppendPoints functions collect everything before they write, so the target may be one
 * of its own sources.
 */
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/curves/splines/Tangents.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
constexpr float Up[3] = {0, 0, 1}, Right[3] = {1, 0, 0};

// Maps the centre to the origin and the normal to z. PostMultiply makes the steps act in the order
// written; by default VTK would apply the rotation first, and the centre would miss the origin.
vtkSmartPointer<vtkTransform> MakeFrame(vtkPoints* first, const float* center, const float* normal) {
    vec3f middle;
    if (center)
        middle = vec3f(center);
    else
        PointsCenter(first, middle.data());
    const auto frame = vtkSmartPointer<vtkTransform>::New();
    frame->PostMultiply();
    frame->Translate(-middle.x, -middle.y, -middle.z);
    if (normal) xMathLibrary::Vector2VectorTransformation(normal, Up, frame.Get());
    return frame;
}

/// What was done to the curve.
std::pair<long long, bool> Align(vtkPoints* curve, long long start, bool reverse, bool shift, bool keepFirst) {
    // Shifting comes first because start counts in the old order. With points 0 1 2 3 4 and start
    // 2, shifting gives 2 3 4 0 1, and reversing with the first kept gives 2 1 0 4 3. Reversed
    // first, the points would be 0 4 3 2 1, and number 2 would be point 3.
    if (shift) ShiftPoints(curve, start);
    if (reverse) ReversePoints(curve, keepFirst);
    return {start, reverse};
}

}  // namespace

TAlignments CheckPointsOrientationAndShift(const std::vector<vtkPoints*>& curves, const float* center,
                                           const float* normal, const float* reference, bool counterClockwise,
                                           bool shift, bool byArea, bool keepFirst) {
    TAlignments done;
    // Has to come before MakeFrame, which is handed curves[0].
    if (curves.empty()) return done;
    const auto frame = MakeFrame(curves[0], center, normal);
    if (reference) {
        // The frame may already have tilted the plane, so the reference has to go through it as
        // well before a second turn, about z, brings it onto x.
        vec3f turned(reference);
        TransformNormals(turned.data(), 1, frame, false);
        xMathLibrary::Vector2VectorTransformation(turned.data(), Right, Up, frame.Get());
    }
    for (vtkPoints* const curve : curves) {
        long long start;
        const bool turnsLeft = PointsCWCCW(curve, start, byArea, frame);
        // Reverses just when the found and the wanted direction differ: a curve that turns right
        // is reversed if counterClockwise is true and left alone if it is false.
        done.push_back(Align(curve, start, turnsLeft != counterClockwise, shift, keepFirst));
    }
    return done;
}

TAlignments CheckPointsOrientationAndTangentShift(const std::vector<vtkPoints*>& curves, const float* center,
                                                  const float* normal, bool counterClockwise, bool shift, bool byArea,
                                                  bool keepFirst) {
    TAlignments done;
    if (curves.empty()) return done;
    const auto frame = MakeFrame(curves[0], center, normal);
    // A scratch copy in the frame's coordinates. It keeps the numbering of the curve, so a start
    // found in it is valid for the original.
    vtkNew<vtkPoints> seen;
    vec3f origin, across;
    for (vtkPoints* const curve : curves) {
        CopyPoints(curve, seen);
        TransformPoints(seen, frame, false);
        long long start;
        // The copy is already in the frame, so none is passed. Both branches below replace the
        // start found here.
        const bool turnsLeft = PointsCWCCW(seen, start, byArea, nullptr);
        // Each pass adds one entry, so an empty list marks the first curve, which sets the line
        // that the others are searched along.
        if (done.empty()) {
            vec3f tangent;
            start = FindTangentInAxisPlane(seen, Up, tangent.data());
            // A quarter turn within the plane: the tangent (1, 0, 0) gives (0, 1, 0).
            across = normalized(vec3f(-tangent.y, tangent.x, 0));
            if (start >= 0) origin = ml::vtk::range::points(seen)[start];
        } else {
            start = FindClosestPointOnLine(seen, origin.data(), across.data(), Up);
        }
        done.push_back(Align(curve, start, turnsLeft != counterClockwise, shift, keepFirst));
    }
    return done;
}

void AppendPoints(const std::vector<xPolyData*>& meshes, xPolyData* target) {
    std::vector<float> points, normals;
    bool haveNormals = true;
    const auto append = [](std::vector<float>& all, const float* from, long long count) {
        all.insert(all.end(), from, from + 3 * count);
    };
    for (xPolyData* const mesh : meshes) {
        if (mesh->HasPoints()) append(points, mesh->Points()[0].data(), mesh->GetNumberOfPoints());
        // A mesh without points doesn't count against the others. After the first one that has
        // points but no normals, no more normals are gathered, and the partial list is dropped, as
        // it would be shorter than the point list.
        haveNormals = haveNormals && (mesh->HasPointNormals() || !mesh->HasPoints());
        if (haveNormals && mesh->HasPoints())
            append(normals, mesh->GetPointNormalsPointer(), mesh->GetNumberOfPoints());
    }
    vtkNew<vtkPoints> all;
    CopyPoints(points, all);
    target->SetPoints(all);
    if (!haveNormals) return;
    vtkNew<vtkFloatArray> array;
    array->SetName("Normals");
    array->SetNumberOfComponents(3);
    // The storage is sized by tuples times components, so the components are set before this and
    // the copying comes after: 12 floats make 4 tuples of 3.
    array->SetNumberOfTuples(static_cast<vtkIdType>(normals.size() / 3));
    std::copy(normals.begin(), normals.end(), array->GetPointer(0));
    target->GetPointData()->SetNormals(array);
}

void AppendPoints(const std::vector<vtkPoints*>& sources, vtkPoints* target) {
    if (!target || sources.empty()) return;
    std::vector<float> all;
    for (vtkPoints* const source : sources) {
        const auto points = ml::vtk::range::points(source);
        // An empty span has no points[0] to take the address of.
        if (!points.empty()) all.insert(all.end(), points[0].data(), points[0].data() + 3 * points.size());
    }
    CopyPoints(all, target);
}

}  // namespace xMeshLibrary
