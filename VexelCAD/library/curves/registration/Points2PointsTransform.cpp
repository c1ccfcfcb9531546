/*
 * Gives two ways to align point sets and writes the result to a vtkTransform. Clouds without known
 * pairs go through an iterative closest point registration, either VTK's or the program's, which
 * Register sets up alike. Meshes with matching point numbers are solved directly by Eigen. Both
 * ways end in Set, which alone touches the output.
 */
#include "VexelCAD/library/curves/registration/Points2PointsTransform.h"

#include <vtkIterativeClosestPointTransform.h>
#include <vtkLandmarkTransform.h>
#include <vtkTransform.h>
#include <vtkVertexGlyphFilter.h>

#include <Eigen/Geometry>

#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

// Gives every point a vertex cell, because VTK's registration searches the cells of the target and
// bare points have none. The returned smart pointer keeps the data alive after the filter is gone.
vtkSmartPointer<vtkPolyData> MakeCloud(vtkPoints* points) {
    vtkNew<vtkPolyData> bare;
    bare->SetPoints(points);
    vtkNew<vtkVertexGlyphFilter> filter;
    filter->SetInputData(bare);
    filter->Update();
    return filter->GetOutput();
}

template <class Icp>
void Register(Icp* icp, vtkPoints* source, vtkPoints* target, bool rigid) {
    constexpr int Iterations = 20;
    icp->SetSource(MakeCloud(source));
    icp->SetTarget(MakeCloud(target));
    icp->GetLandmarkTransform()->SetMode(rigid ? xLandmarkTransform::RigidBody : xLandmarkTransform::Similarity);
    icp->SetMaximumNumberOfIterations(Iterations);
    icp->Update();
}

// The check comes before the first change, so a matrix with an undefined or infinite entry leaves
// the output as it was.
bool Set(const double* matrix, vtkTransform* output) {
    if (!std::all_of(matrix, matrix + 16, [](double value) { return std::isfinite(value); })) return false;
    output->Identity();
    output->Concatenate(matrix);
    output->Update();
    return true;
}

}  // namespace

bool Points2PointsTransform(vtkPoints* source, vtkPoints* target, vtkTransform* output, bool rigid, bool toolkit) {
    if (source->GetNumberOfPoints() == 0 || target->GetNumberOfPoints() == 0) return false;
    if (toolkit) {
        vtkNew<vtkIterativeClosestPointTransform> icp;
        Register(icp.Get(), source, target, rigid);
        return Set(icp->GetMatrix()->GetData(), output);
    }
    vtkNew<xIterativeClosestPointTransform> icp;
    Register(icp.Get(), source, target, rigid);
    return icp->GetStatus() && Set(icp->GetMatrix()->GetData(), output);
}

bool RegisterCorrespondantMeshes(xPolyData* source, xPolyData* target, vtkTransform* transform) {
    if (!source || !target || !transform || !source->HasPoints() ||
        source->GetNumberOfPoints() != target->GetNumberOfPoints())
        return false;
    // Reads the coordinates as packed floats, three to a column, so the mesh must have a first
    // point; the check above sees to that.
    const auto columns = [](xPolyData* mesh) -> Eigen::Matrix3Xd {
        return Eigen::Map<const Eigen::Matrix3Xf>(mesh->Points()[0].data(), 3, mesh->GetNumberOfPoints())
            .cast<double>();
    };
    // Eigen stores by columns unless told otherwise, while Set hands the 16 numbers to VTK, which
    // reads them by rows.
    const Eigen::Matrix<double, 4, 4, Eigen::RowMajor> matrix = Eigen::umeyama(columns(source), columns(target), true);
    return Set(matrix.data(), transform);
}

}  // namespace xMeshLibrary
