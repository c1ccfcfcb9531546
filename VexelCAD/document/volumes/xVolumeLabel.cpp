/*
 * Holds voxels and the surface that is cut from them at value 0. Reconstruct makes the whole
 * surface, and TakeSurface installs it and tells slices, outline and listeners. For quick changes
 * ReconstructExtent makes the surface of a box alone, and HideExtents takes the old triangles
 * there out of sight. While m_lags is set, copies of the mesh are made from the voxels, not from
 * what is shown. Masks change only voxels, so the surface has to be made again after them.
 */
#include "VexelCAD/document/volumes/xVolumeLabel.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/MeshHandedOut.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/volumes/VolumeSurface.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/VolumeMask.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/CopySubVolume.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"

using xVolumeLibrary::Inside;

namespace {

/// A box of voxels as a volume of its own, in the same place.
vtkSmartPointer<vtkImageData> CopyPart(vtkImageData* volume, const VoxelExtent& extent) {
    const auto part = vtkSmartPointer<vtkImageData>::New();
    part->SetDimensions(extent.Size(0), extent.Size(1), extent.Size(2));
    part->SetSpacing(volume->GetSpacing());
    double origin[3];
    // A box that starts at index 10 with a spacing of 0.3 has its origin 3 mm further on, so its
    // surface fits the whole one without a shift.
    for (int axis = 0; axis < 3; ++axis)
        origin[axis] = volume->GetOrigin()[axis] + extent[2 * axis] * volume->GetSpacing()[axis];
    part->SetOrigin(origin);
    part->AllocateScalars(volume->GetScalarType(), volume->GetNumberOfScalarComponents());
    xVolumeLibrary::CopySubVolume(
        volume, part, {{extent[0], extent[2], extent[4]}, {}, {extent.Size(0), extent.Size(1), extent.Size(2)}});
    return part;
}

}  // namespace

xVolumeLabel::xVolumeLabel() {
    CompleteCopies();
}

xVolumeLabel::xVolumeLabel(const QString& name, TCADObjectType type, int id, int render)
    : xVisualObject(name, type, id, render) {
    CompleteCopies();
}

xVolumeLabel::xVolumeLabel(const xVolumeLabel* source, int id)
    : xVisualObject(*source, id, {}),
      m_fillType(source->m_fillType),
      m_thicknessRange(source->m_thicknessRange),
      m_flipped(source->m_flipped),
      m_enableMask(source->m_enableMask),
      m_byThreshold(source->m_byThreshold),
      m_withAI(source->m_withAI),
      m_conversionMap(source->m_conversionMap) {
    xVolumeLibrary::CopyVolume(source->m_volume, m_volume, false);
    if (source->m_mask) {
        m_mask = vtkSmartPointer<vtkImageData>::New();
        xVolumeLibrary::CopyVolume(source->m_mask, m_mask, false);
    }
    // The shown surface of a lagging source does not match its voxels, so the copy makes its own.
    // The voxels must have been copied by then.
    source->m_lags ? MakeSurface(m_volume, m_flipped, m_mesh) : m_mesh->DeepCopy(source->m_mesh);
    CompleteCopies();
    UpdateLook();
}

// Called by each constructor. Whether the surface lags is looked up when a copy is handed out, not
// when this is registered.
void xVolumeLabel::CompleteCopies() {
    RegisterLambda(this, MeshHandedOut([this](xPolyData* copy) {
                       if (m_lags) MakeSurface(m_volume, m_flipped, copy);
                   }));
}

// With the id -1 the clone's new surfaces are not reported to the document's state, see
// TakeSurface.
std::unique_ptr<xVisualObject> xVolumeLabel::Clone(bool) {
    return std::make_unique<xVolumeLabel>(this, -1);
}

double xVolumeLabel::GetMinSpacing() const {
    return xVolumeLibrary::GetMinSpacing(m_volume);
}

double xVolumeLabel::GetMaxSpacing() const {
    return xVolumeLibrary::GetMaxSpacing(m_volume);
}

// Each call puts another full copy on a stack, and RestoreVolume reads the latest.
void xVolumeLabel::StoreVolume() {
    xVolumeLibrary::CopyVolume(m_volume, m_stored.emplace_back(vtkSmartPointer<vtkImageData>::New()), false);
}

