/*
 * Puts a matched picture behind the jaws, as a copy that only the view draws. The list of pictures
 * drives Show, which takes away the former copy and makes a new one. Meanwhile the pictures in the
 * scene are hidden, and so is the gum while a copy is shown.
 */
#include "VexelView/cad/smile/PictureBackdrop.h"

#include <vtkTransform.h>

#include <QCollator>
#include <QComboBox>
#include <QHBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

static int lastPicture = -1;  ///< stays from step to step, and when undo makes the panel anew

PictureBackdrop::PictureBackdrop(const xReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    page::Text(row, "lblPicture", tr("Picture"));
    row->addWidget(cmbPicture = Named(new QComboBox, "cmbPicture"), 1);
    cmbPicture->addItem(tr("None"), -1);
    std::vector<xVisualObject*> pictures;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (IsPicture(object->GetType())) pictures.push_back(object.get());
    QCollator names;
    // Puts "Photo 2" before "Photo 10". Names are compared only within one type.
    names.setNumericMode(true);
    std::ranges::stable_sort(pictures, [&](const xVisualObject* a, const xVisualObject* b) {
        if (a->GetType() != b->GetType()) return a->GetType() < b->GetType();
        return names.compare(a->GetDisplayText(), b->GetDisplayText()) < 0;
    });
    for (xVisualObject* const picture : pictures) {
        // An unmatched picture can't be chosen, yet it is hidden like the rest.
        if (picture->GetMatched()) cmbPicture->addItem(picture->GetDisplayText(), picture->GetId());
        // Where it lies it would pass through the teeth.
        m_hidden.push_back(std::make_unique<BorrowedLook>(picture, HideObject));
    }
    // "None" is always there, so a second entry means there is a picture to choose.
    setVisible(cmbPicture->count() > 1);
    connect(cmbPicture, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this] { Show(lastPicture = cmbPicture->currentData().toInt()); });
    // Connected before this, so a remembered picture is shown at once. If it is no longer there,
    // findData gives -1 and "None" stays current, without a signal.
    cmbPicture->setCurrentIndex(std::max(0, cmbPicture->findData(lastPicture)));
}

PictureBackdrop::~PictureBackdrop() {
    if (m_picture) m_picture->UndoRender();
}

// An id that no mesh has, such as -1 for "None", only clears the former picture.
void PictureBackdrop::Show(int id) {
    if (m_picture) m_picture->UndoRender();
    m_picture.reset();
    m_gum.clear();
    xView* const view = SpaceView();
    const xMeshLabel* const picture = xDocument::GetInstance()->GetMeshLabelById(id);
    if (view && picture) {
        m_picture = std::make_unique<xMeshLabel>(picture, -1, true, RenderInView);
        m_picture->SetVisibility(true, false);
        m_picture->SetOpacity(1, false);
        // Taken from the copy before it moves, as the way back runs against its front.
        const PicturePlane plane(*m_picture);
        constexpr double behind = 150;  // mm, behind both jaws
        vtkNew<vtkTransform> away;
        away->Translate((plane.front * -behind).data());
        m_picture->AppendMatrix(away->GetMatrix(), TMatrixAppendMode::After);
        m_picture->OnViewWidgetEvent(view, TViewEvent::Repaint);
        for (const auto& design : m_workflow.Take()) {
            xMeshLabel* const gum = m_workflow.Find({SetupWorkflow::Gum, 0}, design->jaw);
            // The gum serves as centre for the camera where there is one, else the scan of the
            // jaw.
            const xMeshLabel* const jaw = gum ? gum : m_workflow.Find({Roles::Model, 0}, design->jaw);
            if (jaw) jaw->UpdateCameraToMeshCenter(view, (-plane.front).data(), plane.up.data(), false);
            if (gum) m_gum.push_back(std::make_unique<BorrowedLook>(gum, HideObject));
        }
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
