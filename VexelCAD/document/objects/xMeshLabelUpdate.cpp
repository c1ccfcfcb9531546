/*
 * Replaces and edits the mesh of a label and brings all that depends on it up to date. UpdateMesh
 * runs InstallMesh, which copies the new mesh in silence and carries colours or texture over from
 * the old one, then FinishInstall, which lets changes be heard again. MeshModifiedCallback
 * recomputes normals, updates slices and notifies observers; m_updating and the mesh-modified flag
 * hold it back while the mesh is half done. Fast and frozen modes postpone part of that work.
 * CopyContent and ExchangeContent serve the undo records.
 */
#include <vtkCommand.h>
#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/objects/PointValues.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/splitter.h"
#include "VexelCAD/library/ml/weld.h"
#include "VexelCAD/vtk/xCallbackCommand.h"

namespace {

bool CopyTextureCoordinates(xPolyData& from, xPolyData& to) {
    if (!xMeshLibrary::CopyArray(&from, &to, xArrayNames::Texture2DCoordinates)) return false;
    // SetActiveTCoords gives -1 when it can't use the array, so true means that the coordinates
    // are in place and active.
    return to.GetPointData()->SetActiveTCoords(xArrayNames::Texture2DCoordinates) >= 0;
}

/// Edits that only take parts away leave the other points in their order. False when the points are others.
bool KeepTextureCoordinates(xPolyData& from, xPolyData& to) {
    // The cast gives null for a missing array as well as for one that doesn't hold floats.
    auto* const places = vtkFloatArray::SafeDownCast(from.GetPointData()->GetArray(xArrayNames::Texture2DCoordinates));
    const auto before = from.Points(), after = to.Points();
    if (!places || after.size() > before.size()) return false;
    vtkNew<vtkFloatArray> kept;
    kept->SetName(xArrayNames::Texture2DCoordinates);
    kept->SetNumberOfComponents(2);
    kept->SetNumberOfTuples(static_cast<vtkIdType>(after.size()));
    // Walks both lists once, and `old` never goes back. With A B C D before and A C D after, it
    // stops at 0, 2 and 3; with A D C it runs off the end looking for C. Points are compared
    // exactly, so a point that moved counts as another one.
    std::size_t old = 0;
    for (std::size_t i = 0; i < after.size(); ++i, ++old) {
        while (old < before.size() && before[old] != after[i]) ++old;
        if (old == before.size()) return false;
        std::copy_n(places->GetPointer(2 * static_cast<vtkIdType>(old)), 2,
                    kept->GetPointer(2 * static_cast<vtkIdType>(i)));
    }
    to.GetPointData()->SetTCoords(kept);
    return true;
}

/// Points are doubled where a texture has a seam. The light mustn't show it.
void CloseSeams(xPolyData& mesh) {
    auto* const normals = reinterpret_cast<ml::vec3f*>(mesh.GetPointNormalsPointer());
    if (!normals) return;
    // first[i] is the point that stands for all points in the same place; it gathers their sum. If
    // 3 and 7 coincide and 3 stands for both, normal 7 is added to normal 3.
    const ml::buffer<int> first = ml::equal_points(mesh.Points());
    const auto count = static_cast<int>(first.size());
    for (int i = 0; i < count; ++i)
        if (first[i] != i) normals[first[i]] += normals[i];
    // With three or more points in one place the sum is normalized repeatedly, which changes
    // nothing after the first time.
    for (int i = 0; i < count; ++i)
        if (first[i] != i) normals[first[i]] = ml::normalized(normals[first[i]]);
    // Last, since the sums need each point's own normal. (0, 0, 1) and (1, 0, 0) both end as about
    // (0.71, 0, 0.71).
    for (int i = 0; i < count; ++i) normals[i] = normals[first[i]];
}

/// The same with points doubled along the edges of large sides, so that the light on those doesn't go round the corner.
/// Null for shapes without such sides, as scans are.
xPolyDataPtr SharpenLargeSides(xPolyData& mesh) {
    constexpr float Large = 4;  // times the usual edge
    const auto points = mesh.Points();
    const auto triangles = mesh.Triangles();
    std::vector<float> longest(triangles.size());
    double all = 0;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& [a, b, c] = triangles[i];
        // The root is taken because the mean below is one of lengths, not of squares.
        longest[i] = std::sqrt(std::max({ml::distance2(points[a], points[b]), ml::distance2(points[b], points[c]),
                                         ml::distance2(points[c], points[a])}));
        all += longest[i];
    }
    // Nine triangles with a longest edge of 1 and one of 50 give a mean of 5.9 and a limit of
    // 23.6, so only the last is large. Evenly meshed shapes have no large triangle, whatever their
    // size.
    const float limit = Large * static_cast<float>(all / static_cast<double>(triangles.size()));
    // Leaves before the costly part, the neighbours and the split.
    if (std::ranges::none_of(longest, [=](float length) { return length > limit; })) return nullptr;
    // Between small triangles only what was cut makes such an edge, as letters do.
    const auto nearlyFlat = xml::splitter::JoinByAngle(mesh.GetPolyNormalsPointer(), 0.77f),
               isRound = xml::splitter::JoinByAngle(mesh.GetPolyNormalsPointer(), 0.4f);
    // One large triangle is enough for the test of large sides, so the border between a large side
    // and small triangles is judged by it too.
    const auto joined = [&](int a, int b) {
        return longest[a] > limit || longest[b] > limit ? nearlyFlat(a, b) : isRound(a, b);
    };
    const auto around = mesh.point_poly_connectivity();
    xml::splitter::Index index;
    xml::splitter::BuildIndex(triangles, *around, joined, 0, static_cast<int>(points.size()), index);
    // A separate mesh for drawing: the extra points never reach the label's own mesh, whose point
    // numbers others rely on.
    xPolyDataPtr sharp = MakePolyData();
    xml::splitter::ConstructSplitMesh(&mesh, *around, index, sharp.get());
    return sharp;
}

}  // namespace

