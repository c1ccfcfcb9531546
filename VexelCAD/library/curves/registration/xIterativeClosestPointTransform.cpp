/*
 * Manages the inputs and the update of a surface registration. Setting a mesh makes sure that it
 * has usable normals, which may write into the caller's mesh. GetMTime takes in the meshes and the
 * landmark transform, so that a change in one of them makes the next Update run again.
 * InternalUpdate then lets Register do the work and, if that succeeds, ComputeError rate it;
 * PrepareTarget keeps the search tree in step with the target.
 */
#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"

#include <vtkObjectFactory.h>

using ml::vec3f;

vtkStandardNewMacro(xIterativeClosestPointTransform);

void xIterativeClosestPointTransform::PrintSelf(ostream& os, vtkIndent indent) {
    Superclass::PrintSelf(os, indent);
    const auto print = [&](const char* name, vtkObject* object) {
        os << indent << name;
        object ? os << object << "\n" : os << "(none)\n";
    };
    print("Source: ", Source);
    print("Target: ", Target);
    os << indent << "MaximumNumberOfIterations: " << MaximumNumberOfIterations << "\n";
    os << indent << "CheckMeanDistance: " << CheckMeanDistance << "\n";
    os << indent << "MeanDistanceMode: " << GetMeanDistanceModeAsString() << "\n";
    os << indent << "MaximumMeanDistance: " << MaximumMeanDistance << "\n";
    os << indent << "MaximumNumberOfLandmarks: " << MaximumNumberOfLandmarks << "\n";
    os << indent << "StartByMatchingCentroids: " << StartByMatchingCentroids << "\n";
    os << indent << "NumberOfIterations: " << NumberOfIterations << "\n";
    os << indent << "MeanDistance: " << MeanDistance << "\n";
    os << indent << "LandmarkTransform:\n";
    LandmarkTransform->PrintSelf(os, indent.GetNextIndent());
}

std::span<const vec3f> xIterativeClosestPointTransform::PointsOf(vtkPolyData* mesh) {
    return mesh ? ml::vtk::range::points(mesh) : std::span<vec3f>();
}

// Empty unless the normals are floats and there is one for each point. The span looks straight
// into the mesh's array, so it holds no longer than that array does. The mesh must not be null.
std::span<const vec3f> xIterativeClosestPointTransform::NormalsOf(vtkPolyData* mesh) {
    auto* const normals = vtkFloatArray::SafeDownCast(mesh->GetPointData()->GetNormals());
    if (!normals || normals->GetNumberOfTuples() != mesh->GetNumberOfPoints()) return {};
    return {reinterpret_cast<const vec3f*>(normals->GetPointer(0)),
            static_cast<std::size_t>(mesh->GetNumberOfPoints())};
}

// Works on a shallow copy and attaches just the finished point normals to the caller's mesh. A
// mesh without points gets here each time, since an empty span of normals can't be told from
// missing ones.
bool xIterativeClosestPointTransform::ComputeNormals(vtkPolyData* mesh) {
    if (!NormalsOf(mesh).empty()) return false;
    vtkNew<xPolyData> own;
    own->ShallowCopy(mesh);
    if (own->HasPointsPolys()) {
        xPolyData* const cached = xPolyData::SafeDownCast(mesh);
        own->ComputePolyNormals();
        own->ComputePointNormals(*(cached ? cached : own.Get())->point_poly_connectivity(), false);
    }
    vtkSmartPointer<vtkDataArray> normals = own->GetPointData()->GetNormals();
    // Without polygons there is no surface to take a direction from, so each point gets (0, 0, 1).
    // That keeps the array as long as the point list, which NormalsOf insists on.
    if (!own->HasPointsPolys() || !normals || normals->GetNumberOfTuples() != mesh->GetNumberOfPoints()) {
        normals = vtkSmartPointer<vtkFloatArray>::New();
        normals->SetNumberOfComponents(3);
        normals->SetNumberOfTuples(mesh->GetNumberOfPoints());
        normals->FillComponent(0, 0);
        normals->FillComponent(1, 0);
        normals->FillComponent(2, 1);
    }
    normals->SetName("Normals");
    mesh->GetPointData()->SetNormals(normals);
    return true;
}