// Without `pop` the copy stays for further restores. With nothing stored, voxels and surface
// remain as they are.
void xVolumeLabel::RestoreVolume(bool pop) {
    if (m_stored.empty()) return;
    xVolumeLibrary::CopyVolume(m_stored.back(), m_volume, false);
    if (pop) m_stored.pop_back();
    Reconstruct();
}

// The normals come second because they are looked up at the points of the finished surface.
void xVolumeLabel::MakeSurface(vtkImageData* volume, bool flipped, xPolyData* mesh) {
    xVolumeLibrary::MeshReconstruct(volume, 0, mesh, flipped ? Inside::Below : Inside::Above);
    xVolumeLibrary::SetNormalsOfValues(volume, flipped, mesh);
}

void xVolumeLabel::Reconstruct() {
    const auto mesh = MakePolyData();
    MakeSurface(m_volume, m_flipped, mesh.get());
    TakeSurface(mesh.get());
}

void xVolumeLabel::TakeSurface(xPolyData* mesh) {
    // Cleared before anyone is told, so that a listener who asks for a copy gets the new surface
    // and does not have it made a second time.
    m_lags = false;
    ShowValues({}, nullptr);
    m_volume->Modified();
    // Shares the arrays of the given mesh, so the caller should not change them afterwards.
    m_mesh->ShallowCopy(mesh);
    m_mesh->Modified();
    UpdateSlices();
    ClearScreenshotBuffer();
    UpdateOutline();
    const xDocumentContext& context = xDocumentContext::Get();
    // A label with id or index -1 is not reported here. Notify and m_reconstructed follow in any
    // case.
    if (context.state && GetId() != -1 && GetIdx() != -1)
        context.state->NotifyObjectsPropertyChange(nullptr, this, TVisualObjectProperty::Mesh);
    if (GetIdx() != -1 && !GetDisableSave()) context.Changed();
    Notify();
    if (m_reconstructed) m_reconstructed();
}

void xVolumeLabel::ReconstructExtent(xPolyData* patch, const VoxelExtent& extent) const {
    patch->ResetAll();
    // A margin of 0 only cuts the box to the volume; one that lies wholly outside becomes empty
    // and leaves an empty patch.
    const VoxelExtent within = extent.Grown(0, m_volume->GetDimensions());
    if (within.IsEmpty()) return;
    xVolumeLibrary::MeshReconstruct(CopyPart(m_volume, within), 0, patch, m_flipped ? Inside::Below : Inside::Above);
    // Taken from the whole volume, not from the part: at the part's edge a neighbour would be
    // missing, and the shading would differ from the surface next to it.
    xVolumeLibrary::SetNormalsOfValues(m_volume, m_flipped, patch);
}

// Puts another label's patch into this one's mesh. The voxels here stay as they are, so the mesh
// no longer belongs to them.
void xVolumeLabel::ShowExtent(const xVolumeLabel& source, const VoxelExtent& extent) {
    source.ReconstructExtent(m_mesh, extent);
    m_mesh->Modified();
    UpdateSlices();
}

// Decides by the middle of each triangle, in voxel indices: with the origin at -10.8 and a spacing
// of 0.3, x = -3 is index 26 and lies in a box from 0 to 30. A middle exactly on the box's side
// stays visible.
void xVolumeLabel::HideExtents(const std::vector<VoxelExtent>& extents) {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    const ml::vec3d origin(m_volume->GetOrigin()), spacing(m_volume->GetSpacing());
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        const auto [a, b, c] = triangles[i];
        if (a == b) return;
        ml::vec3d middle(points[a] + points[b] + points[c]);
        for (int axis = 0; axis < 3; ++axis) middle[axis] = (middle[axis] / 3 - origin[axis]) / spacing[axis];
        const bool hidden = std::any_of(extents.begin(), extents.end(), [&](const VoxelExtent& e) {
            return middle.x > e[0] && middle.x < e[1] && middle.y > e[2] && middle.y < e[3] && middle.z > e[4] &&
                   middle.z < e[5];
        });
        // Collapsed instead of removed: the number of triangles stays, so the threads each write
        // only their own. The test for a == b skips those collapsed earlier.
        if (hidden) triangles[i] = {0, 0, 0};
    });
    m_mesh->PolysModified();
    UpdateSlices();
}