unsigned long long xMeshContent::GetMemory() const {
    // Each part is rounded down on its own: 50 000 points count as 600, and a mask of 900 bytes as
    // 0. Texture coordinates are floats, hence four bytes a value.
    const auto thousands = [](unsigned long long bytes) { return bytes / 1000; };
    return thousands(12 * points->GetNumberOfPoints()) + thousands(32 * polys->GetNumberOfCells()) +
           thousands(colors ? colors->GetDataSize() : 0) + thousands(protectionMask.size()) +
           thousands(textureCoordinates ? 4 * textureCoordinates->GetDataSize() : 0);
}

/// Everything that edits have to wait for. What only some tools need is built when they ask the mesh for it.
void xMeshLabel::MeshModifiedCallback() {
    // Writing normals modifies the mesh and could lead back here, which m_updating stops. The flag
    // is off while a mesh is being put in.
    if (m_updating || !GetMeshModified()) return;
    // An empty mesh has no normals to compute; it is shown as it is and nobody is notified.
    if (!m_mesh->HasPointsPolys()) return SetMapperInput(m_mesh);
    m_updating = true;
    // First, so that slices and observers find the normals finished.
    ComputeNormals();
    m_updating = false;
    if (m_curvatureRendering != TCurvatureRendering::None) m_curvatureLater.start();
    // ExchangeContent brings back colours and texture places but no values, so m_valueColors may
    // be set with nothing left to show.
    if (m_valueColors && !m_mesh->GetPointData()->HasArray(ValuesArray)) ShowValues({}, nullptr);
    UpdateSlices();
    const xDocumentContext& context = xDocumentContext::Get();
    // With an index of -1 neither this event nor the change of the document goes out; Notify still
    // does.
    if (m_notifyShape && GetIdx() != -1 && context.meshLabelEvents)
        context.meshLabelEvents->NotifyMeshLabelMeshEndModified(this, this);
    Notify();
    if (GetIdx() != -1 && !GetDisableSave()) context.Changed();
}

/// Without touching the mesh itself, whose tables of neighbours would be lost.
void xMeshLabel::PointsModified() {
    // For moved points only: the triangles must be the same as before, since the tables of
    // neighbours are kept.
    m_mesh->PointsModified();
    m_meshCommand->Execute(m_mesh, vtkCommand::ModifiedEvent, nullptr);
}

void xMeshLabel::ComputeNormals() {
    if (m_static) return;
    m_mesh->ComputeNormals(false);
    // After the computation, which would otherwise overwrite the joined normals.
    if (m_textureImage) CloseSeams(*m_mesh);
    // The sharpened copy has other point numbers than m_mesh, so it is drawn only when no colours,
    // values or texture are shown on the points and no fast edit is running.
    const bool isPlain = !m_fast && !m_textureImage && !m_valueColors &&
                         m_curvatureRendering == TCurvatureRendering::None &&
                         !m_mesh->GetPointData()->HasArray(xArrayNames::Colors) && m_mesh->HasNormals();
    const xPolyDataPtr sharp = isPlain ? SharpenLargeSides(*m_mesh) : nullptr;
    SetMapperInput(sharp ? sharp.get() : m_mesh.Get());
}

