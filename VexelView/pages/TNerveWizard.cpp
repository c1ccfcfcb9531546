/*
 * Lets the user draw nerves by hand or have them proposed from the CT, and edit them in a list.
 * The selected nerve of the item collection is the shared state: Draw() selects one, and the
 * property fields, the buttons and the list all work on it. UpdateNerveList() rebuilds the page
 * from the collection, so whatever changes the set of nerves or the selection ends there. Proposed
 * nerves keep their mark until Confirm() takes it away.
 */
#include "VexelView/pages/TNerveWizard.h"

#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPointer>
#include <QToolButton>

#include "VexelView/items/DesignedOn.h"
#include "VexelView/pages/CtFinder.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/ProposeCurve.h"
#include "VexelView/pages/TNerveListWidgetItem.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "ai/head/xNerveSegmentation2.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "stllib/chooser/MeshPicture.h"

static QIcon Swatch(const QColor& colour) {
    QPixmap patch(adjustSz({16, 16}));
    patch.fill(colour);
    return patch;
}

TNerveWizard::TNerveWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("NerveWizard");
    QVBoxLayout* const column = page::Column(this, tr("Nerve Wizard"));
    page::Section(column, "label_3", tr("Assisted drawing"));
    m_detect = new CtFinder(m_form, "btnDetectNerves", tr("Detect Nerves"), tr("Nerve segmentation..."));
    column->addWidget(m_detect);
    m_proposed =
        page::Text(column, "labelProposed",
                   tr("Found by the program, not confirmed: open each nerve below, compare it with the slices, "
                      "correct it and press \"Finish Drawing\"."));
    page::Section(column, "label_5", tr("Manual drawing"));
    page::Text(column, "hint",
               tr("Choose a side, then click along the canal. The panorama has no depth: check its points in the "
                  "cross-section."));
    btnAddRightNerve = page::Button(column, "btnAddRightNerve", tr("Add Right Nerve"), true);
    btnAddLeftNerve = page::Button(column, "btnAddLeftNerve", tr("Add Left Nerve"), true);
    btnAddCustomObject = page::Button(column, "btnAddCustomObject", tr("Add custom object"), true);

    page::Section(column, "label_7", tr("Objects (click to edit)"));
    listWidgetNerve = Named(new QListWidget, "listWidgetNerve");
    listWidgetNerve->setFixedHeight(adjustHeight(126));
    listWidgetNerve->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    listWidgetNerve->setSpacing(2);
    column->addWidget(listWidgetNerve);

    nervePropertiesFrm = Named(new QWidget, "nervePropertiesFrm");
    column->addWidget(nervePropertiesFrm);
    auto* const rows = new QVBoxLayout(nervePropertiesFrm);
    rows->setContentsMargins(0, 4, 0, 0);
    // The captions have one fixed width, so that the fields line up below each other.
    const auto row = [&](const char* name, const QString& text, QWidget* value) {
        auto* const line = new QHBoxLayout;
        rows->addLayout(line);
        page::Text(line, name, text)->setFixedWidth(adjustWidth(66));
        line->addWidget(value, 1);
    };
    row("label_2", tr("Name"), lineedit_nerve_name = Named(new QLineEdit, "lineedit_nerve_name"));
    row("label_4", tr("Length"), labelNerveLenght = Named(new QLabel, "labelNerveLenght"));
    row("label_6", tr("Diameter"), spinBoxDiameter = Named(new TDoubleSpinboxSlider, "spinBoxDiameter"));
    spinBoxDiameter->hideLabel();
    spinBoxDiameter->setRange(0.1, 10);
    spinBoxDiameter->setSingleStep(0.1);
    spinBoxDiameter->setDecimals(1);
    spinBoxDiameter->setUnit(tr("mm"));
    // Set before the signals are connected. Prepare() reads this field, so a new nerve starts with
    // 2.5 mm until another value is shown or entered.
    spinBoxDiameter->setValue(2.5);
    row("label_8", tr("Color"), widgetColor = Named(new QToolButton, "widgetColor"));
    widgetColor->setAccessibleName(tr("Color"));
    widgetColor->setIconSize(adjustSz({16, 16}));
    widgetColor->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    btnDeletePoint = page::Button(rows, "btnDeletePoint", tr("Delete Last Point"));
    btnFinishDrawing = page::Button(rows, "btnFinishDrawing", tr("Finish Drawing"));
    btnNerveDelete = page::Button(rows, "btnNerveDelete", tr("Delete object"));
    column->addStretch();

    connect(m_detect, &CtFinder::clicked, this, &TNerveWizard::AutomaticDetection);
    connect(m_detect, &CtFinder::finished, this, &TNerveWizard::UpdateNerveList);
    connect(btnAddRightNerve, &QToolButton::clicked, this, [this] { Draw(_RIGHT_NERVE_OBJECT); });
    connect(btnAddLeftNerve, &QToolButton::clicked, this, [this] { Draw(_LEFT_NERVE_OBJECT); });
    connect(btnAddCustomObject, &QToolButton::clicked, this, [this] { Draw(_BASE_OBJECT); });
    connect(btnDeletePoint, &QToolButton::clicked, this, &TNerveWizard::DeleteLastPoint);
    // The button goes through Confirm(), whereas the public FinishDrawing() ends the drawing and
    // leaves a proposed nerve unconfirmed.
    connect(btnFinishDrawing, &QToolButton::clicked, this, &TNerveWizard::Confirm);
    connect(btnNerveDelete, &QToolButton::clicked, this, &TNerveWizard::ResetNerve);
    connect(widgetColor, &QToolButton::clicked, this, &TNerveWizard::SetColour);
    connect(spinBoxDiameter, &TDoubleSpinboxSlider::valueChanged, this, &TNerveWizard::SetDiameter);
    // textEdited comes from typing only, so the setText() in ShowNerve() doesn't get here. Just
    // the one row is renamed, without filling the list again at every key.
    connect(lineedit_nerve_name, &QLineEdit::textEdited, this, [this](const QString& name) {
        if (TNerve* const nerve = Selected()) nerve->SetName(name);
        QWidget* const row = listWidgetNerve->itemWidget(listWidgetNerve->currentItem());
        if (auto* const entry = qobject_cast<TNerveListWidgetItem*>(row)) entry->updateName(name);
    });
    // The list is filled anew by the answer, so its own event must be over.
    const auto edit = [this](const QListWidgetItem* entry) {
        // The nerve is taken out of the entry now, because the entry may be gone when the answer
        // runs. The QPointer turns null if the nerve itself is deleted by then, and nothing is
        // opened.
        const QPointer<QObject> listed = entry ? entry->data(Qt::UserRole).value<QObject*>() : nullptr;
        dispatch([this, listed] {
            auto* const nerve = qobject_cast<TNerve*>(listed);
            // One action can raise both itemClicked and itemActivated. The second then finds the
            // nerve selected and doesn't begin the drawing again.
            if (nerve && nerve != Selected()) Draw(nerve->GetSubType(), nerve);
        });
    };
    connect(listWidgetNerve, &QListWidget::itemClicked, this, edit);
    connect(listWidgetNerve, &QListWidget::itemActivated, this, edit);
}

