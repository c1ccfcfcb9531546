/*
 * Builds the page for lasting changes to a study's images and guards them with questions. Turns,
 * flips, tilts and permanent trimming are handed to gridchanges, while sculpting is left to the
 * outline polygon and filtering to its dialog. Three tools have a state beyond the click: the
 * trimming box, the outline and the tilted cross. The page reads the first two back from the 3-D
 * view and the 2-D collection instead of keeping copies. On hiding, sculpting is cancelled and the
 * tilting panel collapsed, which ends its mode through ToggleDataModify().
 */
#include "VexelView/volume/TImageWizard.h"

#include <QApplication>
#include <QBoxLayout>
#include <QDir>
#include <QLabel>
#include <QToolButton>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/TItem2DCollection.h"
#include "VexelView/measure/TPolygon.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/project/CadFiles.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/volume/GridChanges.h"
#include "VexelView/volume/TFilterDialog.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"
#include "foundation/widgets/xError.h"

namespace {

/// The mode of the cursor cross in which its handles tilt the images.
constexpr auto tilting = Object3DMode(29);

/// A mesh takes more; who only looked at the CAD project has designed nothing.
bool HoldsDesigns(const QString& folder) {
    // Only files directly in the folder count, and those of exactly 1000 bytes don't yet. A folder
    // that doesn't exist yields an empty list and so false.
    const QFileInfoList blocks = QDir(folder).entryInfoList({"*bd"}, QDir::Files);
    return std::any_of(blocks.begin(), blocks.end(), [](const QFileInfo& file) { return file.size() > 1000; });
}

}  // namespace

TImageWizard::TImageWizard(TMainForm& form, QWidget* parent)
    : TBaseWizard(parent), m_form(form), m_content(Named(new QWidget, "scrollArea")) {
    setObjectName("TImageWizard");
    QVBoxLayout* const page = page::Column(this, tr("Image Wizard"));
    // Stands outside m_content, which onShow() disables for an opposite project, so the
    // explanation isn't greyed out with the rest.
    m_locked = page::Text(page, "lblLocked",
                          tr("Changing DICOM data is only allowed in the original project. Please go to Implant "
                             "Planning and Switch to Opposite Project."));
    page->addWidget(m_content);
    page->addStretch();
    auto* const column = new QVBoxLayout(m_content);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(8);
    const auto button = [this](QBoxLayout* in, const char* name, const QString& text, auto act) {
        QToolButton* const made = page::Button(in, name, text);
        connect(made, &QToolButton::clicked, this, act);
        return made;
    };
    const auto row = [column] {
        auto* const made = new QHBoxLayout;
        column->addLayout(made);
        return made;
    };

    QHBoxLayout* line = row();
    page::Text(line, "label_8", tr("Trimming"));
    line->addWidget(switchTrim = Named(new TSwitcher(TSwitcher::OnOffSwitch, this), "switchTrim"));
    switchTrim->setFixedSize(adjustSz({90, 30}));
    // Connected to toggled, so that onShow() and TrimData() change the view too when they set the
    // switch.
    connect(switchTrim, &QCheckBox::toggled, this, &TImageWizard::trimmingChanged);
    btnPermanentlyTrim = button(column, "btnPermanentlyTrim", tr("Permanently Trim"), [this] { TrimData(); });

    page::Section(column, "label_7", tr("Sculpting"));
    line = row();
    btnStartSculpting = page::Button(line, "btnStartSculpting", tr("Start Sculpting"), true);
    // Connected to clicked and not to toggled: CancelSculpting() and InitSculpting() set this
    // button themselves and must not be called again by that.
    connect(btnStartSculpting, &QToolButton::clicked, this, &TImageWizard::InitSculpting);
    btnInvertSculpting = page::Button(line, "btnInvertSculpting", tr("Invert"), true);
    connect(btnInvertSculpting, &QToolButton::clicked, this, &TImageWizard::InvertRegion);
    line = row();
    btnSculpt = button(line, "btnSculpt", tr("Sculpt"), [this] { FinishSculpting(); });
    btnSculptingCancel = button(line, "btnSculptingCancel", tr("Cancel"), [this] { CancelSculpting(); });

    page::Section(column, "label_9", tr("Image Filtering"));
    button(column, "btnFilterWizard", tr("Filter Wizard"), [this] { TFilterDialog(m_form).exec(); });

    page::Section(column, "label_2", tr("Change Orientation"));
    page::Text(column, "lblLetters",
               tr("The letters at the sides of the views stay. Turn the patient until they are right."));
    // The number is the axis that points out of the view: z for axial, y for coronal, x for
    // sagittal. Coronal has its sign reversed, so "90 +" there is a negative turn about y.
    AddTurns("btnRotateAxial90", tr("Rotate Axial"), 2, true, column);
    AddTurns("btnRotateCoronal90", tr("Rotate Coronal"), 1, false, column);
    AddTurns("btnRotateSagittal90", tr("Rotate Sagittal"), 0, true, column);
    // With the turns it puts any mirrored study right.
    button(column, "btnFlipZ", tr("Flip Z"), [this] { Flip(); })->setToolTip(tr("Exchange head and feet"));

    column->addWidget(m_orientation = Named(new TCollapsibleWidget, "adjustOrientationAxis"));
    m_orientation->setHeaderText(tr("Adjust Orientation Axis"));
    auto* const answers = Named(new QWidget, "frmAdjustOrientationAxis");
    auto* const adjusting = new QVBoxLayout(answers);
    adjusting->setContentsMargins(0, 0, 0, 0);
    page::Text(adjusting, "lblTilt", tr("Drag the turning handles of the cross in the slices, then apply."));
    auto* const choice = new QHBoxLayout;
    adjusting->addLayout(choice);
    button(choice, "btnAdjustOrientationAxisApply", tr("Apply"), [this] {
        // The tilt has to be read before the panel collapses, since collapsing runs
        // ToggleDataModify(false), which resets the cross. Cancel does nothing but collapse.
        ApplyDataModify();
        m_orientation->collapse();
    });
    button(choice, "btnAdjustOrientationAxisCancel", tr("Cancel"), [this] { m_orientation->collapse(); });
    m_orientation->addToolWidget(answers, true);
    connect(m_orientation, &TCollapsibleWidget::toggled, this, &TImageWizard::ToggleDataModify);
}

