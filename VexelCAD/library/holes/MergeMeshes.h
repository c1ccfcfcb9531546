#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class QString;
class vtkTransform;

/// Joining meshes. Lists may hold null and empty meshes, which are left out; without any other the output stays as it
/// was. The output may be one of the inputs.
namespace xMeshLibrary {

/// Triangles. Points up to 1e-5 apart are united, unless `noClean` or only one mesh is left.
void MergePolys(std::vector<xPolyData*> meshes, xPolyData* output, bool noClean, bool copyAttributes);
void MergePolys(const std::vector<xPolyDataPtr>& meshes, const xPolyDataPtr& output, bool noClean, bool copyAttributes);

/// The same or, with `curves`, polylines; of these points up to a millionth of their size apart are united.
void MergeMeshes(std::vector<xPolyData*> meshes, xPolyData* output, bool curves, bool noClean, bool copyAttributes,
                 bool staticClean);
void MergeMeshes(const std::vector<xPolyDataPtr>& meshes, const xPolyDataPtr& output, bool curves, bool noClean,
                 bool copyAttributes, bool staticClean);
/// Triangles with the one point array of that name.
void MergeMeshes(std::vector<xPolyData*> meshes, xPolyData* output, const char* arrayName);

/// Unites points at exactly the same place; with `useStaticClean` those of polylines.
void MergePoints(xPolyData* input, xPolyData* output, bool useStaticClean);
void MergePoints(xPolyData* mesh, bool useStaticClean);

/// Which points StaticCleanMesh unites.
enum class TCleanTolerance {
    Relative,  ///< triangles: up to 1e-5 apart; polylines: up to a millionth of their size
    Absolute,  ///< polylines: up to 5e-5 apart
    Zero,      ///< only those at the same place
};
/// With `showProgress` polylines are cleaned behind a progress window.
void StaticCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes, bool showProgress,
                     const QString& progressText, TCleanTolerance tolerance = TCleanTolerance::Relative);

/// Unites only points at the same place. `lines` and `copyAttributes` tell what else is kept.
void ZeroToleranceCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes, bool showProgress,
                            const QString& progressText);
void ZeroToleranceStaticCleanMesh(vtkPolyData* input, xPolyData* output, bool lines, bool copyAttributes,
                                  bool showProgress, const QString& progressText);

/// The boolean union of closed meshes. Fails, with the output as it was, when two of them can't be united.
Status MakeUnion(const std::vector<xPolyData*>& meshes, xPolyData* output, bool showProgress,
                 const QString& progressText);

/// Puts placed copies of meshes into one, without uniting anything. Meshes and transforms must live until AppendTo,
/// which can be called again after transforms have changed.
class xPolyDataAppender {
public:
    /// `transform` may be null.
    void AddMesh(xPolyData* mesh, vtkTransform* transform);
    void AppendTo(xPolyData* output) const;

private:
    struct xEntry {
        xPolyData* mesh;
        vtkTransform* transform;
        long long pointOffset, polyOffset;
    };
    std::vector<xEntry> m_entries;
    long long m_numberOfPoints = 0, m_numberOfPolys = 0;
};

}  // namespace xMeshLibrary
