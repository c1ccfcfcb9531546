/*
 * Finds frames for meshes and moves their points between frames. TransformMesh, which ignores a
 * missing mesh, does the moving for ApplyScale; AlignedBoundingBox and MeanTransform only read the
 * meshes and write a transform. The transforms are built with PostMultiply, so that each further
 * step acts after the earlier ones: first the turn, then the shift.
 */
#include "VexelCAD/library/holes/MeshFrames.h"

#include <vtkOBBTree.h>
#include <vtkTransform.h>

#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

using ml::vec3d;

void TransformMesh(xPolyData* mesh, vtkTransform* transform, bool inverse) {
    if (mesh) mesh->TransformPoints(transform, inverse);
}

void AlignedBoundingBox(const std::variant<xPolyData*, vtkPoints*>& object, vtkTransform* transform, double* bounds,
                        double margin, bool useCells) {
    vec3d corner, largest, middle, smallest;
    double sizes[3];
    vtkNew<vtkOBBTree> tree;
    xPolyData* const mesh = object.index() == 0 ? std::get<0>(object) : nullptr;
    vtkPoints* const points = mesh ? mesh->GetPoints() : object.index() == 1 ? std::get<1>(object) : nullptr;
    if (!points || points->GetNumberOfPoints() == 0 || (mesh && useCells && !mesh->HasPolys())) return;
    if (mesh && useCells)
        tree->ComputeOBB(mesh, corner.data(), largest.data(), middle.data(), smallest.data(), sizes);
    else
        vtkOBBTree::ComputeOBB(points, corner.data(), largest.data(), middle.data(), smallest.data(), sizes);

    // The same box is described from its other side: the corner moves along the middle axis, which
    // then points back. Largest, smallest and middle become z, x and y.
    if (dot(cross(largest, smallest), middle) < 0) {  // the frame has to be right-handed
        corner += middle;
        middle = -middle;
    }
    // The lengths have to be taken before the axes are normalized. Widths of 2, 3 and 5 with a
    // margin of 0.1 give bounds of -0.1 to 2.1, -0.1 to 3.1 and -0.1 to 5.1.
    const double widths[3] = {length(smallest), length(middle), length(largest)};
    for (int i = 0; i < 3; ++i) {
        bounds[2 * i] = -margin;
        bounds[2 * i + 1] = widths[i] + margin;
    }
    smallest = normalized(smallest);
    largest = normalized(largest);
    // Built as the way from the box's frame to the object's, with the corner as origin, and
    // inverted at the end.
    transform->PostMultiply();
    xMathLibrary::AlingZXAxes(transform, largest.data(), smallest.data());
    transform->Translate(corner.data());
    transform->Inverse();
}

void ApplyScale(xPolyData* mesh, double* center, vtkTransform* transform, const std::vector<xPolyData*>& companions) {
    if (!mesh || !mesh->HasPoints()) return;
    // Each move also renews the centre. The mesh must not be among its own companions, or it would
    // move twice.
    const auto move = [&](vtkTransform* by, bool inverse) {
        TransformMesh(mesh, by, inverse);
        for (xPolyData* other : companions) TransformMesh(other, by, inverse);
        mesh->GetCenter(center);
    };
    vtkNew<vtkTransform> old, rigid;
    old->DeepCopy(transform);
    // The points go to their placed positions with the full transform and come back through the
    // inverse of the rigid one, so the scale stays in them. In between, the centre is that of the
    // placed mesh, which is where the new frame gets its origin.
    move(old, false);
    rigid->PostMultiply();
    xMathLibrary::PureTransform(old, rigid);
    rigid->Translate(center);
    move(rigid, true);
    transform->SetMatrix(rigid->GetMatrix());
}

void MeanTransform(const std::vector<xPolyData*>& meshes, const std::vector<vtkTransform*>& transforms,
                   vtkTransform* result) {
    if (meshes.empty() || meshes.size() != transforms.size()) return;
    vec3d x, z, center;
    for (std::size_t i = 0; i < meshes.size(); ++i) {
        transforms[i]->Update();
        const auto turned = [&](const vec3d& v) {
            vec3d out;
            transforms[i]->TransformVector(v.data(), out.data());
            return out;
        };
        // The axes aren't normalized before they are added, so a transform that scales by 2 counts
        // twice as much for the direction. For the centre all meshes count alike.
        x += turned({1, 0, 0});
        z += turned({0, 0, 1});
        vec3d own;
        meshes[i]->GetCenter(own.data());
        transforms[i]->TransformPoint(own.data(), own.data());
        center += own / static_cast<double>(meshes.size());
    }
    x = normalized(x);
    z = normalized(z);
    const vec3d unitX(1, 0, 0), unitZ(0, 0, 1);
    result->PostMultiply();
    xMathLibrary::Vectors2VectorsTransformation(unitX.data(), unitZ.data(), x.data(), z.data(), result);
    result->Translate(center.data());
}

}  // namespace xMeshLibrary