// The cast is unchecked: the form must hold a TItem3DCollection here.
TItem3DCollection& TNerveWizard::Items() const {
    return static_cast<TItem3DCollection&>(*m_form.Item3DCollection);
}
// Null when no nerve is selected, so each caller checks the result.
TNerve* TNerveWizard::Selected() const {
    return qobject_cast<TNerve*>(Items().GetSelectedObject3D(_NERVE_OBJECT));
}
TNerve* TNerveWizard::Nerve(TObjectType side) const {
    return qobject_cast<TNerve*>(Items().GetObject3DSubtype(_NERVE_OBJECT, side));
}

// The diameter comes from the field on the page, which shows that of the last selected nerve.
// After work on a nerve of 3.0 mm the next one therefore starts with 3.0 too.
void TNerveWizard::Prepare(TNerve& nerve, TObjectType side) const {
    nerve.SetSubType(side);
    nerve.SetName(side == _LEFT_NERVE_OBJECT    ? tr("Left Nerve")
                  : side == _RIGHT_NERVE_OBJECT ? tr("Right Nerve")
                                                : tr("Custom"));
    nerve.SetDiameter(spinBoxDiameter->getValue());
}

void TNerveWizard::Draw(TObjectType side, TNerve* known) {
    // Held weakly, since ClearMode() below may remove this very nerve if it has too few points.
    const QPointer<TNerve> listed = known;
    Items().ClearMode();  // ends nerves that have too few points
    const TDesktopView view = side == _BASE_OBJECT ? _MPR_3D_VIEW : _DRAW_NERVE_VIEW;
    if (m_form.GetDesktopView() != view) m_form.LayoutManager->SetDesktopView(view, false);
    // A known nerve goes first, then the one that the side already has, so a side isn't given a
    // second nerve. Custom objects have no such limit: without a known one, each call adds
    // another.
    TNerve* nerve = listed ? listed.data() : side != _BASE_OBJECT ? Nerve(side) : nullptr;
    if (!nerve) Prepare(*(nerve = Items().AddNerve()), side);
    nerve->SetVisible(true);
    if (side != _BASE_OBJECT) ShowCanal(side);
    Items().SelectItem(nerve);
    Items().SetMode(TItem3DCollection::DrawNerve);
    // Reads the selection, so it must come after SelectItem().
    UpdateNerveList();
    m_form.Draw();
}

