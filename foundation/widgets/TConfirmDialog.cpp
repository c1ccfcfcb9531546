/*
 * Runs a frameless modal dialog and remembers which button was clicked. Buttons are wired first,
 * through setIcons or addButton, and both use Prepare to store the answer in chosenButton. The
 * exec methods then work out a size and end in execDialog, which blocks until the dialog closes.
 * The caller reads chosenButton afterwards; it is not reset between runs.
 */
#include "foundation/widgets/TConfirmDialog.h"

#include <QApplication>
#include <QLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/xBackgroundOverlay.h"

bool globalCommandLineLift = false;

TConfirmDialog::TConfirmDialog(QWidget* parent, Qt::WindowFlags flags) : QDialog(parent, flags) {
    setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint);
}

void TConfirmDialog::Prepare(QAbstractButton* button, const QIcon& icon, QSize iconSize,
                             QMessageBox::StandardButton answer) {
    // Icon setters are not virtual in QAbstractButton, so a call through the base pointer would
    // miss those of TPButton.
    if (auto* const own = dynamic_cast<TPButton*>(button)) {
        own->setIcon(icon);
        own->setIconSize(adjustSz(iconSize), false);
    } else {
        button->setIcon(icon);
        button->setIconSize(adjustSz(iconSize));
    }
    connect(button, &QAbstractButton::clicked, this, [this, answer] { chosenButton = answer; });
}

void TConfirmDialog::setIcons(QAbstractButton* yes, QAbstractButton* no, QAbstractButton* close) {
    const QIcon cross = Icon("/../Resources/32x32/IKD_32_01_a.png");
    if (yes) Prepare(yes, Icon("/../Resources/32x32/TB_18_a.png"), {22, 22}, QMessageBox::Yes);
    if (no) Prepare(no, cross, {22, 22}, QMessageBox::No);
    if (!close) return;
    close->setText({});
    // The visible text is gone, so screen readers need a name.
    close->setAccessibleName(tr("Close"));
    Prepare(close, cross, {26, 26}, QMessageBox::No);
    // Follows Prepare, because it reads the scaled icon size set there.
    close->setFixedSize(close->iconSize());
}

void TConfirmDialog::addButton(QAbstractButton* button, QMessageBox::StandardButton answer, const QString& text,
                               const QString& iconFile) {
    button->setText(text);
    button->setProperty("okCancelButton", true);
    // Connected before accept: slots run in the order of connection, so the answer is stored
    // before the dialog closes.
    Prepare(button, Icon(iconFile), {22, 22}, answer);
    connect(button, &QAbstractButton::clicked, this, &QDialog::accept);
}

int TConfirmDialog::execDialog(int width, int height) {
    QWidget* const behind = parentWidget() ? parentWidget() : QApplication::activeWindow();
    // Held in a variable so that the dimming lasts until exec returns.
    const auto dimmed = xBackgroundOverlay::ShowScoped(behind ? behind->window() : nullptr, 0.5);
    setFileStylesheet("settings_stylesheet.txt", this);
    setFixedSize(adjustSz({width, height}));
    raise();
    return exec();
}

int TConfirmDialog::execTextDialog(int width, int height) {
    setFileStylesheet("settings_stylesheet.txt", this);
    // Style sheet fonts count only after polishing, and the height below depends on them.
    ensurePolished();
    for (QWidget* child : findChildren<QWidget*>()) child->ensurePolished();
    layout()->invalidate();
    // The height grows unscaled, since execDialog scales it again. At scale 1 a height of 100 with
    // 110 needed goes over 104 and 108 to 112.
    const int needed = layout()->totalHeightForWidth(adjustWidth(width));
    while (adjustHeight(height) < needed) height += 4;
    return execDialog(width, height);
}

QSize TConfirmDialog::calcContentDialogSize(int width, int height) {
    if (layout()) layout()->setSizeConstraint(QLayout::SetFixedSize);
    adjustSize();
    // Takes the larger value in each direction: a hint of 300 by 180 with 320 by 100 asked gives
    // 320 by 180.
    return sizeHint().expandedTo({width, height});
}

int TConfirmDialog::execContentDialog(int width, int height) {
    const QSize size = calcContentDialogSize(width, height);
    return execDialog(size.width(), size.height());
}

void TConfirmDialog::showEvent(QShowEvent* event) {
    // Listeners run before the dialog is placed, so they can still change it.
    emit dialogShowEvent();
    QDialog::showEvent(event);  // places it over its parent
    if (globalCommandLineLift) move(x(), y() - 100);
}