Status xVolumeLabel::GetIsotropicMesh(xPolyData* out, bool transformed, float factor) const {
    const auto mesh = MakePolyData();
    transformed ? GetTransformedMesh(mesh.get()) : GetMesh(mesh.get());
    using enum ml::csg::remesh_operation_t;
    ml::csg::remesh_parameters parameters;
    // A factor of 2 with a smallest spacing of 0.3 aims at edges of 0.6.
    parameters.target_edge_length = factor * static_cast<float>(GetMinSpacing());
    parameters.relaxation_iterations = 5;
    parameters.relaxation_factor = 0.2f;
    parameters.flags = ml::csg::remesh_parameters::check_polygons | ml::csg::remesh_parameters::keep_boundary |
                       ml::csg::remesh_parameters::check_links;
    std::vector<unsigned char> none;
    constexpr std::array Steps{split_long_edges, collapse_short_edges, flip_edges, relax_area_weighted};
    return ml::vtk::poly::remesh(mesh.get(), out, none, Steps, parameters);
}

void xVolumeLabel::InitializeVolumeMask(double offset) {
    m_mask = xVolumeLibrary::MakeVolumeMask(m_volume, offset);
}

void xVolumeLabel::ApplyVolumeMask() {
    if (!m_enableMask) return;
    // Called while the voxels are still unmasked, so that a listener can keep them.
    if (m_masking) m_masking();
    xVolumeLibrary::ApplyVolumeMask(m_volume, m_mask, m_flipped);
}

// Masks one box: voxels and mask are cut out at the same indices, joined, and copied back. That
// needs as many points in both volumes. Unlike the whole mask, this does not call m_masking.
void xVolumeLabel::ApplyVolumeMask(const VoxelExtent& extent) {
    if (!m_enableMask || !m_mask || m_mask->GetNumberOfPoints() != m_volume->GetNumberOfPoints()) return;
    const VoxelExtent within = extent.Grown(0, m_volume->GetDimensions());
    if (within.IsEmpty()) return;
    const auto part = CopyPart(m_volume, within);
    xVolumeLibrary::ApplyVolumeMask(part, CopyPart(m_mask, within), m_flipped);
    xVolumeLibrary::CopySubVolume(
        part, m_volume, {{}, {within[0], within[2], within[4]}, {within.Size(0), within.Size(1), within.Size(2)}});
}

// False means that the mask is switched off. Without a mask the result is true and the mesh empty.
bool xVolumeLabel::GetVolumeMaskMesh(xPolyData* out, double value) const {
    if (!m_enableMask) return false;
    out->ResetAll();
    if (!m_mask || m_mask->GetNumberOfPoints() == 0) return true;
    xVolumeLibrary::MeshReconstruct(m_mask, static_cast<float>(value), out, Inside::Below);
    out->ComputeNormals(false);
    return true;
}

// Without a type it gives all volume labels, without a document none. The document keeps owning
// them.
std::vector<xVolumeLabel*> GetVolumeLabels(std::optional<TCADObjectType> type) {
    std::vector<xVolumeLabel*> labels;
    const xDocument* const document = xDocument::GetInstance();
    if (!document) return labels;
    for (const auto& object : document->GetVisualObjects())
        if (auto* const label = dynamic_cast<xVolumeLabel*>(object.get());
            label && (!type || label->GetType() == *type))
            labels.push_back(label);
    return labels;
}

// Null as well when the id belongs to an object of another kind.
xVolumeLabel* GetVolumeLabelById(int id) {
    const xDocument* const document = xDocument::GetInstance();
    return document ? dynamic_cast<xVolumeLabel*>(document->GetVisualObjectById(id)) : nullptr;
}

// The name is the key by which labels are made again, so it has to stay the same for saved
// projects.
void RegisterVolumeLabels() {
    DocumentClasses::RegisterObject("VolumeLabel", [] { return std::make_unique<xVolumeLabel>(); });
}