void TImageWizard::AddTurns(const char* name, const QString& text, int axis, bool plusIsPositive, QBoxLayout* column) {
    auto* const line = new QHBoxLayout;
    column->addLayout(line);
    page::Text(line, name, text);
    for (const bool plus : {false, true}) {
        QToolButton* const turn =
            page::Button(line, (QByteArray(name) + (plus ? "Plus" : "Minus")).constData(), plus ? "90 +" : "90 -");
        // Equal flags mean a positive turn. With `plusIsPositive` false, "90 -" gives true and "90
        // +" gives false. The captures are copies, as the loop's variable is gone by the time of
        // the click.
        connect(turn, &QToolButton::clicked, this, [=, this] { Turn(axis, plus == plusIsPositive); });
    }
}

// Null without a layout manager or a 3-D window, so callers check before use.
xViewWidget3D* TImageWizard::Space() const {
    const TPresenterWindow3D* const window = m_form.LayoutManager ? m_form.LayoutManager->Get3DWindow() : nullptr;
    return window ? window->Widget3D() : nullptr;
}

void TImageWizard::Report(const Failure& failure) {
    // Who cancelled knows it already and gets no message.
    if (failure.kind != Failure::Kind::Cancelled) m_form.ReportError(QString::fromStdString(failure.text));
}

void TImageWizard::onShow() {
    const QString name = m_form.ProjectName();
    const bool opposite = name.contains("(Maxilla)") || name.contains("(Mandible)");
    m_locked->setVisible(opposite);
    m_content->setEnabled(!opposite);
    if (const xViewWidget3D* const space = Space()) {
        // An opposite project counts as untrimmed, so a switch left on from before is turned off
        // here.
        const bool trimmed = !opposite && space->GetViewVolume()->IsVolumeClipped();
        // A changed switch runs trimmingChanged(), which sets the planes and the box. If the
        // switch is on already no signal comes, and the box has to be shown directly.
        if (switchTrim->isChecked() != trimmed)
            switchTrim->setChecked(trimmed);
        else if (trimmed)
            Space()->BoxWidgetOn();
    }
    onUpdate();
}

void TImageWizard::onHide() {
    // An outline can exist without the button being checked, so both are asked.
    if (btnStartSculpting->isChecked() || Outline()) CancelSculpting();
    m_orientation->collapse();
}

void TImageWizard::onUpdate() {
    const TPolygon* const outline = Outline();
    // Fewer than three points enclose no area, so there is nothing to invert or cut. Cancel needs
    // only an outline.
    const bool closed = outline && outline->GetPointCount() >= 3;
    btnInvertSculpting->setEnabled(closed);
    btnSculpt->setEnabled(closed);
    btnSculptingCancel->setEnabled(outline);
    btnPermanentlyTrim->setEnabled(switchTrim->isChecked());
}

