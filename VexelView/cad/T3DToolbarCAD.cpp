/*
 * Fills the toolbar of the space view and keeps its buttons in line with the document. The table
 * `kinds` ties each button to object types; a Kind searches the document for them whenever it is
 * asked, so no list of objects has to be kept up to date. Changes of the document reach
 * OnObjectsChange, which queues a single ShowKinds to show or hide the buttons. The constructor
 * notes the origin of the grid and the destructor sets it again.
 */
#include "VexelView/cad/T3DToolbarCAD.h"

#include <QCoreApplication>
#include <QEvent>
#include <QGraphicsOpacityEffect>
#include <QMenu>
#include <QToolButton>
#include <set>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/PlanVolume.h"
#include "VexelView/cad/ShowButton.h"
#include "VexelView/cad/TShowElementsWidget.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/viewtools/TGridDialog.h"
#include "foundation/widgets/xButtonHoldOpacityController.h"

using objectcommands::Objects;

namespace {

// The hint is only marked for translation here and is translated when a button is made. `types`
// holds the numeric values of the object types that the button stands for.
struct KindInfo {
    const char *name, *icon, *hint;
    std::set<int> types;
};
const KindInfo kinds[]{
    {"btnImplants", "ik_implant", QT_TRANSLATE_NOOP("QObject", "Show/Hide Implants"), {22, 33}},
    {"btnAbutments", "ik_abutment", QT_TRANSLATE_NOOP("QObject", "Show/Hide Abutments"), {52}},
    {"btnSleeves", "ik_sleeve", QT_TRANSLATE_NOOP("QObject", "Show/Hide Sleeves"), {35}},
    {"btnAnatomy", "IKD_32_04", QT_TRANSLATE_NOOP("QObject", "Show/Hide Anatomy"), {0}},
    {"btnProsthesis", "IKD_32_05", QT_TRANSLATE_NOOP("QObject", "Show/Hide Prosthesis"), {30}},
    {"btnUndercut", "ik_undercut", QT_TRANSLATE_NOOP("QObject", "Show/Hide Undercut"), {25}},
    {"btnGuide", "ik_guide", QT_TRANSLATE_NOOP("QObject", "Show/Hide Guide"), {27, 31}},
    {"btnExtrusions", "ik_extrusions", QT_TRANSLATE_NOOP("QObject", "Show/Hide Extrusions"), {37, 38}},
    {"btnSupports", "ik_supports", QT_TRANSLATE_NOOP("QObject", "Show/Hide Supports"), {34}},
    {"btnAnalogExtrusions", "ik_analog_extrusion", QT_TRANSLATE_NOOP("QObject", "Show/Hide Analog Extrusions"), {73}},
    {"btnPinExtrusions", "ik_pin_extrusion", QT_TRANSLATE_NOOP("QObject", "Show/Hide Pin Extrusions"), {72}},
    {"btnTopExtrusions", "ik_top_extrusion", QT_TRANSLATE_NOOP("QObject", "Show/Hide Top Extrusions"), {71}},
    {"btnBottomExtrusions", "ik_bottom_extrusion", QT_TRANSLATE_NOOP("QObject", "Show/Hide Bottom Extrusions"), {70}},
};

}  // namespace

/// One button, and the objects that it stands for.
struct T3DToolbarCAD::Kind {
    Kind(const KindInfo& about, QToolButton* with) : info(about), button(with) {
        // The ShowButton is a child of the button and is deleted with it. It captures `this`, so a
        // Kind must not move; the toolbar therefore holds each one by unique_ptr.
        new ShowButton(
            button, QObject::tr(info.hint),
            [this] {
                return ShowButton::Targets{Find(), {}};
            },
            true);
    }
    // Hidden objects are found too, otherwise a button would vanish as soon as it had hidden its
    // objects. The pointers belong to the document and are meant for immediate use.
    Objects Find() const {
        Objects found;
        for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
            if (info.types.contains(static_cast<int>(object->GetType()))) found.push_back(object.get());
        return found;
    }

    const KindInfo& info;
    QToolButton* const button;
};

