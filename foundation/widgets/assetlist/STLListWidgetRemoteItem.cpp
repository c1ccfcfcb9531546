/*
 * Builds one row's widget from a label, a progress bar and a button, and keeps its look in step
 * with its state. Clicks and hovering are only reported by signals; the marks for hovered and
 * selected are set from outside. A change of either goes through UpdateStyleState, which polishes
 * the widgets and then draws icon and text in the new colours.
 */
#include "foundation/widgets/assetlist/STLListWidgetRemoteItem.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QStyle>
#include <QToolButton>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

STLListWidgetRemoteItem::STLListWidgetRemoteItem(const QString& name, QWidget* parent, TIcon icon)
    : QWidget(parent),
      name(name),
      displayedText(QString(name).remove(".zip")),
      icon(icon),
      label(Named(new QLabel(this), "label")),
      progressBar(Named(new QProgressBar(this), "progressBar")),
      button(Named(new QToolButton(this), "toolButton")) {
    setObjectName("STLWidgetRemoteEntry");
    // A QWidget subclass paints no style sheet background without this.
    setAttribute(Qt::WA_StyledBackground);
    auto* const row = Named(new QHBoxLayout(this), "horizontalLayout");
    row->setContentsMargins(9, 0, 12, 0);
    row->addWidget(label);
    row->addWidget(progressBar);
    row->addWidget(button);

    label->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    progressBar->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    progressBar->setFixedHeight(8);
    progressBar->setMaximum(100);
    progressBar->setValue(0);
    progressBar->setTextVisible(false);
    progressBar->hide();

    const QSize iconSize = adjustSz({18, 18});
    button->setFixedSize(icon == NoIcon ? QSize(0, iconSize.height()) : iconSize);
    button->setIconSize(iconSize);
    // The list has keys for it; a stop for each row would hide what comes after the list.
    button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QToolButton::clicked, this, [this] {
        // Disabled at once, so that a second click does nothing. The same signal serves Delete;
        // STLListWidget::OnButton tells the kinds apart.
        button->setEnabled(false);
        UpdateIcon();
        // The constructor's parameter hides the member of the same name, and it is gone by the
        // time of a click.
        emit downloadClicked(this->name);
    });
    UpdateStyleState();
}

void STLListWidgetRemoteItem::setProgress(float progress) {
    button->hide();
    progressBar->show();
    // Cut, not rounded: 0.456 shows as 45. Values outside 0 to 1 end at 0 or 100.
    progressBar->setValue(static_cast<int>(std::clamp(progress, 0.0f, 1.0f) * 100));
}

void STLListWidgetRemoteItem::hideButton() {
    button->hide();
}

void STLListWidgetRemoteItem::pressButton() {
    // isHidden tells whether the button itself was hidden, as setProgress does, so an entry that
    // isn't on the screen yet can still be pressed. click() does nothing on a disabled button.
    if (icon != NoIcon && !button->isHidden()) button->click();
}

void STLListWidgetRemoteItem::BoldSearchedSubstrings(std::vector<uint8_t> positions) {
    boldedPositions = std::move(positions);
    UpdateDisplayedText();
}

void STLListWidgetRemoteItem::SetHovered(bool on) {
    // The list sets the state of every entry at each change, so entries that stay as they are must
    // not be polished again.
    if (hovered == on) return;
    hovered = on;
    UpdateStyleState();
}

void STLListWidgetRemoteItem::SetSelected(bool on) {
    if (selected == on) return;
    selected = on;
    UpdateStyleState();
}

void STLListWidgetRemoteItem::UpdateStyleState() {
    for (QWidget* widget : {static_cast<QWidget*>(this), static_cast<QWidget*>(label), static_cast<QWidget*>(button)}) {
        widget->setProperty("hovered", hovered);
        widget->setProperty("selected", selected);
        // Style sheet selectors on the two properties are looked up again only when the widget is
        // polished.
        widget->style()->unpolish(widget);
        widget->style()->polish(widget);
    }
    // Comes after polishing, as icon and text take their colour from the label's palette, which
    // the sheet can change.
    UpdateIcon();
    UpdateDisplayedText();
    update();
}

/// The letters that were searched for stand out among fainter ones.
void STLListWidgetRemoteItem::UpdateDisplayedText() {
    if (boldedPositions.empty()) {
        label->setTextFormat(Qt::PlainText);
        label->setText(displayedText);
        return;
    }
    const QColor colour = label->palette().color(QPalette::WindowText);
    const QString faint = QString("<span style=\"color:rgba(%1, %2, %3, 0.7);\">")
                              .arg(colour.red())
                              .arg(colour.green())
                              .arg(colour.blue());
    QString text;
    int next = 0;
    for (const int at : boldedPositions) {
        // For "my-ab" with positions 3 and 4, "my-" becomes faint, "a" and "b" bold. A position
        // below next has been passed already.
        if (at < next || at >= displayedText.size()) continue;
        text += faint + displayedText.mid(next, at - next).toHtmlEscaped() + "</span><b>" +
                displayedText.mid(at, 1).toHtmlEscaped() + "</b>";
        next = at + 1;
    }
    label->setTextFormat(Qt::RichText);
    label->setText(text + faint + displayedText.mid(next).toHtmlEscaped() + "</span>");
}

void STLListWidgetRemoteItem::UpdateIcon() {
    if (icon == NoIcon) return;
    const QColor colour =
        button->isEnabled() ? label->palette().color(QPalette::WindowText) : SchemeColor(&TColorScheme::DisabledColor);
    const QPixmap picture = IconPixmap(icon == Delete ? "TB_19_a" : "ik_cloud", button->iconSize(), colour);
    QIcon shown(picture);
    // Without a picture for this mode Qt would make a grey one of its own.
    shown.addPixmap(picture, QIcon::Disabled);
    button->setIcon(shown);
}

void STLListWidgetRemoteItem::changeEvent(QEvent* event) {
    QWidget::changeEvent(event);
    if (event->type() != QEvent::EnabledChange) return;
    UpdateIcon();
    UpdateDisplayedText();
}
void STLListWidgetRemoteItem::enterEvent(QEvent* event) {
    QWidget::enterEvent(event);
    emit hoverChanged(this, true);
}
void STLListWidgetRemoteItem::leaveEvent(QEvent* event) {
    QWidget::leaveEvent(event);
    emit hoverChanged(this, false);
}
