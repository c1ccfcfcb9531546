#include "VexelView/cad/PatientPicture.h"

#include <vtkTransform.h>

#include <QCollator>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/registration/PicturePlane.h"

static PatientPicture* current = nullptr;

PatientPicture::PatientPicture() {
    current = this;
}

PatientPicture::~PatientPicture() {
    if (m_picture) m_picture->UndoRender();
    current = nullptr;
}

PatientPicture* PatientPicture::Get() {
    return current;
}

std::vector<xVisualObject*> PatientPicture::FindAll() {
    std::vector<xVisualObject*> pictures;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (IsPicture(object->GetType())) pictures.push_back(object.get());
    QCollator names;
    names.setNumericMode(true);
    std::ranges::stable_sort(pictures, [&](const xVisualObject* a, const xVisualObject* b) {
        if (a->GetType() != b->GetType()) return a->GetType() < b->GetType();
        return names.compare(a->GetDisplayText(), b->GetDisplayText()) < 0;
    });
    return pictures;
}

void PatientPicture::Show(int id, const xMeshLabel* middle) {
    if (id == m_shown) return;
    m_shown = id;
    if (m_picture) m_picture->UndoRender();
    m_picture.reset();
    m_hidden.clear();
    xView* const view = SpaceView();
    const xMeshLabel* const picture = xDocument::GetInstance()->GetMeshLabelById(id);
    if (view && picture) {
        for (xVisualObject* const one : FindAll()) m_hidden.push_back(std::make_unique<BorrowedLook>(one, HideObject));
        m_picture = std::make_unique<xMeshLabel>(picture, -1, true, RenderInView);
        m_picture->SetVisibility(true, false);
        m_picture->SetOpacity(1, false);
        const PicturePlane plane(*m_picture);
        constexpr double behind = 150;  // mm, behind both jaws
        vtkNew<vtkTransform> away;
        away->Translate((plane.front * -behind).data());
        m_picture->AppendMatrix(away->GetMatrix(), TMatrixAppendMode::After);
        m_picture->OnViewWidgetEvent(view, TViewEvent::Repaint);
        if (middle) middle->UpdateCameraToMeshCenter(view, (-plane.front).data(), plane.up.data(), false);
    }
    if (Changed) Changed();
    xDocument::GetDocumentState()->SceneRepaint();
}
