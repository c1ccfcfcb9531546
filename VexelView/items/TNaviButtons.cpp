/*
 * Lays a cross of buttons over a view, around a centre, with a slider for the rotation and its
 * angle below. Follow takes the mouse's position and opens the cross near the centre, keeps it
 * while the mouse is in a wider area, and closes it on leaving or on a change of view. A set
 * m_view means that it is open. The widgets are kept when it closes and move to the next view.
 * What the user does goes out as signals; the item itself isn't touched here.
 */
#include "VexelView/items/TNaviButtons.h"

#include <QCursor>
#include <QFontMetrics>
#include <QToolButton>
#include <cmath>

#include "foundation/widgets/AnimSliders.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TLineEdit.h"

static constexpr int Size = 26, Gap = 15, SliderHeight = 20, Margin = 10;

// The index of a row is the number that naviButtonSignal sends. The size buttons have to stay in
// front, as Follow tells them from the arrows by their index.
static const struct {
    const char *Name, *Icon, *Hint;
    int Column, Row;  // around the centre
} kButtons[] = {
    {"enlargeButton", "ik_add", QT_TRANSLATE_NOOP("TNaviButtons", "Next Size"), -1, -1},
    {"shrinkButton", "ik_remove", QT_TRANSLATE_NOOP("TNaviButtons", "Previous Size"), 1, -1},
    {"downButton", "ik_d_arrow", QT_TRANSLATE_NOOP("TNaviButtons", "Move Object Down"), 0, 1},
    {"upButton", "ik_u_arrow", QT_TRANSLATE_NOOP("TNaviButtons", "Move Object Up"), 0, -1},
    {"leftButton", "ik_arrow", QT_TRANSLATE_NOOP("TNaviButtons", "Move Object Left"), -1, 0},
    {"rightButton", "ik_r_arrow", QT_TRANSLATE_NOOP("TNaviButtons", "Move Object Right"), 1, 0},
};

TNaviButtons::~TNaviButtons() {
    // A click may have led here: its button has to outlive it.
    const auto discard = [](QWidget* widget) {
        if (!widget) return;
        widget->hide();
        widget->deleteLater();
    };
    for (const auto& button : m_buttons) discard(button);
    discard(m_slider);
    discard(m_angle);
}

void TNaviButtons::Create(QWidget& view) {
    for (std::size_t i = 0; i < m_buttons.size(); ++i) {
        // Makes only what is null, so it can run at every opening. The view is just the first
        // parent; Follow hands the widgets on to others.
        if (m_buttons[i]) continue;
        auto* const button = new QToolButton(&view);
        m_buttons[i] = button;
        button->setObjectName(kButtons[i].Name);
        button->setIcon(IconPixmap(kButtons[i].Icon, {Size, Size}));
        button->setStyleSheet(
            "QToolButton {background-color: rgba(41, 110, 179, 40%); border: 0px; padding: 0px;}"
            "QToolButton:hover {background-color: rgba(41, 110, 179, 90%);}");
        button->setIconSize({Size, Size});
        button->setFocusPolicy(Qt::NoFocus);
        button->setToolTip(tr(kButtons[i].Hint));
        connect(button, &QToolButton::clicked, this, [this, button, i] {
            // A receiver may delete this object. The guard is then null and no member is touched,
            // while the button lives on until the event loop deletes it.
            const QPointer<TNaviButtons> self = this;
            emit naviButtonSignal(int(i));
            // The cross went with the item; the next click should do the same again.
            if (self && self->IsOpen()) QCursor::setPos(button->mapToGlobal(button->rect().center()));
        });
    }
    if (!m_slider) {
        m_slider = Named(new TAnimSlider(&view), "rotationSlider");
        m_slider->setOrientation(Qt::Horizontal);
        m_slider->setRange(-180, 180);
        m_slider->setPageStep(1);
        m_slider->setFocusPolicy(Qt::NoFocus);
        m_slider->setStyleSheet(
            "QSlider {background: transparent;}"
            "QSlider::groove:horizontal {background: rgba(205, 205, 205, 180); height: 10px;}"
            "QSlider::sub-page:horizontal {background: rgba(41, 110, 179, 230); height: 10px;}"
            "QSlider::add-page:horizontal {background: rgba(120, 120, 120, 160); height: 10px;}"
            "QSlider::handle:horizontal {background: rgba(235, 245, 255, 245); border: 1px solid rgba(28, 66, 110, "
            "220); width: 8px; margin: -1px 0px;}");
        connect(m_slider, &QSlider::sliderPressed, this, &TNaviButtons::naviRotatePressed);
        connect(m_slider, &QSlider::sliderReleased, this, &TNaviButtons::naviRotateReleased);
        connect(m_slider, &QSlider::sliderMoved, this, [this](int degrees) {
            const QString text = QString::number(degrees) + QChar(0xb0);
            // The text is the memory of the last angle: after setCurrentRotation has written 30, a
            // move to 30 sends nothing and one to 31 does.
            if (text == m_angle->text()) return;  // the slider tells some moves twice
            m_angle->setText(text);
            emit naviRotationSignal(degrees);
        });
    }
    if (!m_angle) {
        m_angle = Named(new TLineEdit(&view), "angleEdit");
        m_angle->setReadOnly(true);
        m_angle->setFocusPolicy(Qt::NoFocus);
        m_angle->setAttribute(Qt::WA_TransparentForMouseEvents);
        QFont font = m_angle->font();
        font.setPixelSize(13);
        m_angle->setFont(font);
        // The style makes the ordinary text transparent; what is seen comes from the outline and
        // its fill colour set below.
        m_angle->setStyleSheet(
            "TLineEdit {color: transparent; background: transparent; border: 0px; padding: 0px 4px;}");
        m_angle->SetTextOutlineEnabled(true);
        m_angle->SetTextOutlineColor(Qt::black);
        m_angle->SetTextOutlineWidth(2);
        m_angle->SetTextOutlineFillColor(QColor(235, 245, 255));
    }
}