void xMeshLabel::UpdateSlices() {
    using State = T2DRepresentationMeshModified;
    for (const auto& slices : m_slices)
        for (const auto& [view, slice] : slices) {
            // The view being worked in gets every change. With fast edits in view A, A is Changed
            // and the others are Suspended; when frozen without fast edits, all are Deferred. Fast
            // wins when both are set.
            const bool current = !m_fast && !m_frozen;
            slice->InputModified(current || view == m_fastView ? State::Changed
                                 : m_fast                      ? State::Suspended
                                                               : State::Deferred);
        }
}

void xMeshLabel::EnableShapeModifiedCallback(bool enable) {
    m_meshCommand->SetEnabled(enable);
    // Cleared on switching off, not on, so that afterwards the caller can still ask whether the
    // mesh changed meanwhile.
    if (!enable) m_meshCommand->ResetTriggered();
}

bool xMeshLabel::GetShapeModifiedCallbackTriggered() const {
    return m_meshCommand->GetTriggered();
}

void xMeshLabel::SetFastMeshModify(bool fast, xView* view) {
    m_fastView = fast ? view : nullptr;
    if (fast) SetMapperInput(m_mesh);  // what brushes change in it has to be seen
    // Only the step from fast to normal runs the full update; repeated calls with the same value
    // don't.
    if (std::exchange(m_fast, fast) && !fast) MeshModifiedCallback();
}

void xMeshLabel::SetFreezeMeshModify(bool freeze) {
    if (std::exchange(m_frozen, freeze) == freeze) return;
    // m_frozen is already set, so UpdateSlices marks the slices as Deferred. Thawing makes up for
    // everything.
    freeze ? UpdateSlices() : MeshModifiedCallback();
}

/// Copies without telling anybody; FinishInstall does. `toOldPlace` leads from the given mesh to where the old one is;
/// null: they lie in the same frame.
void xMeshLabel::InstallMesh(xPolyData* mesh, bool resetCustomProperties, vtkTransform* toOldPlace) {
    // Stays off on return: whoever calls this must call FinishInstall, or later changes go
    // unheard.
    SetMeshModified(false);
    m_protectionMask.clear();
    ClearScreenshotBuffer();
    // The given mesh may be our own.
    const auto copy = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, copy.get(), false, false);
    // Coordinates in the given mesh count only if the label has an image to go with them.
    const bool textured = m_textureImage && CopyTextureCoordinates(*mesh, *copy);
    // KeepColors reads the old mesh, so this has to come before m_mesh is replaced below.
    if (!textured && !xMeshLibrary::CopyArray(mesh, copy.get(), xArrayNames::Colors)) KeepColors(*copy, toOldPlace);
    // Without coordinates the image can't be shown. KeepColors may have turned it into point
    // colours by now.
    if (!copy->GetPointData()->GetTCoords()) m_textureImage = nullptr;
    const bool colored = m_textureImage || copy->GetPointData()->HasArray(xArrayNames::Colors);
    if (!colored && resetCustomProperties) m_customActorProperties.reset();
    // Fills the same object instead of replacing it, so that the mapper and others that point to
    // m_mesh stay connected.
    m_mesh->ShallowCopy(copy.get());
}

/// Edits make new meshes and know nothing of colours.
void xMeshLabel::KeepColors(xPolyData& fresh, vtkTransform* toOldPlace) {
    if (!HasTextureOrColors() || !fresh.HasPointsPolys()) return;
    // Same triangles and point count: the points are taken to correspond by number, so the arrays
    // can be copied as they are, even if points have moved.
    if (fresh.GetNumberOfPoints() == m_mesh->GetNumberOfPoints() &&
        std::ranges::equal(fresh.Triangles(), m_mesh->Triangles())) {
        if (!m_textureImage || !CopyTextureCoordinates(*m_mesh, fresh))
            xMeshLibrary::CopyArray(m_mesh, &fresh, xArrayNames::Colors);
        return;
    }
    if (m_textureImage && KeepTextureCoordinates(*m_mesh, fresh)) return;
    const auto placed = MakePolyData();
    // Colours are looked up by place, in the frame of the old mesh. Only a copy is moved there, as
    // the new mesh has to keep its own coordinates.
    if (toOldPlace) {
        xMeshLibrary::CopyMesh(&fresh, placed.get(), false, false);
        placed->TransformPoints(toOldPlace, false);
    }
    if (const auto colors = TextureColors::Transfer(*m_mesh, m_textureImage, toOldPlace ? *placed : fresh))
        fresh.GetPointData()->AddArray(colors);
}

