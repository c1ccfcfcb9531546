/*
 * Shows short lines, with or without icons, in the lower right corner of a view, and places itself
 * there by hand. Texts arrive through ShowStatusInfo, Fill turns them into rows and updateGeo fits
 * the box to them. The member shown holds the current text; empty means the legend, or an empty
 * box where there is no legend. The box filters the events of its parent, to follow its size, and
 * of the button being explained, to notice when to stop. MoveTo therefore has to carry the filter
 * from one parent to the next.
 */
#include "VexelView/window/toolbar/THintWidget.h"

#include <QEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

THintWidget::THintWidget(QWidget* parent) : QWidget(parent), lines(new QVBoxLayout(this)) {
    setObjectName("hintWidget");
    // Without this a subclass of QWidget does not paint the background from its style sheet.
    setAttribute(Qt::WA_StyledBackground);
    setAttribute(Qt::WA_TransparentForMouseEvents);  // the view below keeps its mouse
    setStyleSheet("#hintWidget { background-color: rgba(13, 17, 23, 60%); border-radius: 4px; }");
    lines->setContentsMargins(8, 5, 10, 5);
    lines->setSpacing(1);
    expiry.setSingleShot(true);
    // The box may have moved to a view with a legend since the timer started; the text then stays.
    expiry.callOnTimeout([this] {
        if (!hasLegend) restoreDefaultText();
    });
    restoreDefaultText();
}

void THintWidget::Fill(const QList<std::pair<QString, QString>>& rows) {
    // Taking an item out of the layout leaves both the item and its widget to the caller, so both
    // are deleted.
    while (QLayoutItem* const item = lines->takeAt(0)) {
        delete item->widget();
        delete item;
    }
    for (const auto& [icon, text] : rows) {
        auto* const row = new QWidget;
        auto* const layout = new QHBoxLayout(row);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(6);
        if (!icon.isEmpty()) {
            auto* const picture = new QLabel;
            picture->setPixmap(IconPixmap(icon, adjustSz({18, 18}), QColor(205, 216, 229)));
            layout->addWidget(picture);
        }
        auto* const label = new QLabel(text);
        label->setStyleSheet("color: rgb(225, 230, 235);");
        layout->addWidget(label, 1);
        lines->addWidget(row);
    }
    updateGeo();
}

void THintWidget::restoreDefaultText() {
    shown.clear();
    // No rows make the box zero in size, which hides it in effect.
    if (!hasLegend) return Fill({});
    Fill({{"IKD_32_08_a", tr("Left Button = Rotate")},
          {"IKD_32_10_a", tr("Right Button = Zoom")},
          {"IKD_32_09_a", tr("Middle Button = Pan")},
          {"IKD_32_08_a", tr("Left Click = Find point in 2D")},
          {"IKD_32_09_a", tr("Middle Click = Set Center")}});
}

void THintWidget::ShowStatusInfo(const QString& text) {
    constexpr int timeToRead = 10'000;
    // Started before the comparison below, so a text that is reported again stays for ten seconds
    // after its last report.
    if (!hasLegend) expiry.start(timeToRead);
    // Views report the same text with every move of the mouse.
    if (text == shown) return;
    shown = text;
    QList<std::pair<QString, QString>> rows;
    // Each ", " begins a new row: "Click a point, Esc = Cancel" gives two.
    for (const QString& part : text.split(", ", Qt::SkipEmptyParts)) rows.append({QString(), part.trimmed()});
    Fill(rows);
}

void THintWidget::ExplainButton(QWidget* button) {
    // When the mouse goes straight from one button to the next, the box shows the first one's tip.
    // Keeping before as it is then saves the text from before both.
    if (explained)
        explained->removeEventFilter(this);
    else
        before = shown;
    explained = button;
    button->installEventFilter(this);
    ShowStatusInfo(button->toolTip());
}

void THintWidget::ShowHUInfo(const QString& text) {
    if (!text.isEmpty()) ShowStatusInfo(text);
}

// Measures the labels against the parent, then puts the box 6 pixels plus the padding from the
// right and lower edges. In a parent 800 wide, a box of 200 without padding starts at 594.
void THintWidget::updateGeo() {
    if (!parentWidget()) return;
    // Long sentences wrap where the view is small.
    const int room = std::max(80, parentWidget()->width() - 40);
    for (QLabel* const label : findChildren<QLabel*>()) {
        const bool wraps = label->fontMetrics().horizontalAdvance(label->text()) > room;
        // event() calls this method on each layout request, and setting the wrap unconditionally
        // would post another one.
        if (label->wordWrap() != wraps) label->setWordWrap(wraps);  // it lays out anew each time
        label->setMinimumWidth(wraps ? room : 0);
    }
    QSize size = lines->isEmpty() ? QSize(0, 0) : sizeHint();
    // The height of wrapped text depends on the width actually given, which sizeHint() does not
    // take into account.
    if (lines->hasHeightForWidth()) size.setHeight(lines->totalHeightForWidth(size.width()));
    setGeometry(parentWidget()->width() - size.width() - rightPadding - 6,
                parentWidget()->height() - size.height() - lowerPadding - 6, size.width(), size.height());
}

void THintWidget::MoveTo(QWidget* window, bool legend) {
    // exchange stores the new value first, because restoreDefaultText reads hasLegend. A text on
    // show is not replaced.
    if (std::exchange(hasLegend, legend) != legend && shown.isEmpty()) restoreDefaultText();
    if (window && window != parentWidget()) {
        // This has to come before setParent, after which parentWidget() is already the new window.
        if (parentWidget()) parentWidget()->removeEventFilter(this);
        setParent(window);
        window->installEventFilter(this);
    }
    // Null hides the box. For a new parent the call is needed too, as setParent hides a widget.
    setVisible(window);
    if (!window) return;
    updateGeo();
    raise();
}

void THintWidget::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    updateGeo();
}

bool THintWidget::event(QEvent* event) {
    const bool used = QWidget::event(event);
    if (event->type() == QEvent::LayoutRequest) updateGeo();  // its new window may have another font
    return used;
}

bool THintWidget::eventFilter(QObject* watched, QEvent* event) {
    // A button that opens a dialog never hears that the mouse left it.
    const QEvent::Type type = event->type();
    if (watched == explained && (type == QEvent::Leave || type == QEvent::Hide || type == QEvent::MouseButtonRelease)) {
        // The old text comes back only if the box still shows the button's tip; a message that
        // arrived meanwhile stays.
        const bool untouched = shown == explained->toolTip();
        explained->removeEventFilter(this);
        explained = nullptr;
        if (untouched) before.isEmpty() ? restoreDefaultText() : ShowStatusInfo(before);
    }
    if (watched == parentWidget() && type == QEvent::Resize) updateGeo();
    return QWidget::eventFilter(watched, event);
}