/// Where the mouse keeps the cross open, or opens it.
QRect TNaviButtons::Area(QPointF centre) const {
    // Closed, the mouse must come within 13 pixels of the centre. Open, it may go 15 + 26 + 10 =
    // 51 away, and 20 more downwards when there is a slider, so the cross doesn't flicker at its
    // edge.
    const int reach = m_view ? Gap + Size + Margin : Size / 2;
    const QRect area(centre.toPoint() - QPoint(reach, reach), QSize(2 * reach, 2 * reach));
    return m_view && m_extras.Rotation ? area.adjusted(0, 0, 0, SliderHeight) : area;
}

void TNaviButtons::Follow(QWidget& view, QPoint mouse, QPointF centre, Extras extras, double degrees) {
    // Closing comes first because it clears m_view: the new view is then tested with the small
    // area, not the wide one.
    if (m_view != &view) hideNaviButtons();
    if (!Area(centre).contains(mouse)) return hideNaviButtons();
    // While the cross is open, a call changes neither place, angle nor extras; MoveTo and
    // setCurrentRotation do that for the first two.
    if (m_view) return;
    m_view = &view;
    m_extras = extras;
    Create(view);
    setCurrentRotation(degrees);
    const auto show = [&](QWidget* widget, bool on) {
        // Qt hides a widget when its parent changes, so it has to be shown after this.
        if (widget->parentWidget() != &view) widget->setParent(&view);
        widget->setVisible(on);
        widget->raise();
    };
    for (int i = 0; i < int(m_buttons.size()); ++i) show(m_buttons[i], i > Shrink || extras.Sizes);
    show(m_slider, extras.Rotation);
    show(m_angle, extras.Rotation);
    Place(centre);
}

void TNaviButtons::MoveTo(const QWidget& view, QPointF centre) {
    if (m_view == &view) Place(centre);
}

void TNaviButtons::Place(QPointF centre) {
    // Gives the left or top edge of a button. Around 100, side -1 starts at 59, 0 at 87 and 1 at
    // 115; the last ends at 141, which makes the slider 82 wide.
    const auto start = [](double middle, int side) {
        return int(side < 0 ? middle - Gap - Size : side > 0 ? middle + Gap : middle - Size / 2.);
    };
    for (std::size_t i = 0; i < m_buttons.size(); ++i) {
        m_buttons[i]->setGeometry(start(centre.x(), kButtons[i].Column), start(centre.y(), kButtons[i].Row), Size,
                                  Size);
    }
    const int left = start(centre.x(), -1), right = start(centre.x(), 1) + Size, below = start(centre.y(), 1) + Size;
    m_slider->setGeometry(left, below, right - left, SliderHeight);
    const QFontMetrics text(m_angle->font());
    const int height = text.height() + 8;
    // The width is measured for the longest whole angle, so the field keeps its size while the
    // number changes. A field of height 24 stands out 2 pixels above and below the slider.
    m_angle->setGeometry(right, below + (SliderHeight - height) / 2, text.horizontalAdvance("-180\u00b0") + 12, height);
}

void TNaviButtons::hideNaviButtons() {
    // Follow calls this for each position outside the area, so a closed cross returns at once.
    if (!m_view) return;
    m_view = nullptr;
    for (const auto& button : m_buttons)
        if (button) button->hide();
    if (m_slider) m_slider->hide();
    if (m_angle) m_angle->hide();
}

void TNaviButtons::setCurrentRotation(double degrees) {
    // NaN would pass through the clamp, and turning it into an int is undefined.
    if (!m_slider || !std::isfinite(degrees)) return;
    const double shown = std::clamp(degrees, -180., 180.);
    // The slider takes whole degrees and drops the rest, while the text keeps six digits: 12.7
    // puts the handle at 12 and shows 12.7.
    m_slider->setValue(int(shown));
    m_angle->setText(QString::number(shown, 'g', 6) + QChar(0xb0));
}