// How the images lie.

bool TImageWizard::MayMove(const QString& warning) {
    QStringList reasons;
    if (!warning.isEmpty()) reasons << warning;
    auto* const cad = dynamic_cast<IxCadProject*>(m_form.Cad.get());
    // Without a CAD project an empty snapshot stands in, which gives no reason to warn.
    const auto designs = cad ? cad->TakeFiles() : Result<cadfiles::Snapshot>(cadfiles::Snapshot());
    // What can't be read may hold designs as well.
    if (!designs || (*designs && HoldsDesigns((*designs)->path())))
        reasons << tr(
            "Guides and other designs of the CAD project stay as they are. Their files go on fitting the study, "
            "and there the images are shown as they lay before.");
    if (reasons.isEmpty()) return true;
    reasons << tr("Continue anyway?");
    // Zero is the answer to continue. With no reasons the function has returned true above,
    // without a question.
    return xError::ShowError(reasons.join("\n\n"), tr("Warning"), true, &m_form, true, true) == 0;
}

void TImageWizard::Turn(int axis, bool positive) {
    if (!MayMove()) return;
    // Reached only after the user's consent. On failure the study is as it was, so reporting is
    // all that is left to do.
    if (const Status turned = gridchanges::Turn(m_form, axis, positive); !turned) Report(turned.error());
}

void TImageWizard::Flip() {
    QString warning =
        tr("A flip mirrors the images: the patient's left becomes the right. Do it only when the study "
           "itself is mirrored, and check a tooth or a filling whose side you know.");
    const QList<TObject3D*> items = m_form.Item3DCollection->AllItems();
    // Deleted objects remain in the collection and don't count as part of the plan.
    if (std::any_of(items.begin(), items.end(), [](const TObject3D* item) { return !item->IsDeleted(); }))
        warning += "\n\n" + tr("The plan can't be mirrored. Its curves, nerves, implants and scans stay where they are "
                               "and won't fit the images any more.");
    // The warning is never empty here, so a flip is always confirmed, even with no plan and no
    // designs.
    if (!MayMove(warning)) return;
    gridchanges::Mirror(m_form, 2);
}

void TImageWizard::ToggleDataModify(bool on) {
    auto* const cross =
        qobject_cast<TCoordinateSystem*>(m_form.Control3DCollection->GetObject3D(_COORDINATE_SYSTEM_OBJECT));
    // Leaves at once if the cross is already in the wanted state. Collapsing a panel that wasn't
    // tilting therefore doesn't reset a cross the user has placed.
    if (!cross || !Space() || (cross->GetMode() == tilting) == on) return;
    if (on) {
        cross->SetMode(tilting);
        m_form.LayoutManager->SetDesktopView(_MPR_3D_COMPACT_VIEW);
        m_form.LayoutManager->ResetZoom();
    } else {
        cross->Reset(1);
        cross->SetMode(_IDLE_MODE);
    }
    // The planes shown in the 3-D view go with the mode, and are taken away when it ends.
    Space()->ShowScoutPlanes(on ? 2 : 0);
    m_form.Draw();
}

void TImageWizard::ApplyDataModify() {
    const auto* const cross =
        qobject_cast<TCoordinateSystem*>(m_form.Control3DCollection->GetObject3D(_COORDINATE_SYSTEM_OBJECT));
    VolumePoint centre;
    DefaultVectors plane;
    // The question comes last, so the user isn't asked when there is no cross or it gives no
    // plane. Both results are filled in by GetRearrangeVectors() and are used only if it succeeds.
    if (!cross || !cross->GetRearrangeVectors(centre, plane) || !MayMove()) return;
    // Without the setting the volume grows to hold the tilted corners; 0 keeps that from
    // happening, and parts may be cut off.
    const bool whole = ReadIntegerSetting("Custom", "RE_ORIENTING_AVOID_TRIMMING_ON", 1) != 0;
    if (const Status turned = gridchanges::ReOrient(m_form, plane, centre, whole); !turned) Report(turned.error());
}

// Trimming.

