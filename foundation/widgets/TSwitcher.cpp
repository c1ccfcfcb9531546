/*
 * Paints a check box as a track with a round knob and leaves the checked state to QCheckBox. A
 * press toggles that state, and paintEvent reads it again to place and colour the knob. The size
 * methods and paintEvent share the caption font and rely on the same gaps and track width, so a
 * change to one needs the same change in the other.
 */
#include "foundation/widgets/TSwitcher.h"

#include <QMouseEvent>
#include <QPainter>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

QFont CaptionFont() {
    QFont font("Roboto Medium Regular");
    font.setPixelSize(adjustHeight(12));
    return font;
}

int TextWidth(const QString& text) {
    return QFontMetrics(CaptionFont()).horizontalAdvance(text);
}

struct Colours {
    QColor line, knob;
};

// Later choices win: first the colour scheme, then the "yarrelStyle" setting for the line, then
// partner style 1 for all three colours.
Colours ColoursOf(const TSwitcher& widget) {
    const QColor partnerBlue(18, 164, 222);
    QColor line = SchemeColor(widget.isEnabled() ? &TColorScheme::TextColor : &TColorScheme::DisabledColor);
    QColor toggled = SchemeColor(&TColorScheme::ToolbarToggleColor);
    QColor disabled = SchemeColor(&TColorScheme::DisabledColor);
    if (ReadIntegerSetting("MainSettings", "yarrelStyle", 0) != 0) {
        const QWidget* const parent = widget.parentWidget();
        // On a parent of the same blue the line turns white, as it would not show otherwise.
        line = parent && parent->palette().color(QPalette::Window) == partnerBlue ? QColor(Qt::white) : partnerBlue;
    }
    if (PartnerStyle() == 1) {
        line = disabled = Qt::black;
        toggled = Qt::white;
    }
    if (!widget.isEnabled()) return {line, disabled};
    // A partly checked box counts as on, here and in the knob's place in paintEvent.
    return {line, widget.checkState() != Qt::Unchecked ? toggled : line};
}

}  // namespace

TSwitcher::TSwitcher(SwitcherType type, QWidget* parent) : QCheckBox(parent), type(type) {
    // Lets a layout narrow the switch below its size hint, down to minimumSizeHint.
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
}

void TSwitcher::setType(SwitcherType newType) {
    type = newType;
    // Layouts keep the old size hint until they are told to ask again.
    updateGeometry();
}

QSize TSwitcher::calculateRequiredSize() const {
    int width = adjustWidth(40);
    // 42 is the left margin of 2, the track of 35 and the gap of 5. The 45 below has a gap on each
    // side of the track instead.
    if (type == TextSwitch) width = adjustWidth(42) + TextWidth(text());
    if (type == OnOffSwitch) width = adjustWidth(45) + TextWidth("OFF") + TextWidth("ON");
    return {width, adjustHeight(30)};
}

QSize TSwitcher::minimumSizeHint() const {
    const QSize whole = calculateRequiredSize();
    constexpr double Share = 0.6;  // lines break between words
    // At a scale of one, a text 100 wide gives a hint of 142 and a minimum of 42 + 60 = 102.
    return type == TextSwitch ? QSize(adjustWidth(42) + static_cast<int>(Share * TextWidth(text())), whole.height())
                              : whole;
}

void TSwitcher::mousePressEvent(QMouseEvent* event) {
    setFocus(Qt::MouseFocusReason);
    // Flips for any mouse button and emits toggled, not clicked. The base class doesn't see the
    // press, so the release doesn't flip the switch back.
    toggle();
    event->accept();
}

void TSwitcher::paintEvent(QPaintEvent*) {
    const Colours colours = ColoursOf(*this);
    const qreal gap = adjustWidth(5);
    const qreal trackWidth = adjustWidth(35);
    const qreal trackHeight = adjustHeight(20);
    const qreal left = type == OnOffSwitch ? TextWidth("OFF") + gap : adjustWidth(2);
    const QRectF track(left, (height() - trackHeight) / 2, trackWidth, trackHeight);

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(CaptionFont());
    painter.setPen(QPen(colours.line, 1.5));
    const auto caption = [&](qreal x, const QString& text) {
        painter.drawText(QRectF(x, 0, width() - x, height()), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap,
                         text);
    };
    if (type == OnOffSwitch) {
        caption(0, "OFF");
        caption(track.right() + gap, "ON");
    } else if (type == TextSwitch) {
        caption(track.right() + gap, text());
    }
    // Set after the captions are drawn, so focus changes the outline of the track and not the
    // words.
    if (hasFocus()) painter.setPen(QPen(SchemeColor(&TColorScheme::ToolbarToggleColor), 2));
    painter.drawRoundedRect(track, trackHeight / 2, trackHeight / 2);

    const qreal radius = 0.34 * trackHeight;
    const qreal inset = trackHeight / 2;
    // At a scale of one a plain switch has its track from 2 to 37, so the knob's centre is at 12
    // when off and at 27 when on.
    const qreal x = checkState() != Qt::Unchecked ? track.right() - inset : track.left() + inset;
    painter.setPen(Qt::NoPen);
    painter.setBrush(colours.knob);
    painter.drawEllipse(QPointF(x, height() / 2.0), radius, radius);
}