T3DToolbarCAD::T3DToolbarCAD(TMainForm& form, xViewLayout& views, PlanVolume* volume)
    : FrameToolbar(form, views, *views.GetViewWidget(TViewMode::View3D)),
      m_gridOrigin(GridLines::GetSettings().Origin) {
    // Without a volume neither this button nor those of the scout planes further down are made, so
    // their lambdas never hold a null pointer.
    if (volume)
        connect(Add("btnDICOM", "eye", tr("Show/Hide DICOM")), &QToolButton::clicked, this,
                [volume] { volume->SetVisibility(!volume->GetVisibility()); });
    for (const KindInfo& kind : kinds)
        m_kinds.push_back(std::make_unique<Kind>(
            kind, Add(kind.name, kind.icon,
                      QCoreApplication::translate("QObject", kind.hint) + xButtonHoldOpacityController::Hint())));
    m_elements = Add("btnElements", "ik_showHideElements", tr("Show/Hide Elements"));
    connect(m_elements, &QToolButton::clicked, this, [this] { (new TShowElementsWidget(m_elements))->show(); });
    AddPictures();
    if (volume)
        for (const auto& [name, icon, hint, mode] :
             {std::tuple("btnScoutPlanes", "TB_38_a", tr("Show Scout Planes"), TScoutMode::Planes),
              {"btnScoutLines", "TB_36_a", tr("Show Scout Lines"), TScoutMode::Lines},
              {"btnHideScout", "eye-off", tr("Hide Scout"), TScoutMode::None}})
            connect(Add(name, icon, hint), &QToolButton::clicked, this,
                    [volume, mode = mode] { volume->ShowScoutPlanes(mode); });
    AddGridMenu(views);
    // Registered before the first ShowKinds, which then sets the buttons for the objects that are
    // already there.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    ShowKinds();
    // Must be in place before moreTransparent is called, which casts the effect without checking
    // it. The widget takes ownership of it.
    setGraphicsEffect(new QGraphicsOpacityEffect);
    // Enter and Leave only tell of changes, so the first state is taken from where the mouse is
    // now.
    moreTransparent(!parentWidget()->underMouse());
    parentWidget()->installEventFilter(this);
    show();
}

T3DToolbarCAD::~T3DToolbarCAD() {
    // The document's state may already be gone, and then there is nothing to unregister from.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    // Starts from the current settings, so that apart from the origin and the following of the
    // centre, what was chosen for the grid here stays.
    GridLines::Settings grid = GridLines::GetSettings();
    grid.Origin = m_gridOrigin;
    grid.FollowRendererCenterPoint = true;
    GridLines::SetSettings(grid);
}

/// While the mouse is elsewhere, what lies below counts.
void T3DToolbarCAD::moreTransparent(bool more) {
    static_cast<QGraphicsOpacityEffect*>(graphicsEffect())->setOpacity(more ? 0.6 : 0.95);
}

bool T3DToolbarCAD::eventFilter(QObject* view, QEvent* event) {
    // The event is only watched and goes on to the base class, so the parent still gets it.
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave)
        moreTransparent(event->type() == QEvent::Leave);
    return QFrame::eventFilter(view, event);
}

void T3DToolbarCAD::AddGridMenu(xViewLayout& views) {
    QToolButton* const button = Add("btnGrid", "TB_399_a", tr("Show Grid"));
    auto* const menu = new QMenu(button);
    // The camera is read when the menu calls this function, not when the menu is filled, so the
    // point is the one looked at by then.
    TGridDialog::FillMenu(*menu, [&views] {
        const double* const middle = views.GetViewWidget(TViewMode::View3D)->GetCamera()->GetFocalPoint();
        return QVector3D(float(middle[0]), float(middle[1]), float(middle[2]));
    });
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
}

/// What the patient looks like, behind what is designed for him.
void T3DToolbarCAD::AddPictures() {
    m_pictures = Add("btnSmileSetupView", "ik_smileDesign", tr("Show/Hide Smile Setup View"));
    auto* const menu = new QMenu(m_pictures);
    // Filled anew at each opening, so that pictures added or removed since then are taken into
    // account.
    connect(menu, &QMenu::aboutToShow, this, [menu] {
        menu->clear();
        for (const xVisualObject* const picture : PatientPicture::FindAll()) {
            QAction* const entry = menu->addAction(picture->GetDisplayText());
            entry->setCheckable(true);
            // Set before the signal is connected; the other way round, merely opening the menu
            // would call Show for the picture that is already seen.
            entry->setChecked(PatientPicture::Get()->GetShown() == picture->GetId());
            connect(entry, &QAction::toggled, menu, [id = picture->GetId()](bool on) {
                const xMeshLabel* middle = nullptr;
                // Finds the first visible mesh that is not a picture. An object that is no mesh
                // leaves `middle` null and the search goes on; if none fits, Show gets null.
                for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
                    if (object->GetVisibility() && !IsPicture(object->GetType()) && !middle)
                        middle = dynamic_cast<const xMeshLabel*>(object.get());
                // Unchecking the entry passes -1 in place of an id.
                PatientPicture::Get()->Show(on ? id : -1, middle);
            });
        }
    });
    m_pictures->setMenu(menu);
    m_pictures->setPopupMode(QToolButton::InstantPopup);
}

/// Many changes come in one go, some of them from a worker.
void T3DToolbarCAD::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // `exchange` returns the old value, so only the first change queues a call: fifty changes
    // before ShowKinds runs lead to one search, not fifty.
    if (!std::exchange(m_waiting, true)) dispatch([this] { ShowKinds(); });
}

void T3DToolbarCAD::ShowKinds() {
    // Cleared before the search and before the early return, so that a later change can queue the
    // next call.
    m_waiting = false;
    // A queued call can arrive when there is no document any more.
    if (!xDocument::GetInstance()) return;
    for (const auto& kind : m_kinds) kind->button->setVisible(!kind->Find().empty());
    m_elements->setVisible(TShowElementsWidget::IsUseful());
    m_pictures->setVisible(!PatientPicture::FindAll().empty());
}
