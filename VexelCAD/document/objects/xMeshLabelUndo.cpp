/*
 * Undo records for mesh labels, most of which work by exchange: the record holds the state that
 * isn't in the label, and each undo or redo swaps the two. The constructors for a new mesh, frame
 * or material already make the change, while the record for moved points only takes a copy and the
 * flip waits for OnInitialize. The records keep a plain pointer to the label, so it has to outlive
 * them.
 */
#include "VexelCAD/document/objects/xMeshLabelUndo.h"

#include <vtkTransform.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"

xMeshLabelModifyUndo::xMeshLabelModifyUndo(xMeshLabel* label, std::function<void(xMeshLabel*, bool)> callback)
    : m_label(label), m_points(vtkSmartPointer<vtkPoints>::New()), m_callback(std::move(callback)) {
    // A deep copy, since the caller goes on to move the label's own points in place.
    m_points->DeepCopy(label->GetMesh()->GetPoints());
}

void xMeshLabelModifyUndo::Swap(bool undo) {
    // Holds a reference, or SetPoints could free the points that the record needs next. Only
    // pointers change hands, no coordinates.
    const vtkSmartPointer<vtkPoints> now = m_label->GetMesh()->GetPoints();
    // Silences MeshModifiedCallback during the swap; PointsModified then reports it once.
    m_label->SetMeshModified(false);
    m_label->GetMesh()->SetPoints(m_points);
    m_label->SetMeshModified(true);
    m_points = now;
    m_label->PointsModified();
    if (m_callback) m_callback(m_label, undo);
}

unsigned long long xMeshLabelModifyUndo::GetMemory() const {
    return 12 * m_points->GetNumberOfPoints() / 1000;
}

xMeshLabelUpdateUndo::xMeshLabelUpdateUndo(xMeshLabel* label, xPolyData* mesh, bool inWorld,
                                           const std::vector<unsigned char>& protectionMask)
    : m_label(label), m_content(label->CopyContent()), m_origin(label->GetOrigin()) {
    // The old content and origin are already saved by the initializers above, so this may
    // overwrite them.
    label->UpdateMesh(mesh, inWorld);
    // UpdateMesh has cleared the mask, so one of the wrong length leaves the label without any.
    if (static_cast<vtkIdType>(protectionMask.size()) == label->GetMesh()->GetNumberOfPoints())
        label->GetProtectionMask() = protectionMask;
}

void xMeshLabelUpdateUndo::OnUndo() {
    // Read before the exchange; the content carries no origin, so it is swapped separately.
    const auto origin = m_label->GetOrigin();
    m_label->ExchangeContent(m_content);
    m_label->SetOrigin(m_origin.data());
    m_origin = origin;
}

void xMeshLabelFlipNormalsUndo::OnInitialize() {
    m_label->SetMeshModified(false);
    // Reversing twice gives the first order back, so undo and redo need no stored mesh.
    m_label->GetMesh()->ReversePolys();
    m_label->SetMeshModified(true);
    m_label->MeshModified();
    auto* state = xDocumentContext::Get().state;
    if (state && m_label->GetId() != -1 && m_label->GetIdx() != -1)
        state->NotifyObjectsPropertyChange(nullptr, m_label, TVisualObjectProperty::Mesh);
}

xMeshLabelOrientationUndo::xMeshLabelOrientationUndo(xMeshLabel* label, vtkTransform* frame)
    : m_label(label), m_content(label->CopyContent()), m_matrix(vtkSmartPointer<vtkMatrix4x4>::New()) {
    frame->Update();
    m_matrix->DeepCopy(frame->GetMatrix());
    const auto moved = MakePolyData();
    label->GetTransformedMesh(moved.get());
    vtkNew<vtkTransform> copy;
    copy->SetMatrix(m_matrix);
    moved->TransformPoints(copy, true);
    // Only the points are replaced. Triangles, colours and mask in the copy refer to points by
    // number, so count and order must stay the same.
    m_content.points = moved->GetPoints();
    m_pivot = label->GetOrigin();
    label->GetTransform()->TransformPoint(m_pivot.data(), m_pivot.data());
    // Old frame to world, then world to new frame. With the old frame at x = 10 and the new one at
    // x = 4, a pivot at 1 goes to 11 and then to 7.
    copy->GetInverse()->TransformPoint(m_pivot.data(), m_pivot.data());
    // Swaps the prepared state in, which leaves the old one in the record.
    OnUndo();
}

void xMeshLabelOrientationUndo::OnUndo() {
    vtkNew<vtkMatrix4x4> now;
    m_label->GetTransform()->Update();
    // Copied, because the label's matrix is about to change.
    now->DeepCopy(m_label->GetTransform()->GetMatrix());
    const std::array<double, 3> pivot = m_label->GetOrigin();
    m_label->SetMatrix(m_matrix);
    m_matrix->DeepCopy(now);
    m_label->ExchangeContent(m_content);
    m_label->SetOrigin(m_pivot.data());
    m_pivot = pivot;
}

void xMeshLabelEnableTextureColorUndo::OnUndo() {
    // m_kept is the value to set next: created with true on a label showing false, the record sets
    // true and keeps false for the undo.
    const bool now = m_label->GetEnableTextureColor();
    m_label->SetEnableTextureColor(m_kept, true);
    m_kept = now;
    if (auto* state = xDocumentContext::Get().state)
        state->NotifyObjectsPropertyChange(nullptr, m_label, TVisualObjectProperty::TextureColor);
}

xMeshLabelCurvatureRenderingUndo::xMeshLabelCurvatureRenderingUndo(xMeshLabel* label, TCurvatureRendering material)
    : m_label(label), m_kept(material), m_color(GetMaterial(material).base) {
    // Taking the material away isn't meant to change the colour, so the present one is used
    // instead of a base colour.
    if (material == TCurvatureRendering::None) m_color = label->GetColor();
    OnUndo();
}

void xMeshLabelCurvatureRenderingUndo::OnUndo() {
    // Both are read before either is set, so that the pair kept for the next swap belongs
    // together.
    const auto material = m_label->GetCurvatureRendering();
    const xColor color = m_label->GetColor();
    m_label->SetCurvatureRendering(m_kept, false);
    m_label->SetColor(m_color, false);
    m_kept = material;
    m_color = color;
    if (auto* state = xDocumentContext::Get().state)
        state->NotifyObjectsPropertyChange(nullptr, m_label, TVisualObjectProperty::CurvatureRendering);
}
