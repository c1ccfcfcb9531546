// The buttons that stand beside the line of the cross-section in the panorama.
#include <QCursor>
#include <QDoubleSpinBox>
#include <cmath>
#include <numbers>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/CPRDialogs.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"

// Angles are kept in radians and shown in degrees; dividing by this gives degrees, multiplying
// gives radians.
static constexpr double Degree = std::numbers::pi / 180;

// Can run again: the old buttons are deleted first, and the unique connection to AboutToDraw isn't
// doubled. The buttons are children of the panorama, so their places are in its coordinates.
void TDentalCoordinate::InitCPRButtons() {
    for (const auto& button : StepButtons()) delete button;
    xViewWidgetCPR* const panorama = Panorama();
    if (!panorama) return;
    const auto make = [&](const char* name, const char* icon, const QString& hint, auto click) {
        auto* const button = Named(new TButton(panorama), name);
        button->setProperty("viewerIconButton", true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setIconSize(adjustSz({20, 20}));
        // The two buttons without an icon show a value, which UpdateMiddlePushButton fills in.
        if (*icon) {
            button->setIcons(icon, icon, {}, {}, {});
            button->setIconStandard();
        }
        button->setHintText(hint);
        button->setStyleSheet(
            "TButton { background-color: rgba(41, 110, 179, 40%); border: none; color: white; }"
            "TButton:hover { background-color: rgba(41, 110, 179, 75%); }");
        // Stays hidden until SetCPRStepButtons has found a place for it.
        button->hide();
        connect(button, &TButton::clicked, this, click);
        return button;
    };
    rightButton =
        make("rightCPRButton", "ik_r_arrow", tr("Next cross section"), &TDentalCoordinate::rightCPRButtonClicked);
    leftButton =
        make("leftCPRButton", "ik_arrow", tr("Previous cross section"), &TDentalCoordinate::leftCPRButtonClicked);
    middleButton = make("middleCPRButton", "", tr("Pano Step"), &TDentalCoordinate::middleCPRButtonClicked);
    upperMiddleButton =
        make("upperMiddleCPRButton", "", tr("Cross section angle"), &TDentalCoordinate::upperMiddleCPRButtonClicked);
    // A frame can't move what lies over it while it is drawn.
    connect(panorama, &xViewWidgetCPR::AboutToDraw, this, &TDentalCoordinate::SetCPRStepButtons,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
    // Placed at once here, as the queued call comes only after a drawing.
    SetCPRStepButtons();
}

void TDentalCoordinate::HideCPRStepButtons() {
    for (const auto& button : StepButtons()) {
        if (button) button->hide();
    }
}

// Runs after each drawing of the panorama, so it has to be cheap when nothing has moved. It finds
// the line of the cross-section, turns its ends into widget positions and lines up the buttons
// there, or hides them when there is no line or too little room.
void TDentalCoordinate::SetCPRStepButtons() {
    const xViewWidgetCPR* const panorama = Panorama();
    if (!leftButton || !panorama) return;
    auto line = IsEnabled() && panorama->isVisible() ? GetHotSpot(panorama, _AXIS_HOTSPOT, 1, -1) : std::nullopt;
    const QSize arrow = adjustSz({30, 30}), value = adjustSz({56, 30});
    // Display positions are device pixels from the lower left corner.
    const double ratio = panorama->devicePixelRatioF();
    // Scales to widget units and turns the vertical axis over. At a ratio of 2 in a panorama 400
    // high, display point (300, 200) becomes (150, 300).
    const auto place = [&](const DisplayPoint& p) {
        return QPoint(int(p.v[0] / ratio), panorama->height() - int(p.v[1] / ratio));
    };
    QPoint upper, lower;
    if (line) {
        // The line's own handles keep its ends.
        const double length = planner::Distance2D(line->First, line->Second);
        planner::ResizeLine2D(line->First, line->Second, length - 90 * xViewWidgetParams::sPixelRatio, 0);
        upper = place(line->First), lower = place(line->Second);
    }
    // Widget positions grow downwards, so the upper end is the one with the smaller y.
    if (upper.y() > lower.y()) std::swap(upper, lower);
    // The handles stand below the toolbar where the line runs under it.
    const QRectF toolbar = panorama->ToolbarArea();
    // The toolbar's area is in device pixels, hence the ratio on both sides of this step.
    if (upper.x() * ratio < toolbar.right() + 12 * xViewWidgetParams::sPixelRatio)
        upper.ry() += int(toolbar.height() / ratio);
    // Tested after the shift below the toolbar, which shortens the span. At least three arrow
    // heights are needed: unscaled, a span of 90 puts the upper button at 10 to 40 and the lower
    // row at 50 to 80, so they don't overlap.
    if (!line || lower.y() - upper.y() < 3 * arrow.height()) {
        HideCPRStepButtons();
        return;
    }
    UpdateMiddlePushButton();
    const int gap = adjustWidth(1), low = lower.y() - arrow.height() - adjustHeight(10);
    const auto show = [](TButton* button, QPoint corner, QSize size) {
        const QRect now(corner, size);
        // Buttons that are already in place are left alone, which spares needless layout and
        // painting on every drawing.
        if (button->geometry() != now) button->setGeometry(now);
        if (button->isHidden()) button->show();
    };
    // The value is centred on the line with an arrow on each side. For a line at x = 200,
    // unscaled, it covers 172 to 228, with the left arrow starting at 141 and the right one at
    // 229.
    const int left = lower.x() - value.width() / 2;
    show(leftButton, {left - gap - arrow.width(), low}, arrow);
    show(middleButton, {left, low}, value);
    show(rightButton, {left + value.width() + gap, low}, arrow);
    show(upperMiddleButton, {upper.x() - value.width() / 2, upper.y() + adjustHeight(10)}, value);
}

void TDentalCoordinate::UpdateMiddlePushButton() {
    if (!middleButton || !Curve()) return;
    const auto show = [](TButton* button, const QString& text) {
        if (button->text() != text) button->setText(text);  // telling it anew paints it anew
    };
    // The column of the view's origin, converted to millimetres, is the distance along the curve
    // from its first sample.
    const double column = Panorama()->Convert3D_CPR(Panorama()->GetWidgetOrigin()).v[0];
    show(middleButton, tr("%1mm").arg(Host().Volume()->ConvertScalar3D_mm({column}).mm, 3, 'f', 1));
    // Shows only the size of the angle; its sign depends on the jaw and is worked out when the
    // angle is set.
    show(upperMiddleButton, QStringLiteral("%1°").arg(std::abs(m_crossAngle) / Degree, 3, 'f', 1));
}

// A negative distance steps back along the curve. The buttons are placed directly because the
// queued call would come too late: the cursor is set from the pressed button's new position.
void TDentalCoordinate::StepAlongCurve(double mm, const TButton* pressed) {
    SlideCoordDelta(mm, Panorama());
    DrawOwnerImages(1);
    // The buttons go along with the line; the next click needs no move of the mouse.
    SetCPRStepButtons();
    QCursor::setPos(pressed->mapToGlobal(pressed->rect().center()));
}

void TDentalCoordinate::leftCPRButtonClicked() {
    StepAlongCurve(-PanoStep, leftButton);
}
void TDentalCoordinate::rightCPRButtonClicked() {
    StepAlongCurve(PanoStep, rightButton);
}

void TDentalCoordinate::middleCPRButtonClicked() {
    const double finest = Host().Volume()->GetDataSpacing();
    CPRNumberDialog dialog(Panorama()->window(), "cprStepDlg", tr("Pano Step"),
                           tr("Enter new pano step value") + " (spacing " + QString::number(finest, 'g', 4) + " mm):");
    // The range comes before the value, since the spin box clamps a value to the range it has at
    // that moment. The data spacing is both the smallest step and the increment.
    dialog.doubleSpinBox->setRange(finest, 100);
    dialog.doubleSpinBox->setSingleStep(finest);
    dialog.doubleSpinBox->setValue(PanoStep);
    if (dialog.Ask()) PanoStep = dialog.doubleSpinBox->value();
}

void TDentalCoordinate::upperMiddleCPRButtonClicked() {
    TCPRCurve* const curve = Curve();
    if (!curve || !Panorama()) return;
    CPRAngleDialog dialog(Panorama()->window());
    // The dialog gets the angle without its sign, matching what the button shows.
    dialog.doubleSpinBox->setValue(std::abs(m_crossAngle) / Degree);
    dialog.setMaxilla_mandiblaCheckbox(curve->GetMaxilla_0_Mandibla());
    // Cancelling leaves both the jaw and the angle as they were.
    if (!dialog.Ask()) return;
    const double angle = dialog.doubleSpinBox->value() * Degree;
    curve->SetMaxilla_0_Mandibla(dialog.Jaw());
    // CheckCrossAngle gets the opposite of the jaw's value and supplies the factor for the angle.
    // Jaw and angle are both stored before SetCPRCenter and the redraw, so that these work with
    // the new values.
    m_crossAngle = angle * CheckCrossAngle(-dialog.Jaw(), angle);
    SetCPRCenter(curve->GetCurveOrigin());
    DrawOwnerImages(0);
}
