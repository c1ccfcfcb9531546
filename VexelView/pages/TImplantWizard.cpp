/*
 * Runs the implant page: a tooth chart to add implants from, panels for the parts of the selected
 * implant, and the rotation slider. Chart clicks become places for new implants, which go to the
 * library dialog. Panel buttons change the selected implant directly or open that dialog. The
 * display is rebuilt from the plan by onUpdate() and ShowParts(), so the widgets hold little state
 * of their own; what the page does keep is the queue of waiting teeth, the library dialog and the
 * plan step of a slider drag.
 */
#include "VexelView/pages/TImplantWizard.h"

#include <QBoxLayout>
#include <QCursor>
#include <QLabel>
#include <QSlider>
#include <QToolButton>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/items/xInfoOverlayManager.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "VexelView/pages/AutomaticImplants.h"
#include "VexelView/pages/BoneDensity.h"
#include "VexelView/pages/ChartPage.h"
#include "VexelView/pages/LibraryDialog.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/PartPanel.h"
#include "VexelView/pages/SleevePanel.h"
#include "VexelView/pages/TMaxillaMandible.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/pages/ToothPlace.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"

namespace {

// Secondary decides which of two groups a panel belongs to; the switcher at the bottom shows one
// group at a time.
struct Part {
    TObjectType Type;
    const char* Title;
    bool Secondary;
};
// The order here is the order of the panels in the column. The titles are only marked for
// translation here and are translated when the panels are built.
const Part kParts[] = {
    {_IMPLANT_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Implant"), false},
    {_ABUTMENT_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Abutment"), false},
    {_SLEEVE_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Sleeve"), false},
    {_PRIMARY_SCAN_ABUTMENT_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Scan abt."), true},
    {_SECONDARY_ABUTMENT_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Sec. abt."), true},
    {_SECONDARY_SCAN_ABUTMENT_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Sec. scan abt."), true},
    {_ANALOG_EXTRUSION_OBJECT, QT_TRANSLATE_NOOP("TImplantWizard", "Analog Extrusion"), true},
};

// Joins the texts with line breaks and drops empty ones, so "A", "" and "C" give two lines without
// a gap.
QString Lines(std::initializer_list<std::string> lines) {
    QStringList text;
    for (const std::string& line : lines) text << QString::fromStdString(line);
    text.removeAll(QString());
    return text.join('\n');
}

using Shown = TImplantWizardBaseObjectWidget::Shown;

/// Nothing when the implant has no such part.
std::optional<Shown> Describe(const TImplant& implant, TObjectType type) {
    // The lock belongs to the whole implant, so its parts share it. Visibility starts as the
    // part's own and is replaced below for the implant and the analog extrusion, which keep theirs
    // elsewhere.
    Shown part;
    part.Locked = !implant.IsEnabled();
    part.Visible = implant.GetPartVisibility(type);
    if (type == _IMPLANT_OBJECT) {
        const TImplantInfo& info = implant.GetImplantInfo();
        part.Text = Lines({info.manufacturerName, info.modelName, info.sellingCode});
        part.Text += TImplantWizard::tr("\nDiameter %1 mm\nLength %2 mm").arg(info.diameter).arg(info.length);
        // A colour of 0 counts as not set and gives a neutral grey.
        part.Colour = info.color ? QColor(QRgb(info.color)) : QColor(190, 196, 204);
        part.Mesh = info.mesh;
        part.Visible = implant.IsVisible();
    } else if (type == _SLEEVE_OBJECT) {
        const TSleeveInfo& info = implant.SleeveInfo();
        // An empty name marks a missing sleeve; deleting one writes such an empty record.
        if (info.name.empty()) return {};
        part.Text = Lines({info.manufacturer, info.model, info.sellingCode});
        if (implant.LacksSleeveSizes()) part.Text += '\n' + TImplantWizard::tr("Sleeve Parameters are not set!");
        part.Colour = {150, 170, 190};
        part.Mesh = info.mesh;
    } else if (type == _ANALOG_EXTRUSION_OBJECT) {
        part.Text = QString::fromStdString(implant.GetModelInfo().name);
        // The extrusion counts as visible while its object exists. There is no picture, since the
        // mesh stays null.
        part.Visible = implant.GetModelToolPolyObject();
        if (part.Text.isEmpty()) return {};
    } else {
        const TAbutmentInfo info = implant.GetPartInfo(type);
        if (info.IsEmpty()) return {};
        part.Text = Lines({info.manufacturerName, info.modelName, info.name, info.sellingCode});
        if (type == _ABUTMENT_OBJECT) part.Text += TImplantWizard::tr("\nAngle %1°").arg(info.angle, 0, 'f', 0);
        part.Colour = info.color ? QColor(QRgb(info.color)) : QColor(214, 178, 94);
        part.Mesh = info.mesh;
    }
    return part;
}

}  // namespace

TImplantWizard::TImplantWizard(TMainForm& form, QWidget* parent) : TBaseWizard(parent), m_form(form) {
    setObjectName("implantWizard");
    QVBoxLayout* const column = page::Column(this, {});
    btnAutomaticImplantPositioning = Named(new TAIButton, "btnAutomaticImplantPositioning");
    btnAutomaticImplantPositioning->setText(tr("Automatic Implant Positioning"));
    btnAutomaticImplantPositioning->setProperty("mainButton", true);
    btnAutomaticImplantPositioning->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    column->addWidget(btnAutomaticImplantPositioning);
    btnAutomaticImplantPositioning->setVisible(
        ReadIntegerSetting("Custom", "DISABLE_AUTOMATIC_IMPLANT_POSITIONING", 0) == 0);
    connect(btnAutomaticImplantPositioning, &QAbstractButton::clicked, this,
            [this] { dispatch([this] { PositionAutomatically(); }); });
    page::Text(column, "label_17", tr("Click on Tooth marker to add an implant"))->setAlignment(Qt::AlignCenter);
    teethView = new TTeethView(JawboneType::NoCurve);
    page::Chart(column, "implantWizardTeethView", teethView);
    m_otherJaw = page::Text(column, "lblOtherJaw", {});
    btnIdentifyTooth = page::Button(column, "btnIdentifyTooth", tr("Identify Tooth"));
    btnIdentifyTooth->setToolTip(tr("Mark places of teeth in the 3D view, for implants to begin there"));
    connect(btnIdentifyTooth, &QToolButton::clicked, this, &TImplantWizard::btnIdentifyToothClicked);

    switchButton = page::Button(column, "switchButton", tr("Other Jaw"));
    switchButton->setToolTip(tr("Go to Antagonist Project"));
    connect(switchButton, &QToolButton::clicked, this, [this] {
        if (m_form.Project) m_form.Project->SwitchProjectFile();
    });

    // Builds one panel per entry. Controls that belong to a part are inserted right after its
    // panel, which is why the sleeve editor and the rotation row are created inside this loop.
    for (const Part& part : kParts) {
        auto* const panel = new TImplantWizardBaseObjectWidget(tr(part.Title), part.Type);
        if (part.Type != _IMPLANT_OBJECT) panel->hideLockButton();
        if (part.Type == _ANALOG_EXTRUSION_OBJECT) panel->hideDeleteButton();
        m_panels[part.Type] = panel;
        column->addWidget(panel);
        panel->setVisible(!part.Secondary);
        connect(panel, &TImplantWizardBaseObjectWidget::changeClicked, this,
                &TImplantWizard::changeSelectedObjectClicked);
        connect(panel, &TImplantWizardBaseObjectWidget::deleteClicked, this, &TImplantWizard::deleteObjectClicked);
        connect(panel, &TImplantWizardBaseObjectWidget::visibilityClicked, this,
                &TImplantWizard::visibilityButtonPressed);
        connect(panel, &TImplantWizardBaseObjectWidget::lockClicked, this, [this] { lockButtonPressed(); });
        if (part.Type == _SLEEVE_OBJECT) column->addWidget(m_sleeve = new TImplantWizardSleeveWidget);
        // What follows in the loop is built once, below the implant's panel.
        if (part.Type != _IMPLANT_OBJECT) continue;
        btnSetAligningOptions = page::Button(column, "btnSetAligningOptions", tr("Show Implant Angles"));
        auto* const row = new QHBoxLayout;
        column->addLayout(row);
        page::Text(row, "label_rotation", tr("Rotation"));
        abutmentRotationSlider = Named(new QSlider(Qt::Horizontal), "abutmentRotationSlider");
        abutmentRotationSlider->setRange(-180, 180);
        abutmentRotationSlider->setPageStep(1);
        row->addWidget(abutmentRotationSlider, 1);
        prostheticAxisSwitcher = Named(new TSwitcher(TSwitcher::TextSwitch, this), "prostheticAxisSwitcher");
        prostheticAxisSwitcher->setText(tr("Use Prosthetic Axis"));
        column->addWidget(prostheticAxisSwitcher);
        // The slider has to show the angle around the newly chosen axis, so the parts are filled
        // again.
        connect(prostheticAxisSwitcher, &QCheckBox::toggled, this, [this] { ShowParts(Selected()); });
    }
    auto* const bottom = new QHBoxLayout;
    column->addLayout(bottom);
    page::Text(bottom, "label_2", tr("Secondary Components"));
    switcher = Named(new TSwitcher(TSwitcher::OnOffSwitch, this), "switcher");
    bottom->addWidget(switcher);
    column->addStretch();

    btnSetAligningOptions->setCheckable(true);
    Items().Bone = std::make_unique<BoneDensity>(m_form);
    connect(btnSetAligningOptions, &QToolButton::toggled, this, [this](bool angles) {
        // Angles and bone density aren't shown together: turning the angles on switches the
        // density off and brings the toolbar's menu in line.
        if (angles && Items().Bone->IsShown()) {
            m_form.UpperToolbar->setBoneDensity(false);
            m_form.UpperToolbar->UpdateMeasurementsMenu();
        }
        Items().SetInteractive3DToolMode(angles ? xInfoOverlayManager::Angles : xInfoOverlayManager::Names);
    });
    // Pressing opens a plan step, the moves turn the implant within it, and releasing closes it. A
    // whole drag is therefore one step, however many values it passes.
    connect(abutmentRotationSlider, &QSlider::sliderPressed, this, [this] {
        if (TImplant* const implant = Selected()) StartTurn(*implant);
    });
    connect(abutmentRotationSlider, &QSlider::valueChanged, this, &TImplantWizard::Rotate);
    connect(abutmentRotationSlider, &QSlider::sliderReleased, this, [this] { m_turning.reset(); });
    connect(switcher, &QCheckBox::toggled, this, [this](bool secondary) {
        // The switcher picks the group whose flag equals its state: off shows implant, abutment
        // and sleeve, on shows the other four.
        for (const Part& part : kParts) m_panels[part.Type]->setVisible(part.Secondary == secondary);
        ShowParts(Selected());
    });
    connect(teethView, &JawChart::addObject, this, &TImplantWizard::addObject);
    connect(teethView, &JawChart::appendObject, this, &TImplantWizard::appendObject);
    // The queue is emptied before the implants are added, so the same teeth can't be added a
    // second time from it.
    connect(teethView, &JawChart::addObjects, this, [this] { AddImplants(std::exchange(m_queued, {})); });
    connect(teethView, &JawChart::objectLeftClick, this, [this](TObject3D* item) { chartpage::Select(m_form, item); });
    connect(teethView, &JawChart::objectRightClick, this, [this](TObject3D* item) {
        if (item) m_form.ShowObjectPopup(item, QCursor::pos());
    });
    Items().ResizeImplant = [this](TImplant& implant, bool longer) {
        TSTLLibraryWizard& library = Library().Library();
        // At the longest or shortest size in the library there is nothing to change to, and the
        // request is dropped without a message.
        if (!(longer ? library.canGetNextImplant(implant) : library.canGetPreviousImplant(implant))) return;
        if (const Status done = library.resizeImplant(implant, longer); !done)
            xError::ShowError(QString::fromStdString(done.error().text), {}, false, &m_form);
        onUpdate();
    };
}

// The cast is unchecked: the form's collection must really be a TItem3DCollection.
TItem3DCollection& TImplantWizard::Items() const {
    return static_cast<TItem3DCollection&>(*m_form.Item3DCollection);
}
// Null when no implant is selected, which the commands below have to check for.
TImplant* TImplantWizard::Selected() const {
    return qobject_cast<TImplant*>(Items().GetSelectedObject3D(_IMPLANT_OBJECT));
}

void TImplantWizard::onShow() {
    // If the angles were on, this emits toggled and returns the overlay to names.
    btnSetAligningOptions->setChecked(false);
    onUpdate();
}

// The chart follows the curve first, because the later steps read the jaw from the chart.
void TImplantWizard::onUpdate() {
    chartpage::FollowCurve(*teethView, m_form);
    chartpage::ShowItems(*teethView, m_form, _IMPLANT_OBJECT);
    ShowOtherJaw();
    ShowParts(Selected());
}

void TImplantWizard::ShowOtherJaw() {
    QStringList others;
    for (const TObject3D* const item : Items().AllItems()) {
        if (item->IsDeleted() || item->GetType() != _IMPLANT_OBJECT) continue;
        const int tooth = TTeethUtil::ToFdi(item->GetName());
        // A name that isn't a tooth gives 0 and is skipped. With the upper jaw on the chart, tooth
        // 36 is listed, as false differs from true, and tooth 11 is not.
        if (tooth && teeth::IsUpper(tooth) != (teethView->Jaw() == JawboneType::Maxilla))
            others << item->GetDisplayText();
    }
    m_otherJaw->setText(tr("Planned in the other jaw: %1").arg(others.join(", ")));
    // Without a curve there is no "other" jaw, so the line stays hidden even if the loop found
    // names.
    m_otherJaw->setVisible(!others.isEmpty() && teethView->Jaw() != JawboneType::NoCurve);
}

// Fills the panels from the implant, or empties them when it is null. It only displays: nothing
// here may change the plan.
void TImplantWizard::ShowParts(TImplant* implant) {
    // The sleeve editor belongs to the primary parts; null hides it while the secondary ones are
    // shown.
    m_sleeve->update(switcher->isChecked() ? nullptr : implant);
    for (const auto& [type, panel] : m_panels) {
        const auto part = implant ? Describe(*implant, type) : std::nullopt;
        // A missing part can be added only when there is an implant and it isn't locked.
        part ? panel->update(*part) : panel->clear(implant && implant->IsEnabled());
    }
    btnAutomaticImplantPositioning->setEnabled(teethView->Jaw() != JawboneType::NoCurve);
    switchButton->setVisible(m_form.Project && teethView->Jaw() != JawboneType::NoCurve);
    prostheticAxisSwitcher->setEnabled(implant && !implant->GetAbutmentInfo().IsEmpty());
    abutmentRotationSlider->setEnabled(implant && implant->IsEnabled());
    // Setting the slider would otherwise call Rotate(), which opens a plan step and turns the
    // implant merely because it was selected.
    const QSignalBlocker silent(abutmentRotationSlider);
    // During a drag the slider leads and is left alone. Otherwise the angle is brought into -180
    // to 180, the slider's range: 270 becomes -90.
    if (!abutmentRotationSlider->isSliderDown())
        abutmentRotationSlider->setValue(
            !implant
                ? 0
                : qRound(std::remainder(
                      UsesProstheticAxis(*implant) ? implant->GetProstheticRotation() : implant->GetRotation(), 360)));
}

// Commands.

LibraryDialog& TImplantWizard::Library() {
    // Made on first use and then kept, with the form as parent. However the dialog is closed, the
    // page is refreshed and an autosave is triggered if a project is open.
    if (!m_library) {
        m_library = new LibraryDialog(Items(), &m_form);
        connect(m_library, &QDialog::finished, this, [this] {
            onUpdate();
            if (m_form.Project) m_form.Project->TriggerAutosave();
        });
    }
    return *m_library;
}

// A tooth that isn't waiting gets its implant at once. One that is waiting leaves the queue, and
// its mark on the chart becomes free again.
void TImplantWizard::addObject(const QString& tooth) {
    // A tooth that waits with others is left out again.
    if (m_queued.removeAll(tooth) == 0) return AddImplants({tooth});
    teethView->setObjectInfo(tooth, ItemStatus::Free, nullptr);
    teethView->updateItems();
}

// Only collects the tooth and marks it as pending. The implants are made together when the chart
// emits addObjects.
void TImplantWizard::appendObject(const QString& tooth) {
    m_queued << tooth;
    teethView->setObjectInfo(tooth, ItemStatus::Pending, nullptr);
    teethView->updateItems();
}

// Finds a place for each tooth, then hands those that have one to the library in a single call.
// Teeth without a place are reported together and don't hold up the others.
void TImplantWizard::AddImplants(const QStringList& teeth) {
    const TCPRCurve* const curve = qobject_cast<TCPRCurve*>(m_form.GetCurrentCPR());
    std::vector<TSTLLibraryWizard::NewImplant> wanted;
    QStringList missing;
    for (const QString& tooth : teeth) {
        auto place = curve ? ProposeToothPlace(*m_form.Volume(), *curve, TTeethUtil::ToFdi(tooth)) : std::nullopt;
        // A marker set by the user overrides the platform, while the axis still comes from the
        // curve's proposal. Without a proposal the main implant direction serves as axis, so a
        // marked tooth has a place even with no curve.
        if (TToothMarker* const marker = Items().GetToothMarker(tooth)) {
            if (!place) place = ToothPlace{{}, Items().GetMainImplantDirection(), 0};
            place->Platform = marker->GetOrigin();
            marker->SetVisible(false);  // the implant stands there now
        }
        place ? wanted.push_back({tooth, place->Platform, place->Axis}) : missing.push_back(tooth);
    }
    if (!missing.isEmpty())
        xError::ShowError(
            tr("There is no bone for an implant at tooth %1 along the panoramic curve.").arg(missing.join(", ")), {},
            false, &m_form);
    // Runs even if no tooth got a place, so that the chart is drawn again from the plan.
    onUpdate();
    if (wanted.empty()) return;
    m_form.Item3DCollection->DeSelectAll(true);
    LibraryDialog& library = Library();
    TImplant* const implant = library.Library().addNewImplants(wanted);
    // Without a new implant there is nothing to select or to choose in the dialog.
    if (!implant) return;
    chartpage::Select(m_form, implant);
    library.OpenBelowViews();
}

void TImplantWizard::btnIdentifyToothClicked() {
    QStringList taken;
    // Teeth that already have a marker or a tooth object go to the dialog as taken; deleted items
    // don't count.
    for (TObject3D* const item : Items().AllItems()) {
        if (item->IsDeleted()) continue;
        if (item->GetType() == _TOOTH_MARKER_OBJECT || item->GetType() == _TOOTH_OBJECT) taken << item->GetName();
    }
    const QStringList teeth = TMaxillaMandible::getImplantPositionDialog(teethView->Jaw(), taken, &m_form);
    if (teeth.isEmpty()) return;
    // The clicks are made in the 3D view, so a layout that has one is brought up if none is open.
    if (!m_form.FindPresenterWindow(TImageType::View3D, false)) m_form.LayoutManager->SetDesktopView(_3D_CROSS_AXIAL);
    Items().SetMode(TItem3DCollection::MarkTeeth);
    Items().SetNames(teeth);
    m_form.ShowInfo(tr("Click on the tooth's place in the 3D view: %1").arg(teeth.join(", ")));
}

void TImplantWizard::PositionAutomatically() {
    TSTLLibraryWizard& library = Library().Library();
    const auto choice =
        TSelectImplantPositioning::showDialog(teethView->Jaw(), FindPlannedTeeth(m_form), library, &m_form);
    // Cancelling leaves before anything in the plan is touched.
    if (!choice) return;
    const QStringList notes = PlaceImplantsAutomatically(m_form, library, *choice);
    PlanStep::Follow(m_form);
    if (!notes.isEmpty()) xError::ShowError(notes.join('\n'), tr("Automatic Implant Positioning"), false, &m_form);
}

void TImplantWizard::changeSelectedObjectClicked() {
    TImplant* const implant = Selected();
    if (!implant) return;
    LibraryDialog& library = Library();
    library.Library().showSelectionForExistingImplant(implant);
    library.OpenBelowViews();
}

// The implant itself goes through its own asking deletion and returns early. The other parts are
// asked about here and then emptied, while the implant stays.
void TImplantWizard::deleteObjectClicked(TObjectType type) {
    TImplant* const implant = Selected();
    if (!implant) return;
    if (type == _IMPLANT_OBJECT) return chartpage::DeleteAfterAsking(m_form, *implant);
    const QString question = tr("Do you want to delete this %1?")
                                 .arg(type == _SLEEVE_OBJECT                  ? tr("sleeve")
                                      : type == _ABUTMENT_OBJECT              ? tr("abutment")
                                      : type == _SECONDARY_ABUTMENT_OBJECT    ? tr("secondary abutment")
                                      : type == _PRIMARY_SCAN_ABUTMENT_OBJECT ? tr("primary scan abutment")
                                                                              : tr("secondary scan abutment"));
    // Only the answer 0 goes on to delete.
    if (xError::ShowError(question, tr("Delete"), true, &m_form, true) != 0) return;
    const PlanStep step(*implant, tr("Delete Object"));
    // Empty data is how a missing part is stored; Describe() then returns nothing and the panel is
    // cleared.
    type == _SLEEVE_OBJECT ? implant->SetSleeveParameters({}) : implant->SetPartInfo(type, {});
}

void TImplantWizard::visibilityButtonPressed(TObjectType type, bool visible) {
    TImplant* const implant = Selected();
    if (!implant) return;
    const PlanStep step(*implant, tr("Hide Object"));
    // Visibility is kept in three places, matching what Describe() reads: the item for the
    // implant, the model tool for the extrusion, a flag per type for the rest.
    if (type == _IMPLANT_OBJECT)
        m_form.SetItemVisibility(implant, visible);
    else if (type == _ANALOG_EXTRUSION_OBJECT)
        implant->ShowModelTool(visible);
    else
        implant->SetPartVisibility(visible, type);
    m_form.SetIsSceneChanged();
    m_form.OnItemSelect(nullptr, true);
}

// Flips the implant's own state and ignores the values sent by the button, so the plan decides
// which way it goes.
void TImplantWizard::lockButtonPressed() {
    TImplant* const implant = Selected();
    if (!implant) return;
    implant->SetEnabled(!implant->IsEnabled());
    m_form.OnItemSelect(nullptr, true);
    m_form.Draw();
}

// The step lives in m_turning until it is reset, and its title names the axis in use at the start.
void TImplantWizard::StartTurn(TImplant& implant) {
    m_turning.emplace(implant, UsesProstheticAxis(implant) ? tr("Rotate Prostethic") : tr("Rotate Abutment"));
}

// The switch alone isn't enough: without an abutment the implant turns around its own axis even if
// the switch is on.
bool TImplantWizard::UsesProstheticAxis(const TImplant& implant) const {
    return prostheticAxisSwitcher->isChecked() && !implant.GetAbutmentInfo().IsEmpty();
}

// Called for each slider value, from a drag or from keys. The value is an absolute angle in
// degrees, which the prosthetic turn takes in radians: 90 becomes about 1.571.
void TImplantWizard::Rotate(int degrees) {
    TImplant* const implant = Selected();
    if (!implant) return;
    // Keys turn it in steps of their own.
    const bool single = !m_turning;
    // No open step means the slider wasn't pressed, so this one change gets a step of its own.
    if (single) StartTurn(*implant);
    UsesProstheticAxis(*implant) ? implant->RotateAroundProsthetic(degrees * M_PI / 180)
                                 : implant->SetRotation(degrees);
    // A single change closes its step here. During a drag the step must stay open until release,
    // so the views are only redrawn.
    single ? m_turning.reset() : m_form.Draw();
}
