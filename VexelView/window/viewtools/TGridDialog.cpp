/*
 * Edits the grid settings that the views share, while they are in use. An edit goes through
 * Change() into GridLines at once, so the dialog holds no pending values; m_before is the copy
 * from its construction that reject() puts back. accept() writes colour, spacing and thickness to
 * the stored settings, and ReadSettings() takes them up again when the menu turns the grid on.
 */
#include "VexelView/window/viewtools/TGridDialog.h"

#include <QColorDialog>
#include <QFormLayout>
#include <QMenu>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TButton.h"

// Copies the settings, lets `change` alter the copy and sets it as a whole, so fields that
// `change` does not touch keep their values.
template <class F>
static void Change(F&& change) {
    GridLines::Settings grid = GridLines::GetSettings();
    change(grid);
    GridLines::SetSettings(grid);
}

TGridDialog::TGridDialog(QWidget* parent) : QDialog(parent) {
    setObjectName("GridDialog");
    setWindowTitle(tr("Grid settings"));
    auto* const form = new QFormLayout(this);
    auto* const spacing = new NumberBox;
    spacing->setObjectName("sbSpacing");
    spacing->setRange(0.5, 100);
    // Set before the signal is connected, so that filling the box does not write the settings.
    spacing->setValue(m_before.Spacing);
    form->addRow(tr("Spacing (mm)"), spacing);
    connect(spacing, qOverload<double>(&QDoubleSpinBox::valueChanged), this,
            [](double value) { Change([value](GridLines::Settings& grid) { grid.Spacing = value; }); });
    auto* const thickness = new WholeNumberBox;
    thickness->setObjectName("sbThick");
    thickness->setRange(1, 10);
    thickness->setValue(m_before.Thickness);
    form->addRow(tr("Thickness"), thickness);
    connect(thickness, qOverload<int>(&QSpinBox::valueChanged), this,
            [](int value) { Change([value](GridLines::Settings& grid) { grid.Thickness = value; }); });
    auto* const color = new TButton(this);
    color->setObjectName("btnColor");
    color->setFixedSize(32, 32);
    color->setColorToButton(m_before.Color);
    form->addRow(tr("Color"), color);
    connect(color, &TButton::clicked, this, [this, color] {
        QColor chosen = QColorDialog::getColor(color->getColor(), this);
        if (!chosen.isValid()) return;
        // The colour dialog is opened without an alpha channel, so the transparency that the grid
        // had is put back.
        chosen.setAlpha(m_before.Color.alpha());
        color->setColorToButton(chosen);
        Change([&](GridLines::Settings& grid) { grid.Color = chosen; });
    });
    form->addRow(AnswerButtons(*this));
    // Edits would go unseen on a hidden grid. m_before was copied earlier, so cancelling hides the
    // grid again.
    Change([](GridLines::Settings& grid) { grid.Visible = true; });
}

/// What the user has kept.
static void ReadSettings(GridLines::Settings& grid) {
    const int alpha = grid.Color.alpha();
    grid.Color = ReadColorSetting("Grid", "Color", grid.Color);
    grid.Color.setAlpha(alpha);
    grid.Spacing = ReadFloatSetting("Grid", "Spacing", grid.Spacing);
    grid.Thickness = static_cast<int>(ReadFloatSetting("Grid", "Thickness", grid.Thickness));
}

void TGridDialog::FillMenu(QMenu& menu, const std::function<QVector3D()>& middle) {
    menu.addAction(tr("Toggle Grid Visibility"), &menu, [] {
        Change([](GridLines::Settings& grid) {
            grid.Visible = !grid.Visible;
            if (grid.Visible) ReadSettings(grid);
        });
    });
    QAction* const lock = menu.addAction(tr("Lock Grid Position"));
    lock->setCheckable(true);
    connect(lock, &QAction::triggered, &menu, [middle](bool locked) {
        Change([&](GridLines::Settings& grid) {
            grid.FollowRendererCenterPoint = !locked;
            // A locked grid stays at the point where the view looked at the moment of locking.
            if (locked) grid.Origin = middle();
        });
    });
    // The lock is a shared setting that another menu may have changed, so the tick is read as this
    // menu opens.
    connect(&menu, &QMenu::aboutToShow, lock,
            [lock] { lock->setChecked(!GridLines::GetSettings().FollowRendererCenterPoint); });
    menu.addSeparator();
    menu.addAction(tr("Properties ..."), &menu, [&menu] { TGridDialog(menu.window()).exec(); });
}

void TGridDialog::accept() {
    const GridLines::Settings& grid = GridLines::GetSettings();
    WriteColorSetting("Grid", "Color", grid.Color);
    WriteFloatSetting("Grid", "Spacing", grid.Spacing);
    WriteFloatSetting("Grid", "Thickness", grid.Thickness);
    QDialog::accept();
}

// Escape and closing the window also end here, so they undo the edits as well.
void TGridDialog::reject() {
    GridLines::SetSettings(m_before);
    QDialog::reject();
}
