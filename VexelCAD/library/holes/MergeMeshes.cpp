/*
 * Joins meshes into one, in three ways. The merge functions append the parts and then, unless told
 * not to, weld the result by cleaning it; the clean functions offer that welding alone with a
 * chosen tolerance. The union builds one solid through UniteAll. The appender collects meshes
 * first and then writes them side by side in one go, with optional transforms and without welding.
 */
#include "VexelCAD/library/holes/MergeMeshes.h"

#include <vtkAppendPolyData.h>
#include <vtkTransform.h>

#include <QString>
#include <algorithm>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"
#include "foundation/jobs/RunWithProgress.h"

namespace xMeshLibrary {

using ml::holes::raw;

namespace {

bool has_cells(xPolyData* mesh, bool curves) {
    return mesh && (curves ? mesh->HasPointsLines() : mesh->HasPointsPolys());
}

/// True when there is something to weld.
bool join(std::vector<xPolyData*>& meshes, xPolyData* output, bool curves, bool attributes) {
    // Shortens the list it is given, which is why the callers pass their own copy.
    std::erase_if(meshes, [&](xPolyData* mesh) { return !has_cells(mesh, curves); });
    // With nothing to join the output stays as it was.
    if (!output || meshes.empty()) return false;
    if (meshes.size() == 1) {
        if (meshes[0] != output) CopyMesh(meshes[0], output, curves, attributes);
        // A single mesh is only copied, so the callers don't clean it and its double points stay.
        return false;
    }
    vtkNew<vtkAppendPolyData> append;
    for (xPolyData* mesh : meshes) {
        vtkNew<vtkPolyData> part;  // only what is joined, and safe from changes of the output
        ml::vtk::poly::copy(mesh, part, attributes, curves ? ml::vtk::lines : ml::vtk::polygons);
        append->AddInputData(part);
    }
    append->Update();
    CopyMesh(append->GetOutput(), output, curves, attributes);
    return true;
}

}  // namespace

void MergePolys(std::vector<xPolyData*> meshes, xPolyData* output, bool noClean, bool copyAttributes) {
    // The join has to stand first in the condition: it does the work, and must run even when
    // `noClean` is set.
    if (join(meshes, output, false, copyAttributes) && !noClean) CleanPolys(output, output, copyAttributes);
}

void MergePolys(const std::vector<xPolyDataPtr>& meshes, const xPolyDataPtr& output, bool noClean,
                bool copyAttributes) {
    MergePolys(raw(meshes), output.get(), noClean, copyAttributes);
}

void MergeMeshes(std::vector<xPolyData*> meshes, xPolyData* output, bool curves, bool noClean, bool copyAttributes,
                 bool /*staticClean*/) {
    if (!curves) return MergePolys(std::move(meshes), output, noClean, copyAttributes);
    if (join(meshes, output, true, copyAttributes) && !noClean) CleanMesh(output, output, true, copyAttributes);
}

void MergeMeshes(const std::vector<xPolyDataPtr>& meshes, const xPolyDataPtr& output, bool curves, bool noClean,
                 bool copyAttributes, bool staticClean) {
    MergeMeshes(raw(meshes), output.get(), curves, noClean, copyAttributes, staticClean);
}

void MergeMeshes(std::vector<xPolyData*> meshes, xPolyData* output, const char* arrayName) {
    // Without a name this is a plain merge with welding that carries no attributes.
    if (!arrayName) return MergePolys(std::move(meshes), output, false, false);
    std::erase_if(meshes, [](xPolyData* mesh) { return !mesh || !mesh->HasPoints(); });
    if (!output || meshes.empty() || (meshes.size() == 1 && meshes[0] == output)) return;
    // Merged on the side with all attributes, so that the array goes through the welding with its
    // points, and so that the output may also be one of the inputs.
    const xPolyDataPtr merged = MakePolyData();
    if (meshes.size() == 1)
        CopyMesh(meshes[0], merged.get(), false, true);
    else
        MergePolys(meshes, merged.get(), false, true);
    // This copy brings no attributes; only the named array is added after it.
    CopyMesh(merged.get(), output, false, false);
    CopyArray(merged.get(), output, arrayName);
}

void MergePoints(xPolyData* input, xPolyData* output, bool useStaticClean) {
    // Distance 0 welds only points at the same position. The flag goes to the place where
    // StaticCleanMesh passes `lines`.
    CleanMesh(input, output, useStaticClean, false, 0.f);
}

void MergePoints(xPolyData* mesh, bool useStaticClean) {
    MergePoints(mesh, mesh, useStaticClean);
}

void StaticCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes, bool showProgress,
                     const QString& progressText, TCleanTolerance tolerance) {
    // Stays empty unless a case below sets it, which leaves the distance to CleanMesh. Absolute
    // without lines is such a case.
    std::optional<float> distance;
    if (tolerance == TCleanTolerance::Zero) distance = 0.f;
    if (tolerance == TCleanTolerance::Absolute && lines) distance = 5e-5f;
    // Holds references to the locals here, so it has to be finished before this function returns.
    const auto clean = [&] { CleanMesh(input, output, lines, copyAttributes, distance); };
    // Progress is shown only when lines are cleaned too; otherwise the request is passed over.
    if (lines && showProgress)
        xProgressBar::ExecuteProgress(clean, progressText, true);
    else
        clean();
}

void ZeroToleranceCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes, bool showProgress,
                            const QString& progressText) {
    StaticCleanMesh(input, output, lines, copyAttributes, showProgress, progressText, TCleanTolerance::Zero);
}

void ZeroToleranceStaticCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes,
                                  bool showProgress, const QString& progressText) {
    StaticCleanMesh(input, output, lines, copyAttributes, showProgress, progressText, TCleanTolerance::Zero);
}

Status MakeUnion(const std::vector<xPolyData*>& meshes, xPolyData* output, bool showProgress,
                 const QString& progressText) {
    // No meshes counts as success, and the output isn't touched.
    if (meshes.empty() || !output) return {};
    const auto unite = [&](Job& job) { return UniteAll(meshes, job); };
    const auto whole = showProgress ? RunWithProgress(progressText, unite) : unite(Job::Silent());
    // The output is written only after the union has succeeded, so a failure or cancel leaves it
    // as it was.
    if (!whole) return tl::unexpected(whole.error());
    CopyMesh(whole->get(), output, false, false);
    return {};
}

void xPolyDataAppender::AddMesh(xPolyData* mesh, vtkTransform* transform) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // The totals so far are where this mesh will start. After one with 8 points and 12 triangles,
    // the next gets the offsets 8 and 12. Sizes are fixed here but the data are read in AppendTo,
    // so a mesh must keep its numbers of points and triangles until then.
    m_entries.push_back({mesh, transform, m_numberOfPoints, m_numberOfPolys});
    m_numberOfPoints += mesh->GetNumberOfPoints();
    m_numberOfPolys += mesh->GetNumberOfPolys();
}

void xPolyDataAppender::AppendTo(xPolyData* output) const {
    if (!output) return;
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(m_numberOfPoints);
    // Starts without values, so each triangle has to be written below; the offsets and totals from
    // AddMesh make the entries fill it without gaps.
    const auto polys = ml::vtk::memory::make_uninitialized_polys(m_numberOfPolys);
    const auto allPoints = ml::vtk::range::points(points);
    const auto allPolys = ml::vtk::range::triangles(polys);
    for (const xEntry& entry : m_entries) {
        const auto own = entry.mesh->Points();
        ml::vec3f* const to = allPoints.data() + entry.pointOffset;
        ml::alg::parallel_copy(own.data(), static_cast<long>(own.size()), to);
        if (entry.transform) {
            entry.transform->Update();
            // Moves the copied points, not those of the source mesh.
            TransformPoints(to->data(), static_cast<long long>(own.size()), entry.transform, false);
        }
        const auto triangles = entry.mesh->Triangles();
        ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
            // Point numbers shift with their points: at offset 8, triangle (0, 1, 2) becomes (8,
            // 9, 10).
            for (int k = 0; k < 3; ++k) allPolys[entry.polyOffset + i][k] = triangles[i][k] + entry.pointOffset;
        });
    }
    // Emptied only after all entries are read, so the output may itself be one of them. With no
    // entries it ends up empty.
    output->InitializeMesh();
    if (m_entries.empty()) return;
    output->SetPoints(points);
    output->SetPolys(polys);
}

}  // namespace xMeshLibrary
