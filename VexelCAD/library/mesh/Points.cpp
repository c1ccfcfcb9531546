/*
 * Edits point sets that hold curves, and copies them between VTK sets, vectors and float arrays.
 * Inserting, duplicating and removing by index go through EditPoints, which changes a vector and
 * writes it back with CopyPoints. Reversing and shifting work directly on the float buffer, and
 * swapping only exchanges data arrays. Counts passed to CopyPoints are floats, not points.
 */
#include "VexelCAD/library/mesh/Points.h"

#include "VexelCAD/library/math/Arrays.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "foundation/log/xLog.h"

namespace xMeshLibrary {
namespace {

/// Changes the number of points: `edit` gets them as a vector.
template <class Edit>
void EditPoints(vtkPoints* points, Edit&& edit) {
    const auto all = ml::vtk::range::points(points);
    // A separate copy, because writing back resizes the set and may free the memory that the view
    // reads.
    std::vector<ml::vec3f> copy(all.begin(), all.end());
    edit(copy);
    CopyPoints(copy.empty() ? nullptr : copy[0].data(), 3 * copy.size(), points);
}

long long Count(vtkPoints* points) {
    return points ? points->GetNumberOfPoints() : 0;
}

}  // namespace

float* GetPointsBuffer(vtkPoints* points) {
    const auto all = ml::vtk::range::points(points);
    return all.empty() ? nullptr : all[0].data();
}

void CopyPoints(vtkPoints* source, vtkPoints* target) {
    ml::vtk::array::copy(source, target);
}

void CopyPoints(vtkPoints* source, float* target) {
    // The target needs room for three floats a point.
    if (const float* const from = GetPointsBuffer(source)) CopyPoints(from, 3 * Count(source), target);
}

void CopyPoints(vtkPoints* source, std::vector<float>& target) {
    // A missing source counts as 0 points and so empties the vector.
    target.resize(3 * Count(source));
    CopyPoints(source, target.data());
}

void CopyPoints(const float* source, std::size_t count, float* target) {
    if (source && target && source != target) ml::alg::parallel_copy(source, static_cast<long>(count), target);
}

void CopyPoints(const float* source, std::size_t count, vtkPoints* target) {
    // A null source passes only with a count of 0, which empties the target. EditPoints relies on
    // this when the last point is removed.
    if (!target || (!source && count > 0)) return;
    target->SetDataTypeToFloat();
    // Floats left over at the end are dropped: 7 floats make 2 points, and 6 are copied.
    target->SetNumberOfPoints(static_cast<vtkIdType>(count / 3));
    CopyPoints(source, count / 3 * 3, GetPointsBuffer(target));
    target->Modified();
}

void CopyPoints(const std::vector<float>& source, vtkPoints* target) {
    CopyPoints(source.data(), source.size(), target);
}

bool IsFirstPointDuplicated(vtkPoints* points) {
    const auto all = ml::vtk::range::points(points);
    // A single point is first and last at once, but not a duplicate.
    return all.size() > 1 && xMathLibrary::ArePointsCoincident(all.front().data(), all.back().data());
}

void DuplicateFirstPoint(vtkPoints* points) {
    if (Count(points) > 0) EditPoints(points, [](auto& all) { all.push_back(ml::vec3f(all.front())); });
}
void RemoveFirstPoint(vtkPoints* points) {
    RemovePoint(points, 0);
}
void RemoveLastPoint(vtkPoints* points) {
    // Without points this asks for index -1, which RemovePoint refuses.
    RemovePoint(points, Count(points) - 1);
}

bool DuplicateFirstPointIfNotDuplicated(vtkPoints* points) {
    if (!points || IsFirstPointDuplicated(points)) return false;
    DuplicateFirstPoint(points);
    return true;
}
bool RemoveFirstPointIfDuplicated(vtkPoints* points) {
    if (!IsFirstPointDuplicated(points)) return false;
    RemoveFirstPoint(points);
    return true;
}
bool RemoveLastPointIfDuplicated(vtkPoints* points) {
    if (!IsFirstPointDuplicated(points)) return false;
    RemoveLastPoint(points);
    return true;
}

namespace {

void Insert(vtkPoints* points, long long index, const ml::vec3f& point) {
    // An index equal to the count is allowed and appends.
    if (points && index >= 0 && index <= Count(points))
        EditPoints(points, [&](auto& all) { all.insert(all.begin() + index, point); });
}

}  // namespace

void InsertPoint(vtkPoints* points, long long index, const float* point) {
    Insert(points, index, ml::vec3f(point));
}
void InsertPoint(vtkPoints* points, long long index, const double* point) {
    Insert(points, index, ml::vec3f(point));
}

void RemovePoint(vtkPoints* points, long long index) {
    if (index >= 0 && index < Count(points)) EditPoints(points, [&](auto& all) { all.erase(all.begin() + index); });
}

void RemovePoint(vtkPolyData* mesh, long long id) {
    // Keeps the old data alive through shared references while the result is written to the mesh
    // itself.
    vtkNew<xPolyData> source;
    source->ShallowCopy(mesh);
    const auto triangles = source->Triangles();
    if (id < 0 || id >= source->GetNumberOfPoints()) return;
    std::vector<unsigned char> keep(triangles.size()), used(source->GetNumberOfPoints());
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& ids = triangles[i];
        keep[i] = std::find(ids.begin(), ids.end(), id) == ids.end();
        // Only points of a remaining triangle are kept. Taking 0 out of the triangles 0, 1, 2 and
        // 1, 2, 3 keeps 1, 2 and 3; with the first triangle alone, no point is left.
        for (const long long p : ids) used[p] |= keep[i];
    }
    ml::vtk::poly::subset_polys(source, mesh, ml::alg_r::mapping_from_mask(keep), ml::alg_r::mapping_from_mask(used),
                                false);
}

void ReversePoints(vtkPoints* points, bool keepFirst) {
    if (Count(points) < 2) return;
    // A, B, C, D becomes A, D, C, B with `keepFirst` and D, C, B, A without.
    xArrayLibrary::ReverseArrayND(GetPointsBuffer(points), Count(points), 3, keepFirst);
    points->Modified();
}

void ShiftPoints(vtkPoints* points, long long shift) {
    // Take the repeated end off a closed curve before this: A, B, C, A shifted by 1 would become
    // B, C, A, A.
    if (Count(points) > 1) xArrayLibrary::ShiftArrayND(GetPointsBuffer(points), shift, Count(points), 3);
}

void SwapPoints(vtkPoints* a, vtkPoints* b) {
    if (!a || !b || a == b) return;
    vtkNew<vtkPoints> kept;
    // Only references to the data arrays change hands, so a buffer pointer taken from one set
    // belongs to the other afterwards.
    kept->ShallowCopy(b);
    b->ShallowCopy(a);
    a->ShallowCopy(kept);
}

void ValidatePoints(vtkPoints* points, const QString& context) {
    const auto log = [&](const char* what) { logging::xGlobalLogger::GetLogger()->WriteString(context + what); };
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return log("::HasNoPointsPolys");
    // Looks for NaN only; infinite coordinates are not reported.
    const auto isUndefined = [](const ml::vec3f& p) { return std::isnan(p.x) || std::isnan(p.y) || std::isnan(p.z); };
    if (std::any_of(all.begin(), all.end(), isUndefined)) log("::Nan::1");
}

}  // namespace xMeshLibrary