/// The panorama reaches down to where the canals run.
static void ShowCanals(TCPRCurve* curve) {
    constexpr double enough = 80;  // mm
    // A panorama of 80 mm or more keeps its height and isn't calculated again. With fewer than two
    // points there is no curve to follow.
    if (!curve || curve->GetSplinePointCount() < 2 || curve->GetCPRHeight() >= enough) return;
    curve->SetCPRHeight(enough);
    curve->CalculateCPR(false);
}

/// The cross-section goes to that side.
void TNerveWizard::ShowCanal(TObjectType side) {
    auto* const curve = qobject_cast<TCPRCurve*>(m_form.GetCurrentCPR());
    auto* const dental =
        qobject_cast<TDentalCoordinate*>(m_form.Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
    if (!curve || !dental || curve->GetSplinePointCount() < 2) return;
    ShowCanals(curve);
    // A fifth of the way along the curve for the right side, four fifths for the left. With 10
    // points these are points 2 and 8. The division rounds down, so even 2 points give 0 and 1,
    // which stay within the curve.
    dental->SetCPRCenter(curve->GetSplinePointCount() * (side == _RIGHT_NERVE_OBJECT ? 1 : 4) / 5);
}

void TNerveWizard::FinishDrawing() {
    m_form.Tools.SetTool(TActiveTool::None);
    // The nerve ends its drawing before ClearMode(), which may remove it when it has too few
    // points.
    if (TNerve* const nerve = Selected()) nerve->EndDraw();
    Items().ClearMode();
    PlanStep::Follow(m_form);
}

/// Whoever has opened a proposed nerve and finishes it has seen it.
void TNerveWizard::Confirm() {
    if (TNerve* const nerve = Selected(); nerve && nerve->IsProposed()) {
        // The step lives in this block alone, so it is over before FinishDrawing() calls
        // PlanStep::Follow().
        const PlanStep step(*nerve, tr("Confirm Nerve"));
        nerve->SetProposed(false);
    }
    FinishDrawing();
}

/// Leaves selection and tool alone: the user may be at something else by now.
void TNerveWizard::ProposeNerve(TObjectType side, const ai::Line& line) {
    auto* const nerve = qobject_cast<TNerve*>(Items().AddObject(_NERVE_OBJECT));
    if (!nerve) return;
    Prepare(*nerve, side);
    nerve->SetProposed(true);
    nerve->SetPoints(PlaceInPlan(*m_form.Volume(), line));
    nerve->LayoutChanged();
    // Reported last, when the name, the mark and the points are all in place.
    PlanStep::Created(*nerve, tr("Detect Nerves"));
}

void TNerveWizard::AutomaticDetection() {
    Items().ClearMode();
    // Runs with the result of the search, when the user may have left the page. The panorama is
    // then left as it is, but the nerves are still added.
    const auto show = [this](const xNerveSegmentation2::Nerves& found) {
        if (isVisible()) ShowCanals(qobject_cast<TCPRCurve*>(m_form.GetCurrentCPR()));
        // The pairs hold pointers into the result, so the lines aren't copied.
        for (const auto& [side, line] :
             {std::pair{_LEFT_NERVE_OBJECT, &found.left}, {_RIGHT_NERVE_OBJECT, &found.right}}) {
            // What the user has drawn meanwhile stays.
            if (!line->empty() && !Nerve(side)) ProposeNerve(side, *line);
        }
    };
    // The search captures nothing and so can't reach the page or the plan. What it finds gets
    // there through `show`.
    m_detect->Start(
        [](const ai::Ct& ct, Job& job) { return xNerveSegmentation2::Segmentation(ct, ai::Models::OfProgram(), job); },
        show);
}

void TNerveWizard::ResetNerve() {
    TNerve* const nerve = Selected();
    if (!nerve) return;
    m_form.Tools.SetTool(TActiveTool::None);
    // Drawing ends while the nerve still exists, and only then is it deleted.
    nerve->EndDraw();
    designedon::Delete({nerve});
    UpdateNerveList();
    m_form.Draw();
}

void TNerveWizard::DeleteLastPoint() {
    TNerve* const nerve = Selected();
    // Leaves before the PlanStep is made, so a nerve without points doesn't get an empty step.
    if (!nerve || nerve->GetPointCount() == 0) return;
    const PlanStep step(*nerve, tr("Delete Point"));
    nerve->DeleteLastPoint();
}

void TNerveWizard::SetDiameter(double mm) {
    // While ShowNerve() fills the fields, a change of the value isn't the user's. Without this
    // check a nerve of 2.54 mm could be set to 2.5 just by being shown, as the field has one
    // decimal.
    TNerve* const nerve = m_filling ? nullptr : Selected();
    if (!nerve) return;
    nerve->SetDiameter(mm);
    PlanStep::Follow(m_form, nerve);
}

void TNerveWizard::SetColour() {
    TNerve* const nerve = Selected();
    if (!nerve) return;
    // Serves as the preview while the colour is being chosen, so it changes the current colour but
    // not the original one.
    const auto show = [&](const QColor& colour) {
        nerve->SetColor(colour);
        m_form.Draw();
    };
    const QColor before = nerve->GetColor();
    const auto chosen = m_form.ChooseColor(before, show);
    // A cancelled choice puts the earlier colour back over whatever the preview has left. Only a
    // real choice goes on to the original colour and the setting.
    show(chosen.value_or(before));
    if (!chosen) return;
    nerve->SetOriginalColor(*chosen);
    WriteColorSetting("Implant", "Nerve_Color", *chosen);
    // Picture() draws anew only when the mesh changes, which a new colour doesn't do, so the old
    // picture has to be dropped by hand.
    m_pictures.erase(nerve);
    UpdateNerveList();
}

void TNerveWizard::ShowNerve(const TNerve* nerve) {
    // Tells SetDiameter() to ignore the setValue() below. It must be reset on every way out, or
    // the diameter field would stop working.
    m_filling = true;
    nervePropertiesFrm->setVisible(nerve);
    if (nerve) {
        // setText() moves the cursor to the end, which would disturb someone typing in the middle
        // of the name when the page updates.
        if (lineedit_nerve_name->text() != nerve->GetName()) lineedit_nerve_name->setText(nerve->GetName());
        labelNerveLenght->setText(tr("%1mm").arg(nerve->GetLength().mm, 0, 'f', 1));
        spinBoxDiameter->setValue(nerve->GetDiameter());
        widgetColor->setIcon(Swatch(nerve->GetOriginalColor()));
        btnDeletePoint->setEnabled(nerve->GetPointCount() > 0);
    }
    m_filling = false;
}

QPixmap TNerveWizard::Picture(const TNerve& nerve) {
    // A nerve without a mesh gets a null picture, and no entry in the cache.
    if (!nerve.GetPolyObject()) return {};
    auto& [mesh, picture] = m_pictures[&nerve];
    // A new entry has no mesh yet and so is drawn at once; later calls reuse the picture until the
    // nerve has another mesh.
    if (mesh != nerve.GetPolyObject()->SharedMesh()) {
        mesh = nerve.GetPolyObject()->SharedMesh();
        const auto triangles = stllib::readStl(mesh->ToStl());
        // Drawn in device pixels: at a ratio of 2, a size of 55 x 45 becomes 110 x 90 pixels.
        // Setting the ratio on the picture brings it back to 55 x 45 on the page, but sharp.
        const double ratio = devicePixelRatioF();
        picture = !triangles ? QPixmap()
                             : QPixmap::fromImage(
                                   stllib::drawPart(*triangles, adjustSz({55, 45}) * ratio, nerve.GetOriginalColor()));
        picture.setDevicePixelRatio(ratio);
    }
    return picture;
}

void TNerveWizard::UpdateNerveList() {
    const TNerve* const selected = Selected();
    ShowNerve(selected);
    // Deletes the entries together with their row widgets, so no pointer to either may be kept
    // across this call.
    listWidgetNerve->clear();
    for (TObject3D* const object : Items().AllItems()) {
        auto* const nerve = qobject_cast<TNerve*>(object);
        // Deleted nerves can still be in the collection and must not be listed.
        if (!nerve || nerve->IsDeleted()) continue;
        auto* const entry = new QListWidgetItem(listWidgetNerve);
        entry->setSizeHint({0, adjustHeight(56)});
        // Stored as QObject*, the type by which the click handler reads it back; both must agree.
        entry->setData(Qt::UserRole, QVariant::fromValue<QObject*>(nerve));
        entry->setData(Qt::AccessibleTextRole, nerve->GetName());
        auto* const row = new TNerveListWidgetItem;
        row->SetNerve(*nerve, Picture(*nerve));
        row->setSelected(nerve == selected);
        listWidgetNerve->setItemWidget(entry, row);
        // The name field finds the row to rename through the current item.
        if (nerve == selected) listWidgetNerve->setCurrentItem(entry);
    }
    bool none = true, proposed = false;
    const auto side = [&](QToolButton* button, TObjectType type) {
        const TNerve* const nerve = Nerve(type);
        // A nerve without points counts as not begun. Its button stays enabled, and checked while
        // the nerve is selected; the first point disables and unchecks it, and from then on the
        // nerve is opened from the list.
        const bool begun = nerve && nerve->GetPointCount() > 0;
        none &= !begun;
        proposed |= begun && nerve->IsProposed();
        button->setEnabled(!begun);
        button->setChecked(nerve && nerve == selected && !begun);
    };
    side(btnAddRightNerve, _RIGHT_NERVE_OBJECT);
    side(btnAddLeftNerve, _LEFT_NERVE_OBJECT);
    m_proposed->setVisible(proposed);
    // Detection is offered only while neither side has a point and no search is running.
    m_detect->Button().setEnabled(none && !m_detect->IsRunning());
    btnAddCustomObject->setChecked(selected && selected->GetSubType() == _BASE_OBJECT);
}
