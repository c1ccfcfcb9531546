/*
 * Offers the matched photographs in a list and shows the chosen one through the shared
 * PatientPicture. List and view drive each other: a new row calls Show, and the view's Changed
 * sets the row. The last choice is kept outside the panel, so a new panel for the same active
 * workflow goes on with it. What would be in the way is hidden by BorrowedLook objects: the
 * pictures in the scene for the life of the panel, the gum only while a photograph is shown.
 */
#include "VexelView/cad/workflows/PictureBackdrop.h"

#include <QComboBox>
#include <QHBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

// Differs from -1, the value of "None". A remembered -1 is the user's wish for no picture and is
// kept, while -2 lets the constructor propose one.
constexpr int NotChosen = -2;
/// It stays from step to step of a workflow, and when undo makes the panel anew.
static OfStudy<int> lastPicture(NotChosen);
static OfStudy<unsigned long long> lastWorkflow;

PictureBackdrop::PictureBackdrop(const xReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    page::Text(row, "lblPicture", tr("Picture"));
    row->addWidget(cmbPicture = Named(new QComboBox, "cmbPicture"), 1);
    cmbPicture->addItem(tr("None"), -1);
    if (workflow.GetStepObjects().empty() && !workflow.GetTable().HasHub()) {  // it looks at the photographs themselves
        hide();
        if (PatientPicture* const shown = PatientPicture::Get()) shown->Show(-1, nullptr);
        return;
    }
    const xReconstructionBase* const active = xDocument::GetInstance()->GetActiveReconstruction();
    const unsigned long long now = active ? active->GetHash() : 0;
    // Stores the present hash and compares the former one in one go; a different workflow forgets
    // the last picture.
    if (std::exchange(*lastWorkflow, now) != now) *lastPicture = NotChosen;
    int withLips = -1;
    std::vector<xVisualObject*> own = workflow.GetCompanions();
    std::erase_if(own, [](const xVisualObject* object) { return !IsPicture(object->GetType()); });
    // Hides also the pictures that aren't offered. If the workflow has pictures of its own, only
    // those get into the list, and the first of them on which lips are found becomes the proposal.
    for (xVisualObject* const picture : PatientPicture::FindAll()) {
        if (picture->GetMatched() && (own.empty() || std::ranges::count(own, picture))) {
            cmbPicture->addItem(picture->GetDisplayText(), picture->GetId());
            const auto* const mesh = dynamic_cast<const xMeshLabel*>(picture);
            if (!own.empty() && withLips < 0 && mesh && PatientPicture::FindSmile &&
                !PatientPicture::FindSmile(*mesh).lips.empty())
                withLips = picture->GetId();
        }
        // Where it lies it would pass through the teeth.
        m_hidden.push_back(std::make_unique<BorrowedLook>(picture, HideObject));
    }
    setVisible(cmbPicture->count() > 1);
    connect(cmbPicture, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int row) {
        if (row >= 0) Show(*lastPicture = cmbPicture->currentData().toInt());  // else one that isn't offered here
    });
    PatientPicture* const shown = PatientPicture::Get();
    // A picture already in the view goes before the remembered one.
    if (shown && shown->GetShown() >= 0) *lastPicture = shown->GetShown();  // chosen in the view's toolbar
    // An id that isn't in the list gives -1, which becomes row 0, "None". That row has been
    // current since it was added, so choosing it here sends no signal and doesn't run Show.
    cmbPicture->setCurrentIndex(std::max(0, cmbPicture->findData(*lastPicture == NotChosen ? withLips : *lastPicture)));
    if (shown) shown->Changed = [this, shown] { cmbPicture->setCurrentIndex(cmbPicture->findData(shown->GetShown())); };
}

PictureBackdrop::~PictureBackdrop() {
    PatientPicture* const shown = PatientPicture::Get();
    if (!shown) return;
    // The callback holds `this`, so it is taken away before Leave and before the panel is gone.
    shown->Changed = {};
    shown->Leave();
}

// Clearing m_gum first drops the looks borrowed for the previous picture, so the gum isn't
// borrowed twice. The view gets one mesh to go by, from the last design that has one, where gum
// goes before the model. The gum stays visible for "None" and in the smile view.
void PictureBackdrop::Show(int id) {
    m_gum.clear();
    const xMeshLabel* middle = nullptr;
    for (const auto& design : m_workflow.Take()) {
        xMeshLabel* const gum = m_workflow.Find({SetupWorkflow::Gum, 0}, design->jaw);
        const xMeshLabel* const jaw = gum ? gum : m_workflow.Find({Roles::Model, 0}, design->jaw);
        if (jaw) middle = jaw;
    }
    PatientPicture* const shown = PatientPicture::Get();
    if (shown) shown->Show(id, middle);
    if (id < 0 || (shown && shown->GetSmileView())) return;
    for (const auto& design : m_workflow.Take())
        if (xMeshLabel* const gum = m_workflow.Find({SetupWorkflow::Gum, 0}, design->jaw))
            m_gum.push_back(std::make_unique<BorrowedLook>(gum, HideObject));
}
