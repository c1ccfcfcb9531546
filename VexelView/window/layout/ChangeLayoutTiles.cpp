/*
 * Draws the tiles of the layout chooser and turns a click or the space bar into a chosen view. The
 * base class keeps the picture and its state; a press or key calls Activate, which a subclass
 * answers with its one view or with a menu. Both ways end in handleSelected, which emits the
 * signal first and marks the tile afterwards.
 */
#include "VexelView/window/layout/ChangeLayoutTiles.h"

#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

TChangeLayoutBaseWidget::TChangeLayoutBaseWidget(const QString& name, QWidget* parent)
    : QWidget(parent), column(new QVBoxLayout(this)), icon(name), label_image(Named(new QLabel, "label_image")) {
    setObjectName("ChangeLayoutImageWidget");
    setProperty("layoutTile", true);
    // Makes Qt send the hover events that event() waits for; without it the picture wouldn't
    // change under the mouse.
    setAttribute(Qt::WA_Hover);
    // A subclass of QWidget paints no style sheet background without this.
    setAttribute(Qt::WA_StyledBackground);
    // Focus by Tab as well as by click, so that keyPressEvent gets the space bar.
    setFocusPolicy(Qt::StrongFocus);
    column->setContentsMargins(8, 8, 8, 8);
    column->setSpacing(10);
    label_image->setAlignment(Qt::AlignCenter);
    column->addWidget(label_image);
    ShowPicture();
}

void TChangeLayoutBaseWidget::ShowPicture() {
    // Selected goes before hovered: a chosen tile keeps its colour while the mouse passes over it.
    const auto colour = selected  ? &TColorScheme::ToolbarToggleColor
                        : hovered ? &TColorScheme::ToolbarHoverColor
                                  : &TColorScheme::AltTextColor;
    label_image->setPixmap(IconPixmap(icon, adjustSz({112, 76}), SchemeColor(colour)));
}

void TChangeLayoutBaseWidget::select() {
    selected = true;
    ShowPicture();
}
void TChangeLayoutBaseWidget::deselect() {
    selected = false;
    ShowPicture();
}

// The order holds only while the receiver is connected directly. A queued one would run after
// select() and clear the mark again.
void TChangeLayoutBaseWidget::handleSelected(TDesktopView view) {
    emit layoutSelected(view);  // whoever hears it deselects all tiles
    select();
}

bool TChangeLayoutBaseWidget::event(QEvent* event) {
    if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverLeave) {
        hovered = event->type() == QEvent::HoverEnter;
        ShowPicture();
    }
    // Hover events are passed on too, so QWidget still does its own part for them.
    return QWidget::event(event);
}

void TChangeLayoutBaseWidget::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Space)
        Activate();
    else
        QWidget::keyPressEvent(event);
}

TChangeLayoutImageWidget::TChangeLayoutImageWidget(const QString& caption, const QString& icon, TDesktopView shown,
                                                   QWidget* parent)
    : TChangeLayoutBaseWidget(icon, parent), view(shown) {
    auto* const label = new QLabel(caption);
    label->setAlignment(Qt::AlignHCenter | Qt::AlignTop);
    label->setWordWrap(true);
    // The stretch gives the caption all spare height, so the picture keeps its place at the top
    // however many lines the text wraps to.
    column->addWidget(label, 1);
}

TChangeLayoutImageButtonWidget::TChangeLayoutImageButtonWidget(const QString& caption, const QString& icon,
                                                               const QMap<QString, TDesktopView>& choices,
                                                               QWidget* parent)
    : TChangeLayoutBaseWidget(icon, parent), views(choices), button(new QToolButton) {
    button->setText(caption + QStringLiteral("  \u25BE"));
    // Focus stays with the tile, whose space bar opens the menu through Activate.
    button->setFocusPolicy(Qt::NoFocus);
    auto* const menu = new QMenu(button);
    // The map is sorted, so the menu lists its entries by caption and not in the order they were
    // given. The view is captured by value, since the iterator moves on.
    for (auto it = views.cbegin(); it != views.cend(); ++it)
        menu->addAction(it.key(), this, [this, view = it.value()] { handleSelected(view); });
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
    column->addWidget(button, 1, Qt::AlignHCenter | Qt::AlignTop);
}

void TChangeLayoutImageButtonWidget::Activate() {
    // Returns only when the menu is closed; a choice has reached handleSelected by way of its
    // action.
    button->showMenu();
}
