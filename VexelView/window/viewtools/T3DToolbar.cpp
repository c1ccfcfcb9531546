/*
 * Fills the toolbar of the 3-D view with volume templates, buttons for the kinds of plan objects,
 * scout modes, a grid menu and the result of a volume measurement. The kinds come from PlanKind's
 * table, and each button looks its items up in the plan when it is used. UpdateToolbar shows only
 * the buttons whose kind is present and then fits the bar, so it has to run after the plan's items
 * or the measurement button change.
 */
#include "VexelView/window/viewtools/T3DToolbar.h"

#include <vtkCamera.h>

#include <QApplication>
#include <QMenu>

#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/CommandKeys.h"
#include "VexelView/window/viewtools/PlanKinds.h"
#include "VexelView/window/viewtools/TGridDialog.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xButtonHoldOpacityController.h"

T3DToolbar::T3DToolbar(TMainForm& owner, TPresenterWindow3D& window) : TImageToolbar(owner, window) {
    AddGap();
    AddTemplate("TB_43_a", "X-Ray", tr("X-Ray"));
    AddTemplate("TB_40_a", "Bones", tr("Bones"));
    AddTemplate("TB_41_a", "Soft Tissues", tr("Soft Tissues"));
    AddTemplate("TB_42_a", "Teeth", tr("Teeth"));
    dicomButton = AddButton("eye", tr("Show/Hide DICOM"));
    dicomButton->setShortcut(GetKeys(CommandKeys::Volume));
    connect(dicomButton, &TButton::clicked, this, &T3DToolbar::hideDICOMClick);
    AddGap();
    for (const PlanKind& kind : PlanKind::All()) AddKind(kind);
    AddGap();
    AddScout("TB_38_a", tr("Show Scout Planes"), 2);
    AddScout("TB_36_a", tr("Show Scout Lines"), 1);
    AddScout("eye-off", tr("Hide Scout"), 0);
    AddGap();
    AddGrid();
    volumeMeasurementButton = AddTextButton({}, tr("Cancel"));
    volumeMeasurementButton->hide();
    // The button carries the measured value as its text, and a click dismisses it. The bar must
    // then be fitted again.
    connect(volumeMeasurementButton, &TButton::clicked, this, [this] {
        volumeMeasurementButton->hide();
        UpdateToolbar();
    });
    // The menu shares the window's own actions instead of making new ones, so a change to one
    // shows in both places.
    for (QAction* const view : window.OrientationMenu()->actions()) Menu()->addAction(view);
    AddReportEntries(false);
}

xViewWidget3D* T3DToolbar::View3D() const {
    // Unchecked: it relies on the main view of a 3-D window being an xViewWidget3D.
    return static_cast<xViewWidget3D*>(MainView());
}

// Gives the button's controller five callbacks: toggle, make solid, begin fading, set the opacity
// and end fading. They keep a reference to the kind, so it must outlive the toolbar, as the static
// table does.
void T3DToolbar::AddKind(const PlanKind& kind) {
    const QString hint = QObject::tr(kind.Hint);
    TButton* const button = AddButton(kind.Icon, hint + xButtonHoldOpacityController::Hint());
    button->setObjectName(kind.Name);
    // Searched anew at each use, since items come and go while the button stays.
    const auto items = [this, &kind] { return kind.Find(*form.Item3DCollection); };
    const auto fade = [&kind](const QList<TObject3D*>& each, int percent) {
        for (TObject3D* const item : each) kind.Fade(*item, percent);
    };
    new xButtonHoldOpacityController(button, {[=, this, &kind] {
                                                  const QList<TObject3D*> all = items();
                                                  const PlanStep step(form, all, hint);
                                                  // One shown item is enough to hide them all: with
                                                  // two of three shown, the first click hides all
                                                  // three and the next shows all three.
                                                  const bool shown =
                                                      std::any_of(all.begin(), all.end(),
                                                                  [&](auto* one) { return kind.IsShown(*one); });
                                                  for (TObject3D* const item : all) kind.Show(*item, !shown);
                                                  form.SetIsSceneChanged();
                                              },
                                              [=, this] {
                                                  const PlanStep step(form, items(), hint);
                                                  fade(items(), 100);
                                                  form.SetIsSceneChanged();
                                              },
                                              [=, this, &kind] {
                                                  const QList<TObject3D*> all = items();
                                                  // With nothing to fade, it refuses before a plan
                                                  // step is opened.
                                                  if (all.isEmpty()) return false;
                                                  // This step is a member, not a local, because it has
                                                  // to last over many opacity changes. The last
                                                  // callback closes it, so the whole gesture is one
                                                  // step.
                                                  fading.emplace(form, all, hint);
                                                  // Hidden items are shown first, or their fading
                                                  // couldn't be seen.
                                                  for (TObject3D* const item : all) kind.Show(*item, true);
                                                  return true;
                                              },
                                              [=, this](double opacity) {
                                                  // The controller speaks in fractions, the kinds in
                                                  // percent: 0.256 becomes 26.
                                                  fade(items(), int(std::lround(100 * opacity)));
                                                  form.SetIsSceneChanged();
                                                  View3D()->Render3DLow();
                                              },
                                              [this] { fading.reset(); }});
    kinds.emplace_back(&kind, button);
}