void xMeshLabel::FinishInstall() {
    // Before Modified, or MeshModifiedCallback would return at once.
    SetMeshModified(true);
    UpdateLook();
    m_mesh->Modified();
    InitializeOrigin();
    UpdateOutline();
}

void xMeshLabel::UpdateMesh(xPolyData* mesh, bool toMeshCoordinates, bool resetCustomProperties) {
    // A mesh in world coordinates reaches the old one through m_inverse, which also brings it into
    // the label's frame below, still unheard.
    InstallMesh(mesh, resetCustomProperties, toMeshCoordinates ? m_inverse.Get() : nullptr);
    if (toMeshCoordinates) m_mesh->TransformPoints(m_inverse, false);
    FinishInstall();
    auto* state = xDocumentContext::Get().state;
    if (state && m_notifyShape && GetId() != -1 && GetIdx() != -1)
        state->NotifyObjectsPropertyChange(nullptr, this, TVisualObjectProperty::Mesh);
}

void xMeshLabel::UpdateMesh(xPolyData* mesh, vtkTransform* transform, const double* centre,
                            bool resetCustomProperties) {
    vtkNew<vtkTransform> toOldPlace;
    // Makes the steps apply in the order they are added: new frame to world, then world to old
    // frame. With the new frame at x = 10 and the old one at x = 4, a point at 1 goes to 11 and
    // then to 7.
    toOldPlace->PostMultiply();
    transform->Update();
    toOldPlace->Concatenate(transform->GetMatrix());
    // Passing the matrix takes its present values. It has to happen before SetTransform gives the
    // label its new frame.
    toOldPlace->Concatenate(m_inverse->GetMatrix());
    InstallMesh(mesh, resetCustomProperties, toOldPlace);
    SetTransform(transform);
    FinishInstall();
    // After FinishInstall, whose InitializeOrigin would replace the given centre.
    if (centre) SetOrigin(centre);
    auto* state = xDocumentContext::Get().state;
    if (state && GetId() != -1 && GetIdx() != -1)
        state->NotifyObjectsPropertyChange(nullptr, this, TVisualObjectProperty::Mesh);
}

void xMeshLabel::ExchangeContent(xMeshContent& content) {
    // Takes hold of the arrays before InitializeMesh empties the mesh. Origin and frame aren't
    // part of the content; records that change them swap them on their own.
    xMeshContent ours{m_mesh->GetPoints(),
                      m_mesh->GetPolys(),
                      m_mesh->GetPointData()->GetArray(xArrayNames::Colors),
                      std::move(m_protectionMask),
                      m_customActorProperties,
                      m_textureImage ? m_mesh->GetPointData()->GetTCoords() : nullptr,
                      m_textureImage};
    SetMeshModified(false);
    // Drops the old point arrays too, so that colours don't stay behind when the other content has
    // none.
    m_mesh->InitializeMesh();
    m_mesh->SetPoints(content.points);
    m_mesh->SetPolys(content.polys);
    if (content.colors) m_mesh->GetPointData()->AddArray(content.colors);
    m_textureImage = content.texture;
    if (m_textureImage) m_mesh->GetPointData()->SetTCoords(content.textureCoordinates);
    m_protectionMask = std::move(content.protectionMask);
    m_customActorProperties = content.customActorProperties;
    // Only now, when all of the incoming content has been used.
    content = std::move(ours);
    ClearScreenshotBuffer();
    SetMeshModified(true);
    UpdateLook();
    m_mesh->Modified();
    UpdateOutline();
}

xMeshContent xMeshLabel::CopyContent() const {
    // Points and triangles go into a mesh of their own, so that later edits in place don't reach
    // the record. The image is shared, not copied.
    const auto copy = MakePolyData();
    xMeshLibrary::CopyMesh(m_mesh, copy.get(), false, false);
    xMeshLibrary::CopyArray(m_mesh, copy.get(), xArrayNames::Colors);
    if (m_textureImage) CopyTextureCoordinates(*m_mesh, *copy);
    return {copy->GetPoints(), copy->GetPolys(),        copy->GetPointData()->GetArray(xArrayNames::Colors),
            m_protectionMask,  m_customActorProperties, copy->GetPointData()->GetTCoords(),
            m_textureImage};
}
