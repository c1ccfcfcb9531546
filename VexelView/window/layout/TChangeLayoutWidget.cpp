/*
 * Builds a frameless dialog with rows of tiles for desktop views and a switch for the wizard
 * panel. Tiles and switch act directly on the layout manager, so the dialog keeps only the view
 * and panel state from its opening, for reject to restore. Which tiles appear is settled once, in
 * the constructor, by the view at opening and by whether a dental curve exists. The form must be
 * built before the tiles, which go into its rows, and the tiles must exist before one can be
 * marked as current.
 */
#include "VexelView/window/layout/TChangeLayoutWidget.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/ChangeLayoutTiles.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"

// The two preview views form a group of their own: from one of them the dialog offers only these
// two and locks the panel switch.
static bool IsPreview(TDesktopView view) {
    return view == _PREVIEW_CROSS_TANGENT || view == _PREVIEW_CROSS_3D;
}

TChangeLayoutWidget::TChangeLayoutWidget(TMainForm& window)
    : QDialog(&window, Qt::Dialog | Qt::FramelessWindowHint),
      form(window),
      viewAtOpening(window.GetDesktopView()),
      pagesAtOpening(window.LayoutManager->GetWizardPanleVisility()),
      switcher(new TSwitcher(TSwitcher::OnOffSwitch, nullptr)),
      dimming(xBackgroundOverlay::ShowScoped(&window, 0.3)) {
    BuildForm();
    constructUI();
    selectCurrentLayoutType(viewAtOpening);
    // In a preview the switch shows off whatever the panel's real state is. Since the signal is
    // connected only afterwards, this doesn't hide the panel: opened in a preview with the panel
    // visible, the switch reads off and the panel stays.
    switcher->setChecked(pagesAtOpening && !IsPreview(viewAtOpening));
    switcher->setEnabled(!IsPreview(viewAtOpening));
    connect(switcher, &QCheckBox::toggled, this, [this](bool on) { form.LayoutManager->SetWizardPanleVisility(on); });
}