void xIterativeClosestPointTransform::SetSource(vtkPolyData* source) {
    const bool changed = source != Source;
    Source = source;
    // ComputeNormals stands first so that it runs even when the same mesh is set again; a mesh
    // that has lost its normals gets new ones and counts as a change.
    if ((source && ComputeNormals(source)) || changed) Modified();
    if (source && NormalsOf(source).empty()) vtkErrorMacro("Can't execute with NULL or empty source normals");
}

void xIterativeClosestPointTransform::SetTarget(vtkPolyData* target) {
    const bool changed = target != Target;
    Target = target;
    if ((target && ComputeNormals(target)) || changed) Modified();
    if (target && NormalsOf(target).empty()) vtkErrorMacro("Can't execute with NULL or empty target normals");
}

void xIterativeClosestPointTransform::ClearWeights() {
    SourceWeights.clear();
    TargetWeights.clear();
}

// An equal count leaves the modification time alone and so doesn't cause another registration.
void xIterativeClosestPointTransform::SetNumberOfKdTreeResults(int count) {
    if (count == NumberOfKdTreeResults) return;
    NumberOfKdTreeResults = count;
    Modified();
}

// Needs a target. An xPolyData is used directly; another mesh gets a view, which is kept while its
// points object and modification time stay the same, so that repeated updates can go on using one
// view and its tree.
void xIterativeClosestPointTransform::PrepareTarget() {
    if (auto* const own = xPolyData::SafeDownCast(Target)) {
        m_mesh = own;
    } else if (!m_mesh || m_mesh->GetPoints() != Target->GetPoints() || m_meshTime != Target->GetMTime()) {
        m_mesh = vtkSmartPointer<xPolyData>::New();
        m_mesh->ShallowCopy(Target);
        m_meshTime = Target->GetMTime();
    }
    m_tree = m_mesh->point_tree();
}

vtkMTimeType xIterativeClosestPointTransform::GetMTime() {
    vtkMTimeType time = std::max(Superclass::GetMTime(), LandmarkTransform->GetMTime());
    if (Source) time = std::max(time, Source->GetMTime());
    if (Target) time = std::max(time, Target->GetMTime());
    return time;
}

// The weights change sides along with their meshes, as they are looked up by point number. The
// next update registers in the other direction rather than inverting the matrix, so the result
// need not be its exact inverse.
void xIterativeClosestPointTransform::Inverse() {
    std::swap(Source, Target);
    std::swap(SourceWeights, TargetWeights);
    Modified();
}

// The meshes are shared, not cloned. vtkAbstractTransform::DeepCopy compares the types before it
// calls this, which is why a static_cast will do.
void xIterativeClosestPointTransform::InternalDeepCopy(vtkAbstractTransform* transform) {
    auto* const source = static_cast<xIterativeClosestPointTransform*>(transform);
    SetSource(source->Source);
    SetTarget(source->Target);
    SetMaximumNumberOfIterations(source->MaximumNumberOfIterations);
    SetCheckMeanDistance(source->CheckMeanDistance);
    SetMeanDistanceMode(source->MeanDistanceMode);
    SetErrorComputationMode(source->ErrorComputationMode);
    SetMaximumMeanDistance(source->MaximumMeanDistance);
    SetMaximumNumberOfLandmarks(source->MaximumNumberOfLandmarks);
    Modified();
}

void xIterativeClosestPointTransform::InternalUpdate() {
    m_status = Register();
    if (m_status) return ComputeError();
    // Overwrites the errors of an earlier success, so that a caller who compares them with a
    // tolerance doesn't accept this run.
    FinalError = FinalDistanceError = std::numeric_limits<float>::max();
    vtkErrorMacro(<< m_status.error().text);
}
