/*
 * Keeps a VTK mesh in the form that the direct views need, and manages its normals, attributes and
 * bounds. Foreign data that comes in through Adopt, ShallowCopy or DeepCopy goes through
 * make_sound. Code that writes through raw pointers must call the matching Modified method
 * afterwards, because VTK sees changes by time stamps and the cached bounds depend on them.
 */
#include "VexelCAD/library/mesh/xPolyData.h"

#include <vtkCellData.h>
#include <vtkInformation.h>
#include <vtkInformationStringKey.h>
#include <vtkMassProperties.h>
#include <vtkObjectFactory.h>
#include <vtkTransform.h>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/LabelPieces.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/sound.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vtk::poly::bad_cells;
using ml::vtk::poly::make_sound;

vtkStandardNewMacro(xPolyData);

// Works on a local shallow copy, so a refused source leaves this mesh as it was. The base class's
// ShallowCopy then takes over the result, since the override here would run make_sound a second
// time.
Status xPolyData::Adopt(vtkPolyData* source) {
    if (!source) return Fail(Failure::Kind::BadInput, "There is no mesh.");
    vtkNew<vtkPolyData> copy;
    copy->ShallowCopy(source);
    if (Status sound = make_sound(copy, bad_cells::refuse); !sound) return sound;
    vtkPolyData::ShallowCopy(copy);
    return {};
}

// Decides by the type of the source: another xPolyData is taken as it is, and its arrays stay
// shared without a check.
void xPolyData::ShallowCopy(vtkDataObject* source) {
    vtkPolyData::ShallowCopy(source);
    // Leaving out bad cells can't fail.
    if (!dynamic_cast<xPolyData*>(source)) (void)make_sound(this, bad_cells::leave_out);
}

void xPolyData::DeepCopy(vtkDataObject* source) {
    vtkPolyData::DeepCopy(source);
    if (!dynamic_cast<xPolyData*>(source)) (void)make_sound(this, bad_cells::leave_out);
}

// Set the points first: polygons that aren't triangles are rebuilt at once, and cells whose points
// don't exist yet are left out. After a rebuild GetPolys returns another array than the one passed
// in.
void xPolyData::SetPolys(vtkCellArray* polys) {
    vtkPolyData::SetPolys(polys);
    if (!ml::vtk::poly::are_triangles(polys)) (void)make_sound(this, bad_cells::leave_out);
}

namespace {

float* Values(vtkDataArray* normals) {
    auto* const array = vtkArrayDownCast<vtkFloatArray>(normals);
    // Other types than float give null here, although HasPointNormals and HasPolyNormals still say
    // yes. Test the pointer before reading values.
    return array && array->GetNumberOfTuples() > 0 ? array->GetPointer(0) : nullptr;
}

void MarkModified(vtkObject* part) {
    if (part) part->Modified();
}

void Clear(vtkDataSetAttributes* data) {
    data->SetNormals(nullptr);
    data->SetTCoords(nullptr);
    data->Initialize();
}

// Reuses a float array that is there and replaces one of another type. New tuples aren't filled
// in, so the caller must write them all. A change of size ends pointers taken earlier.
vtkFloatArray* AllocateNormals(vtkDataSetAttributes* data, vtkIdType count) {
    if (count < 1) return nullptr;
    auto* normals = vtkArrayDownCast<vtkFloatArray>(data->GetNormals());
    if (!normals) {
        vtkNew<vtkFloatArray> fresh;
        fresh->SetNumberOfComponents(3);
        data->SetNormals(fresh);
        // `fresh` ends with this block, but the attributes hold a reference by now, so the plain
        // pointer stays good.
        normals = fresh;
    }
    if (normals->GetNumberOfTuples() != count) normals->SetNumberOfTuples(count);
    return normals;
}

std::optional<std::string> NameOf(vtkDataArray* array) {
    if (!array || !array->GetName()) return {};
    return array->GetName();
}

}  // namespace

bool xPolyData::HasPointNormals() {
    return GetPointData()->GetNormals() != nullptr;
}
bool xPolyData::HasPolyNormals() {
    return GetCellData()->GetNormals() != nullptr;
}
float* xPolyData::GetPointNormalsPointer() {
    return Values(GetPointData()->GetNormals());
}
float* xPolyData::GetPolyNormalsPointer() {
    return Values(GetCellData()->GetNormals());
}

void xPolyData::PointsModified() {
    MarkModified(GetPoints());
}
void xPolyData::PolysModified() {
    // VTK hands out a common empty array when a mesh has no polys, and that one shouldn't be
    // marked. The same goes for lines.
    MarkModified(GetNumberOfPolys() > 0 ? GetPolys() : nullptr);
}
void xPolyData::LinesModified() {
    MarkModified(GetNumberOfLines() > 0 ? GetLines() : nullptr);
}
void xPolyData::PointNormalsModified() {
    MarkModified(GetPointData()->GetNormals());
}
void xPolyData::PolyNormalsModified() {
    MarkModified(GetCellData()->GetNormals());
}

void xPolyData::ResetPointCellData() {
    Clear(GetPointData());
    Clear(GetCellData());
}

