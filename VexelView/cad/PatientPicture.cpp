/*
 * Puts one photograph of the patient into the space view and takes it out again. Show compares
 * number, place and lips with what is shown, and rebuilds only if one of them differs. A matched
 * photograph on which a cut along the lips succeeds gets a SmileView, any other a copy outside the
 * document. While one is shown, the pictures in the document are hidden. Leave waits for the next
 * dispatch, so a Show in between keeps the picture.
 */
#include "VexelView/cad/PatientPicture.h"

#include <vtkTransform.h>

#include <QCollator>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "VexelView/cad/SmileView.h"

static PatientPicture* current = nullptr;
std::function<PatientPicture::Smile(const xMeshLabel&)> PatientPicture::FindSmile;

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
    // Numbers in names compare by value, so "Photo 2" comes before "Photo 10".
    names.setNumericMode(true);
    std::ranges::stable_sort(pictures, [&](const xVisualObject* a, const xVisualObject* b) {
        if (a->GetType() != b->GetType()) return a->GetType() < b->GetType();
        return names.compare(a->GetDisplayText(), b->GetDisplayText()) < 0;
    });
    return pictures;
}

void PatientPicture::Leave() {
    m_leaves = true;
    dispatch([this] {
        // Show clears the flag, so a photograph asked for since Leave isn't taken away here.
        if (m_leaves) Show(-1, nullptr);
    });
}

void PatientPicture::Show(int id, const xMeshLabel* middle) {
    m_leaves = false;
    const xMeshLabel* const picture = xDocument::GetInstance()->GetMeshLabelById(id);
    const Smile drawn = picture && FindSmile ? FindSmile(*picture) : Smile();
    std::array<double, 16> place{};
    if (picture) std::copy_n(picture->GetTransform()->GetMatrix()->GetData(), 16, place.begin());
    // The new place and lips are stored in any case, even if nothing is rebuilt below. Without a
    // picture the place is all zeros.
    const bool isElsewhere = std::exchange(m_place, place) != place;  // it was matched again
    const bool hasOtherLips = std::exchange(m_lips, drawn.lips) != drawn.lips;
    if (id == m_shown && !isElsewhere && !hasOtherLips) {
        // Guides aren't part of the comparison, so they are handed over here without building the
        // view anew or moving the camera.
        if (m_smile) m_smile->GetGuides().Show(drawn.guides);
        return;
    }
    m_shown = id;
    m_smile.reset();
    // The old copy has to leave the view before it is destroyed.
    if (m_picture) m_picture->UndoRender();
    m_picture.reset();
    // Borrowed looks are given up before new ones are made, so no picture is borrowed twice at
    // once.
    m_hidden.clear();
    xView* const view = SpaceView();
    const bool isPlaced = picture && picture->GetMatched();
    const auto cut = isPlaced ? smile::CutAlongLips(*picture->GetMesh(), smile::LipLine(drawn.lips)) : std::nullopt;
    if (view && picture)
        for (xVisualObject* const one : FindAll()) m_hidden.push_back(std::make_unique<BorrowedLook>(one, HideObject));
    if (view && cut) {
        m_smile = std::make_unique<SmileView>(*picture, *cut);
        m_smile->GetGuides().Show(drawn.guides);
        const PicturePlane plane(*picture);
        if (middle) middle->UpdateCameraToMeshCenter(view, (-plane.front).data(), plane.up.data(), false);
    } else if (view && picture) {
        m_picture = std::make_unique<xMeshLabel>(picture, -1, true, RenderInView);
        m_picture->SetVisibility(true, false);
        m_picture->SetOpacity(1, false);
        const PicturePlane plane(*m_picture);
        constexpr double behind = 150;  // mm, behind both jaws
        vtkNew<vtkTransform> away;
        away->Translate((plane.front * -behind).data());
        // The copy moves 150 mm against the front of its plane: with the front along +z, by (0, 0,
        // -150). An unmatched one stays where it is.
        if (isPlaced) m_picture->AppendMatrix(away->GetMatrix(), TMatrixAppendMode::After);
        m_picture->OnViewWidgetEvent(view, TViewEvent::Repaint);
        // One that nobody has matched yet lies anywhere.
        if (const xMeshLabel* const aim = isPlaced ? middle : m_picture.get())
            aim->UpdateCameraToMeshCenter(view, (-plane.front).data(), plane.up.data(), false);
    }
    if (Changed) Changed();
    xDocument::GetDocumentState()->SceneRepaint();
}