void T3DToolbar::AddGrid() {
    TButton* const button = AddButton("TB_399_a", tr("Show Grid"));
    auto* const menu = new QMenu(button);
    // The grid asks for the middle through a callback, so it gets the camera's focal point of that
    // moment, not the one at construction.
    TGridDialog::FillMenu(*menu, [this] {
        const double* const middle = View3D()->GetCamera()->GetFocalPoint();
        return QVector3D(float(middle[0]), float(middle[1]), float(middle[2]));
    });
    button->setPopup(menu);
}

// The name is the key of the template and stays untranslated; the text is what the user reads.
void T3DToolbar::AddTemplate(const QString& icon, const QString& name, const QString& text) {
    connect(AddButton(icon, text), &TButton::clicked, this, [this, name] {
        const Status shown = View3D()->GetViewVolume()->SetVolumeTemplate(name);
        // A failure is reported but doesn't end the command: the volume is still made visible and
        // drawn.
        if (!shown) form.ReportError(QString::fromStdString(shown.error().text));
        View3D()->GetViewVolume()->SetVolumeVisibility(true);
        View3D()->Render3DHigh();
    });
}

void T3DToolbar::AddScout(const QString& icon, const QString& text, int mode) {
    connect(AddButton(icon, text), &TButton::clicked, this, [this, mode] {
        View3D()->ShowScoutPlanes(mode);
        View3D()->Render(1);
        // Stores the mode that was just applied: 0 hides the scout, 1 shows lines, 2 planes.
        WriteIntegerSetting("Volume", "ScoutMode", mode);
    });
}

void T3DToolbar::hideDICOMClick() {
    xVolumeVTK& volume = *View3D()->GetViewVolume();
    volume.SetVolumeVisibility(!volume.GetVolumeVisibility());
    View3D()->Render3DHigh();
}

void T3DToolbar::ShowVolumeMeasurement() {
    QApplication::setOverrideCursor(Qt::BusyCursor);
    const auto visible = View3D()->GetViewVolume()->CalculateVisibleVolume();
    // Override cursors stack up in Qt, so each one set needs its own restore.
    QApplication::restoreOverrideCursor();
    // A thousand cubic millimetres make one ccm: 2500 reads as 2.5 ccm, while exactly 1000 stays
    // 1000.0 cmm.
    const bool large = visible.CubicMm > 1000;
    QString text = tr("Vol:") + QString::number(visible.CubicMm / (large ? 1000 : 1), 'f', 1) + ' ' +
                   (large ? tr("ccm") : tr("cmm"));
    // An empty volume has no meaningful mean, so the intensity is left out.
    if (visible.CubicMm > 0) text += ' ' + tr("Avg.int.:") + QString::number(int(visible.Mean));
    volumeMeasurementButton->setText(text);
    // Applies the style's font before the text is measured; otherwise the width could be that of
    // another font.
    volumeMeasurementButton->ensurePolished();
    volumeMeasurementButton->setFixedWidth(volumeMeasurementButton->fontMetrics().horizontalAdvance(text) +
                                           adjustWidth(14));
    volumeMeasurementButton->show();
    UpdateToolbar();
}

void T3DToolbar::UpdateToolbar() {
    for (const auto& [kind, button] : kinds) {
        const bool there = !kind->Find(*form.Item3DCollection).isEmpty();
        // Asks isHidden, not isVisible, because the latter is also false while a parent is hidden.
        // The button changes only if its state differs from what the plan calls for.
        if (button->isHidden() == there) button->setVisible(there);
    }
    // Comes last, as the fit depends on which buttons are left showing.
    FitToButtons();
}