void xPolyData::ClearNormals() {
    ClearPointNormals();
    ClearPolyNormals();
}
void xPolyData::ClearPointNormals() {
    GetPointData()->SetNormals(nullptr);
}
void xPolyData::ClearPolyNormals() {
    GetCellData()->SetNormals(nullptr);
}

void xPolyData::ResetAll() {
    InitializeMesh();  // Reset() would empty arrays that other meshes share
}
void xPolyData::ResetPoints() {
    SetPoints(vtkNew<vtkPoints>());
}
void xPolyData::ResetPolys() {
    SetPolys(vtkNew<vtkCellArray>());
}
void xPolyData::ResetLines() {
    SetLines(vtkNew<vtkCellArray>());
}

void xPolyData::ResetMesh() {
    ResetPointCellData();
    ResetPoints();
    ResetPolys();
    ResetLines();
}

// Initialize leaves the mesh without a points object; ResetMesh puts in new empty ones, so
// GetPoints isn't null afterwards.
void xPolyData::InitializeMesh() {
    Initialize();
    ResetMesh();
}

vtkFloatArray* xPolyData::AllocatePolyNormals() {
    return AllocateNormals(GetCellData(), GetNumberOfPolys());
}
vtkFloatArray* xPolyData::AllocatePointNormals() {
    return AllocateNormals(GetPointData(), GetNumberOfPoints());
}

// Remembers the name, not the array, so the array may be replaced by one of the same name before
// the restore. Without a named array, restoring changes nothing.
void xPolyData::StoreActiveScalarsName() {
    m_storedScalars = NameOf(GetPointData()->GetScalars());
}
void xPolyData::StoreActiveTCoordsName() {
    m_storedTCoords = NameOf(GetPointData()->GetTCoords());
}
void xPolyData::RestoreActiveScalarsName() {
    if (m_storedScalars) GetPointData()->SetActiveScalars(m_storedScalars->c_str());
    // Forgets the name, so each store serves one restore.
    m_storedScalars.reset();
}
void xPolyData::RestoreActiveTCoordsName() {
    if (m_storedTCoords) GetPointData()->SetActiveTCoords(m_storedTCoords->c_str());
    m_storedTCoords.reset();
}

void xPolyData::ComputeBounds() {
    if (m_disableBounds) return;
    const std::lock_guard lock(m_boundsMutex);
    // Tested under the lock, so a thread that waited for another finds the bounds done. GetMTime
    // includes the points' own time, which is how PointsModified leads to new bounds.
    if (ComputeTime >= GetMTime()) return;
    const std::span<ml::vec3f> points = Points();
    if (points.empty())
        vtkMath::UninitializeBounds(Bounds);
    else
        xMathLibrary::ComputeBounds(Bounds, points[0].data(), static_cast<long long>(points.size()));
    // Stamped last, so that the time is later than that of the data just read.
    ComputeTime.Modified();
}

void xPolyData::TransformPoints(vtkTransform* transform, bool inverse) {
    xMeshLibrary::TransformPoints(GetPoints(), transform, inverse);
}

void xPolyData::TransformNormals(vtkTransform* transform, bool inverse) {
    xMeshLibrary::TransformNormals(vtkArrayDownCast<vtkFloatArray>(GetPointData()->GetNormals()), transform, inverse);
}

// {4, 7, 9} becomes {9, 7, 4}, which turns the triangle over. Normals aren't touched and keep
// pointing the old way until they are computed again.
void xPolyData::ReversePolys() {
    const std::span<ml::triangle_ids> triangles = Triangles();
    if (triangles.empty()) return;
    ml::alg::parallel_for(static_cast<long>(triangles.size()),
                          [&](long i) { std::swap(triangles[i][0], triangles[i][2]); });
    PolysModified();
    Modified();
}

int xPolyData::GetNumberOfRegions() {
    std::vector<int> labels;
    return xMeshLibrary::LabelPieces(this, labels);
}

// The result points into this object: the next call overwrites it, and it ends with the mesh.
double* xPolyData::GetPointsCenter() {
    xMeshLibrary::PointsCenter(GetPoints(), m_pointsCenter);
    return m_pointsCenter;
}

std::pair<double, double> xPolyData::ComputeAreaVolume() {
    // Without triangles the answer is zero for both, and the filter isn't run.
    if (!HasPointsPolys()) return {0, 0};
    vtkNew<vtkMassProperties> properties;
    properties->SetInputData(this);
    return {properties->GetSurfaceArea(), properties->GetVolume()};
}

namespace {

// VTK tells keys apart by their address, so setting and getting must share this one. The static
// makes it once, even when threads arrive together.
vtkInformationStringKey* CustomPropertyKey() {
    static vtkInformationStringKey* const key = vtkInformationStringKey::MakeKey("CustomProperty", "xPolyData");
    return key;
}

}  // namespace

void xPolyData::SetCustomProperty(const std::string& text) {
    GetInformation()->Set(CustomPropertyKey(), text);
}

std::optional<std::string> xPolyData::GetCustomProperty() {
    // Has tells a missing property from an empty text, which comes back as an empty string.
    if (!GetInformation()->Has(CustomPropertyKey())) return {};
    return GetInformation()->Get(CustomPropertyKey());
}
