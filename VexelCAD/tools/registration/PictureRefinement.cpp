/*
 * Shows a copy of the picture and a see-through copy of the surface in the space view, and turns
 * what the user does with the handles into a corrected move. The constructor stores the first move
 * and the inverse of the surface's transform, which GetMove sets against the transform that the
 * handles have changed since.
 */
#include "VexelCAD/tools/registration/PictureRefinement.h"

#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/registration/PicturePlane.h"

PictureRefinement::PictureRefinement(const xMeshLabel& picture, const xMeshLabel& surface, vtkMatrix4x4* move)
    : m_picture(&picture, -1, true, RenderInView), m_surface(&surface, -1, true, RenderInView), m_handles(&m_surface) {
    m_found->DeepCopy(move);
    m_back->DeepCopy(surface.GetInverseTransform()->GetMatrix());
    m_handles.SetOriginTranslationOptions(7);
    m_handles.SetScaleOptions(15);
    m_picture.AppendMatrix(move, TMatrixAppendMode::After);
    m_picture.SetVisibility(true, false);
    m_picture.SetOpacity(1, false);
    const PicturePlane plane(m_picture);
    // Seen from its front it looks the same there, and hides neither the surface nor the handles.
    vtkNew<vtkTransform> behind;
    // With a radius of 30 the picture goes 120 back. m_found is stored without this shift, so
    // GetMove stays free of it.
    behind->Translate((plane.front * (-4 * surface.GetRadius())).data());
    m_picture.AppendMatrix(behind->GetMatrix(), TMatrixAppendMode::After);

    m_surface.SetVisibility(true, false);
    m_surface.SetOpacity(0.35, false);
    m_surface.SetOutlineColor(xColor(1, 0, 0), false);
    m_surface.SetRepresentation(TRepresentation::OutlineWithSurface, false);
    Add(m_picture, m_surface, m_handles);
    if (xView* const view = SpaceView())
        m_surface.UpdateCameraToMeshCenter(view, (-plane.front).data(), plane.up.data(), false);
    m_handles.ShowAll();
}

PictureRefinement::~PictureRefinement() {
    m_picture.UndoRender();
    m_surface.UndoRender();
    if (const auto& history = xDocument::GetUndoManager()) history->Remove(static_cast<xUndo*>(&m_surface), false);
}

// The handles move the surface but the answer is for the picture, so their motion is inverted and
// applied after m_found. Untouched handles give the identity, and so m_found itself.
void PictureRefinement::GetMove(vtkMatrix4x4* move) const {
    vtkNew<vtkMatrix4x4> corrected;
    vtkMatrix4x4::Multiply4x4(m_surface.GetTransform()->GetMatrix(), m_back, corrected);
    corrected->Invert();
    vtkMatrix4x4::Multiply4x4(corrected, m_found, move);
}
