/*
 * Goes through the folder's mesh files by name, fits a rigid move from each one's points to the
 * scan's, and returns the first that brings every point onto its partner. Points are paired by
 * index, so both meshes need the same number in the same order.
 */
#include "VexelCAD/tools/margins/FindScanMove.h"

#include <vtkLandmarkTransform.h>

#include <QDir>
#include <algorithm>

#include "VexelCAD/io/meshes/MeshFiles.h"

using ml::vec3f;

namespace {

/// Null when the points didn't move as one body.
vtkSmartPointer<vtkTransform> FindMove(std::span<const vec3f> from, std::span<const vec3f> to) {
    constexpr float Rounding = 0.02f;
    constexpr std::size_t Samples = 500;
    vtkNew<vtkPoints> source, target;
    // The fit needs no more than a sample: 100000 points give a step of 200 and so 500 pairs.
    // Below 500 points the division gives 0, which max turns into 1.
    for (std::size_t i = 0; i < from.size(); i += std::max<std::size_t>(1, from.size() / Samples)) {
        source->InsertNextPoint(from[i].data());
        target->InsertNextPoint(to[i].data());
    }
    vtkNew<vtkLandmarkTransform> fit;
    fit->SetModeToRigidBody();
    fit->SetSourceLandmarks(source);
    fit->SetTargetLandmarks(target);
    fit->Update();
    // All points are tested, not just the sampled ones; negating the comparison also turns down
    // NaN.
    for (std::size_t i = 0; i < from.size(); ++i) {
        vec3f moved;
        fit->TransformPoint(from[i].data(), moved.data());
        if (!(distance(moved, to[i]) < Rounding)) return nullptr;
    }
    auto move = vtkSmartPointer<vtkTransform>::New();
    move->SetMatrix(fit->GetMatrix());
    return move;
}

}  // namespace

Result<vtkSmartPointer<vtkTransform>> FindScanMove(const QString& folder, xPolyData* scan, Job& job) {
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Name)) {
        if (job.IsCancelled()) return Cancelled();
        if (!xFileUtils::MeshFileSuffixes().contains(file.suffix().toLower())) continue;
        const auto read = xFileUtils::ReadMeshFile(file.filePath());
        if (!read || read->mesh->Points().size() != scan->Points().size()) continue;
        if (auto move = FindMove(read->mesh->Points(), scan->Points())) return move;
    }
    return Fail(Failure::Kind::NotFound, "The folder doesn't hold the scan.");
}
