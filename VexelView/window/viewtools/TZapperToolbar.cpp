/*
 * A vertical slider fills the toolbar and is there only while the toolbar isn't faint; values set
 * from code go to it with its signals blocked.
 */
#include "VexelView/window/viewtools/TZapperToolbar.h"

#include <QHBoxLayout>
#include <QSignalBlocker>

#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnimSliders.h"

TZapperToolbar::TZapperToolbar(TMainForm& owner, TPresenterWindow& window, const QString& hint)
    : TToolbar(owner, window), slider(new TAnimSlider(this)) {
    slider->setOrientation(Qt::Vertical);
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setToolTip(hint);
    setStyleSheet({});
    auto* const whole = new QHBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->addWidget(slider);
    moreTransparent(true);
}

void TZapperToolbar::moreTransparent(bool more) {
    // A slider in every view would be noise while the hand is elsewhere.
    TToolbar::moreTransparent(more);
    slider->setVisible(!more);
}

void TZapperToolbar::ShowValue(int least, int value, int most) {
    // Blocked before the range too: setRange moves a value that falls outside, say from 80 to 50
    // when the most becomes 50, and would report that as a change.
    const QSignalBlocker quiet(slider);
    slider->setRange(least, most);
    if (slider->value() != value) slider->setValue(value);
}

void TZapperToolbar::enterEvent(QEvent*) {
    form.ShowInfo(slider->toolTip());
}
