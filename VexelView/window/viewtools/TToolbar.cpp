/*
 * Floats a strip of buttons over the top left corner of a view. Derived toolbars add their buttons
 * and call FitToButtons() after labels or visibility change, which lays the buttons out in rows
 * and sizes the strip. An event filter on the view makes the strip nearly opaque when the pointer
 * enters and faint when it leaves, and works the opacity out again on a resize.
 */
#include "VexelView/window/viewtools/TToolbar.h"

#include <QEvent>
#include <QGraphicsOpacityEffect>

#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

static constexpr int Height = 26, Inset = 2;

TToolbar::TToolbar(TMainForm& owner, TPresenterWindow& parent) : QWidget(&parent), form(owner), window(parent) {
    setObjectName("viewToolbar");
    setAttribute(Qt::WA_StyledBackground);
    // Views are dark in every theme.
    setStyleSheet(
        "#viewToolbar { background-color: rgba(13, 17, 23, 55%); border-radius: 3px; }"
        "#viewToolbar QToolButton { color: rgb(205, 216, 229); }");
    // Has to be set before the next call, as moreTransparent() works on graphicsEffect(). The
    // widget owns the effect.
    setGraphicsEffect(new QGraphicsOpacityEffect);
    moreTransparent(true);
    window.installEventFilter(this);
}

xViewWidgetBase* TToolbar::MainView() const {
    return window.MainWidget();
}

void TToolbar::moreTransparent(bool more) {
    // Kept so that a resize can apply the present state again. At rest, a strip 300 wide vanishes
    // in a view 500 wide, as it takes more than half, but stays at 0.6 in one of 600.
    faint = more;
    // In a small view it would lie on what the clinician looks at.
    const double resting = 2 * width() > window.width() ? 0 : 0.6;
    static_cast<QGraphicsOpacityEffect*>(graphicsEffect())->setOpacity(more ? resting : 0.95);
}

bool TToolbar::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) moreTransparent(faint);
    if (event->type() == QEvent::Enter || event->type() == QEvent::Leave)
        moreTransparent(event->type() == QEvent::Leave);
    // The event is only observed; the view still receives it.
    return QWidget::eventFilter(watched, event);
}

TButton* TToolbar::AddButton(const QString& icon, const QString& hint) {
    auto* const button = new TButton(icon, icon, this);
    button->setProperty("viewerIconButton", true);
    button->setHintText(hint);
    button->setToolButtonStyle(Qt::ToolButtonIconOnly);
    button->setIconSize(adjustSz({Height - 6, Height - 6}));
    button->setIconStandard();
    button->setFixedSize(adjustSz({Height, Height}));
    button->setFocusPolicy(Qt::TabFocus);
    connect(button, &TButton::buttonEnterSignal, &form, &TMainForm::InfoChangeOnButtonEnter);
    buttons.append(button);
    return button;
}

TButton* TToolbar::AddTextButton(const QString& text, const QString& hint) {
    auto* const button = new TButton(this);
    button->setProperty("viewerTextButton", true);
    button->setText(text);
    button->setHintText(hint);
    button->setToolButtonStyle(Qt::ToolButtonTextOnly);
    button->setFixedHeight(adjustHeight(Height));
    button->setFocusPolicy(Qt::TabFocus);
    buttons.append(button);
    return button;
}

void TToolbar::FitToButtons() {
    constexpr int gap = 1, between = 6;
    const int height = adjustHeight(Height), room = window.width() - 2 * Inset;
    int x = 0, y = 0, width = 0;
    for (int i = 0; i < buttons.size(); ++i) {
        // Comes before the test for hidden buttons, so the space between groups stays even if the
        // first button of a group is hidden.
        if (groups.contains(i) && x > 0) x += between;
        // isHidden() asks for the button's own state; isVisible() would be false for every button
        // while the strip itself is hidden.
        if (buttons[i]->isHidden()) continue;
        // Unscaled, a view 400 wide has room for 396: a button 26 wide at x 380 would end at 406,
        // so it starts the next row at y 27. The first button of a row stays there even if it is
        // wider than the room.
        if (x > 0 && x + buttons[i]->width() > room) x = 0, y += height + gap;
        buttons[i]->move(x, y);
        x += buttons[i]->width() + gap;
        width = std::max(width, x);
    }
    const QRect place(Inset, Inset, width, y + height);
    if (place == geometry()) return;
    setGeometry(place);
    // The opacity at rest depends on the width, which may just have changed.
    moreTransparent(faint);
}

bool TToolbar::IsOneRow() const {
    return height() <= adjustHeight(Height);
}