void TChangeLayoutWidget::BuildForm() {
    setObjectName("ChangeLayoutWidget");
    setWindowTitle(tr("Change layout"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(24, 18, 24, 18);
    column->setSpacing(14);
    QLabel* const title = Named(new QLabel(tr("Change layout")), "label");
    title->setProperty("mainFrameTitle", true);
    column->addWidget(title);

    // Returns the row's layout, not its frame. constructUI reaches the frame through
    // parentWidget() when it hides the bottom row.
    const auto addRow = [column](const char* name) {
        QWidget* const frame = Named(new QWidget, name);
        auto* const row = new QHBoxLayout(frame);
        row->setContentsMargins(0, 0, 0, 0);
        row->setSpacing(12);
        column->addWidget(frame);
        return row;
    };
    topRow = addRow("frame_top_selection");
    bottomRow = addRow("frame_bottom_selection");

    auto* const last = new QHBoxLayout;
    last->addWidget(Named(new QLabel(tr("Wizard panel")), "label_2"));
    last->addWidget(switcher);
    last->addStretch();
    // `act` is a pointer to a member of this dialog, so one helper serves both accept and reject.
    const auto button = [&](const char* name, const QString& text, const char* icon, auto act) {
        auto* const made = Named(new TPButton, name);
        made->setText(text);
        made->setProperty("okCancelButton", true);
        made->setIconSize(adjustSz({22, 22}), false);
        made->setIcon(Icon(icon));
        connect(made, &QPushButton::clicked, this, act);
        last->addWidget(made);
        return made;
    };
    button("button_ok", tr("OK"), "TB_18_a", &TChangeLayoutWidget::accept)->setDefault(true);
    button("button_cancel", tr("Cancel"), "IKD_32_01_a", &TChangeLayoutWidget::reject);
    column->addSpacing(6);
    column->addLayout(last);
}

// Besides placing the tile, this enters it in `tiles`, which the selection code walks; a tile
// added to a row directly would never be marked or cleared.
void TChangeLayoutWidget::AddTile(QHBoxLayout* row, TChangeLayoutBaseWidget* tile) {
    row->addWidget(tile);
    tiles.append(tile);
    connect(tile, &TChangeLayoutBaseWidget::layoutSelected, this, &TChangeLayoutWidget::layoutSelected);
}

void TChangeLayoutWidget::constructUI() {
    const auto add = [this](QHBoxLayout* row, const QString& caption, const char* icon, TDesktopView view) {
        AddTile(row, new TChangeLayoutImageWidget(caption, icon, view, this));
    };
    if (IsPreview(viewAtOpening)) {
        add(topRow, tr("Preview + Cross + 3D"), "IK_14_01b", _PREVIEW_CROSS_3D);
        add(topRow, tr("Preview + Cross + Tangent"), "IK_15_01b", _PREVIEW_CROSS_TANGENT);
        bottomRow->parentWidget()->hide();
        return;
    }
    // Views with a cross-section, tangent or CPR part are offered only when this curve exists.
    // Without it there are four tiles in the top row and no bottom row; with it there are five in
    // each.
    const bool curve = form.Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, _CPR_DENTAL_OBJECT);
    add(topRow, tr("MPR"), "IK_01_01", _MPR_VIEW);
    add(topRow, tr("3D + MPR"), "IK_02_01", _MPR_3D_VIEW);
    add(topRow, tr("LARGE 3D + MPR"), "IK_08_01b", _MPR_3D_COMPACT_VIEW);
    // One tile stands for all full-screen views: four of them, or six with a curve.
    QMap<QString, TDesktopView> alone{{"3D", _3D_FULLSCREEN_VIEW},
                                      {"AXIAL", _AXIAL_FULLSCREEN_VIEW},
                                      {"CORONAL", _CORONAL_FULLSCREEN_VIEW},
                                      {"SAGITTAL", _SAGITTAL_FULLSCREEN_VIEW}};
    if (curve) alone["CPR"] = _CPR_FULLSCREEN_VIEW, alone["CROSS"] = _CROSS_FULLSCREEN_VIEW;
    AddTile(topRow, new TChangeLayoutImageButtonWidget(tr("Fullscreen"), "IK_03_01", alone, this));
    bottomRow->parentWidget()->setVisible(curve);
    if (!curve) return;
    add(topRow, tr("3D+3x1+CPR XRay"), "IK_17_01b", _3D_3x1_CPRRAYSUM);
    add(bottomRow, tr("3D + Cross + Axial"), "IK_09_01b", _3D_CROSS_AXIAL);
    add(bottomRow, tr("3D + Cross + CPR"), "IK_10_01b", _3D_CROSS_CPR);
    add(bottomRow, tr("3D + Cross + Tangent + Axial"), "IK_11_01b", _3D_CROSS_TANGENT_AXIAL);
    add(bottomRow, tr("3D + CPR + Cross + Tangent + Axial"), "IK_12_01b", _3D_CPR_CROSS_TANGENT_AXIAL);
    add(bottomRow, tr("3D + Axial + 5x1"), "IK_13_01b", _3D_AXIAL_5X1);
}

// A tile is marked if the view is among its types, so the full-screen tile lights up for each view
// it holds. A view that no tile offers leaves them all unmarked.
void TChangeLayoutWidget::selectCurrentLayoutType(TDesktopView view) {
    for (TChangeLayoutBaseWidget* const tile : qAsConst(tiles))
        tile->getTypes().contains(view) ? tile->select() : tile->deselect();
}

void TChangeLayoutWidget::layoutSelected(TDesktopView view) {
    for (TChangeLayoutBaseWidget* const tile : qAsConst(tiles)) tile->deselect();
    TLayoutManager& layout = *form.LayoutManager;
    // The cross-section grid is kept per desktop view, so it has to be stored while the old view
    // is still the current one.
    layout.StoreCrossSectionParams(layout.FindPresenterWindow(TImageType::CrossSection, true));
    layout.SetDesktopView(view);
}

// The chosen view is already on screen, so only the setting is written, keyed by the layout type's
// name. Each step of the work thus has its own standard view; the panel state isn't stored here.
void TChangeLayoutWidget::accept() {
    WriteIntegerSetting("DesktopViews", GetStringFromLayoutType(form.GetLayoutType()), form.GetDesktopView());
    QDialog::accept();
}

// Qt also calls this when Escape is pressed. Both values are set back even if nothing was changed.
void TChangeLayoutWidget::reject() {
    form.LayoutManager->SetWizardPanleVisility(pagesAtOpening);
    form.LayoutManager->SetDesktopView(viewAtOpening);
    QDialog::reject();
}