void TImageWizard::trimmingChanged(bool on) {
    xViewWidget3D* const space = Space();
    if (!space) return;
    // The box is dragged in the 3-D view, so one is brought up if none is found. Switching off
    // needs no view and leaves the layout alone.
    if (on && !m_form.FindPresenterWindow(TImageType::View3D, false))
        m_form.LayoutManager->SetDesktopView(_3D_FULLSCREEN_VIEW);
    space->GetViewVolume()->SetClippingPlanes(on);
    on ? space->BoxWidgetOn() : space->BoxWidgetOff();
    space->Render3DHigh();
    onUpdate();
}

void TImageWizard::TrimData() {
    const xViewWidget3D* const space = Space();
    if (!space) return;
    // The switch alone trims nothing: until a side of the box has been moved there is no smaller
    // volume to keep.
    if (!space->GetViewVolume()->IsVolumeClipped()) return m_form.ShowInfo(tr("Drag the sides of the box first."));
    VolumePoint low, high;
    space->GetViewVolume()->GetClippingPoints(low, high);
    // Counted before the trim, while the user can still decline. With no object outside, the
    // question is skipped.
    const int outside = gridchanges::ObjectsOutside(m_form, low, high);
    if (outside > 0 && xError::ShowError(tr("%n object(s) of the plan lie outside the box, where no images will be "
                                            "left. Continue anyway?",
                                            nullptr, outside),
                                         tr("Warning"), true, &m_form, true, true) != 0)
        return;
    if (const Status trimmed = gridchanges::Trim(m_form, low, high); !trimmed) return Report(trimmed.error());
    // Runs trimmingChanged(false), which removes the clipping planes and the box, as the volume
    // now ends where they stood. After a failure the switch stays on and the box can be adjusted.
    switchTrim->setChecked(false);
}

// Sculpting.

TPolygon* TImageWizard::Outline() const {
    TObject3D* const outline = m_form.Item2DCollection->GetObject3D(_SCULPTING_OBJECT);
    // A deleted outline can still be found in the collection, and counts as none.
    return outline && !outline->IsDeleted() ? qobject_cast<TPolygon*>(outline) : nullptr;
}

void TImageWizard::InitSculpting(bool on) {
    if (!on) return CancelSculpting();
    if (!m_form.FindPresenterWindow(TImageType::View3D, false))
        m_form.LayoutManager->SetDesktopView(_3D_FULLSCREEN_VIEW);
    m_form.Item2DCollection->SetMode(TItem2DCollection::Sculpt);
    // Follows what really happened: if the mode has brought no outline, the button comes up again.
    btnStartSculpting->setChecked(Outline());
    // The new outline takes over the state of the Invert button, so that the two agree from the
    // start.
    if (TPolygon* const outline = Outline()) outline->SetInverted(btnInvertSculpting->isChecked());
    m_form.ShowInfo(tr("Outline a region of the 3-D view by clicks, and end with the right button."));
    onUpdate();
}

void TImageWizard::InvertRegion() {
    TPolygon* const outline = Outline();
    if (!outline) return;
    // The button has already changed when the click arrives, so its state is copied to the outline
    // and not flipped once more.
    outline->SetInverted(btnInvertSculpting->isChecked());
    m_form.ShowInfo(outline->IsInverted() ? tr("Everything outside the outline will be cut away.")
                                          : tr("What lies inside the outline will be cut away."));
}

void TImageWizard::FinishSculpting() {
    TPolygon* const outline = Outline();
    if (!outline || !Space()) return;
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const Status cut = outline->CutSculptingPolygon(*Space());
    // Restored before anything is reported, so that a message doesn't appear under the busy
    // cursor. Each override has to be matched by one restore.
    QApplication::restoreOverrideCursor();
    if (!cut) Report(cut.error());
    // Clears up after success and failure alike. The outline is gone in both cases, and another
    // cut needs a new one.
    CancelSculpting();
}

void TImageWizard::CancelSculpting() {
    // The measuring tool finishes its last item first, while the outline still exists; only then
    // is the outline deleted and the mode cleared.
    if (auto* const measuring = dynamic_cast<xMeasurementsTool*>(m_form.Tools.MeasurementsTool()); measuring)
        measuring->SetMode(xMeasurementsTool::TMode::FinishLast);
    if (TPolygon* const outline = Outline()) m_form.Item2DCollection->DeleteItem(outline, true);
    m_form.Item2DCollection->ClearMode();
    btnStartSculpting->setChecked(false);
    // Unchecked here as well, or the next outline would start inverted through InitSculpting().
    btnInvertSculpting->setChecked(false);
    // Draws the 3-D view without the outline and, after FinishSculpting(), with the cut.
    if (Space()) Space()->Render3DHigh();
    onUpdate();
}
