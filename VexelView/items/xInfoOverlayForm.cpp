/*
 * Builds the panel of one implant and keeps its texts, buttons and frame up to date.
 * updateProperties is cheap when nothing has changed and can run with each frame, whereas
 * updateBoneDensity measures at each call. Dragging moves the panel, records the new place in
 * Offset and Wanted, and tells the owner by signals. The implant is held by a guarded pointer, so
 * once it is deleted the updates and buttons leave it alone.
 */
#include "VexelView/items/xInfoOverlayForm.h"

#include <QLabel>
#include <QMouseEvent>
#include <QPushButton>
#include <QVBoxLayout>
#include <cmath>

#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/TItem3DCollection.h"
#include "foundation/widgets/InfoLabelSize.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

xInfoOverlayForm::xInfoOverlayForm(QWidget* view, TImplant& implant, TItem3DCollection& plan)
    : QFrame(view), m_implant(&implant), m_plan(plan) {
    setObjectName("xInfoOverlayForm");
    // Neither the panel nor its buttons take the focus, so keys still go to the widget that had
    // it.
    setFocusPolicy(Qt::NoFocus);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(6, 3, 6, 3);
    column->setSpacing(4);
    // The panel takes the size of its visible contents, so it shrinks when labels or buttons are
    // hidden.
    column->setSizeConstraint(QLayout::SetFixedSize);
    const auto label = [&](const char* name) {
        auto* const text = Named(new QLabel(this), name);
        text->setAlignment(Qt::AlignCenter);
        text->setAttribute(Qt::WA_TransparentForMouseEvents);  // the panel is dragged by them
        column->addWidget(text);
        return text;
    };
    const auto button = [&](const char* name, const QString& text) {
        auto* const button = Named(new QPushButton(text, this), name);
        button->setFocusPolicy(Qt::NoFocus);
        column->addWidget(button);
        return button;
    };
    nameLabel = label("nameLabel");
    angleLabel = label("angleLabel");
    boneDensityAverageLabel = label("boneDensityAverageLabel");
    boneDensityStdDevLabel = label("boneDensityStdDevLabel");
    boneDensityAverageLabel->hide();
    boneDensityStdDevLabel->hide();
    setMasterButton = button("setMasterButton", tr("Set Master"));
    setParallelButton = button("setParallelButton", tr("Set Parallel"));
    connect(setMasterButton, &QPushButton::clicked, this, [this] {
        if (m_implant) m_plan.SetMainImplantDirection(m_implant);
    });
    connect(setParallelButton, &QPushButton::clicked, this, [this] {
        const TImplant* const main = Main();
        if (main && m_implant) SetImplantParallelAction(*m_implant, *main);
    });
}

// Gives the first implant marked as main that isn't deleted, or null if there is none.
TImplant* xInfoOverlayForm::Main() const {
    for (TObject3D* const item : m_plan.AllItems()) {
        auto* const implant = dynamic_cast<TImplant*>(item);
        if (implant && implant->IsSetAsMainImplant() && !implant->IsDeleted()) return implant;
    }
    return nullptr;
}

void xInfoOverlayForm::updateProperties(bool angles) {
    if (!m_implant) return;
    const TImplant* const main = angles ? Main() : nullptr;
    // The main implant gets a thicker frame instead of an angle and buttons. If there is no main
    // one yet, asks is still true: Set Master is offered, but Set Parallel stays disabled. The
    // angle comes in radians, so 0.2 is shown as 11.5°.
    const bool isMain = main == m_implant, asks = angles && !isMain;
    const double angle = asks ? m_plan.GetMainImplantAngleDiff(*m_implant) * 180 / M_PI : 0;
    const QString name = m_implant->GetStandardInfoString(),
                  lean = asks ? tr("Angle: <b>%1°</b>").arg(angle, 0, 'f', 1) : QString();
    const QColor color = m_implant->GetOriginalColor();
    const int frame = isMain ? 2 : 1, size = GetInfoLabelSize();
    const bool parallel = main && m_implant->IsEnabled();
    // Views ask with every frame.
    if (name == nameLabel->text() && lean == angleLabel->text() && parallel == setParallelButton->isEnabled() &&
        frame == m_frame && color == m_color && size == m_size)
        return;
    // The comparison above needs no test of visibility, since lean is empty exactly when asks is
    // false. The first call always gets here, because m_frame starts at 0 and frame is 1 or 2.
    nameLabel->setText(name);
    angleLabel->setText(lean);
    setParallelButton->setEnabled(parallel);
    angleLabel->setVisible(asks);
    setMasterButton->setVisible(asks);
    setParallelButton->setVisible(asks);
    // Setting a style sheet makes Qt style the panel and its children again, so it is done only
    // when a value in it changes.
    if (frame != m_frame || color != m_color || size != m_size) {
        m_frame = frame, m_color = color, m_size = size;
        setStyleSheet(
            QString("#xInfoOverlayForm {background: rgba(17, 24, 32, 200); border: %1px solid %2; border-radius: 3px;}"
                    "QLabel, QPushButton {color: white; font-size: %3px;}"
                    "QLabel {background: transparent;}"
                    "QPushButton {min-height: 1.5em; padding: 1px 8px;}"
                    "QPushButton:disabled {color: gray;}")
                .arg(frame)
                .arg(color.name())
                .arg(size));
    }
    adjustSize();
}

void xInfoOverlayForm::updateBoneDensity() {
    const bool shown = m_implant && m_implant->IsBoneDensity();
    if (shown) {
        // Nothing is kept from the last measurement, so call this when the implant rests and not
        // with each frame.
        const IxBoneDensity::Statistic bone = m_plan.Bone->Measure(*m_implant);
        boneDensityAverageLabel->setText(tr("Average: %1").arg(bone.Mean, 0, 'f', 0));
        boneDensityStdDevLabel->setText(tr("Std Dev: %1").arg(bone.Deviation, 0, 'f', 0));
    }
    boneDensityAverageLabel->setVisible(shown);
    boneDensityStdDevLabel->setVisible(shown);
    adjustSize();
}

void xInfoOverlayForm::mousePressEvent(QMouseEvent* event) {
    // The base class isn't called, so the event stays accepted and the press doesn't go on to the
    // view below.
    m_press = event->pos();
}

void xInfoOverlayForm::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    // Positions are relative to the panel, which follows the mouse, so m_press stays valid for the
    // whole drag. Pressed at 10, 5 and now at 14, 5, the panel moves by 4, and the mouse is over
    // 10, 5 again.
    const QPoint by = event->pos() - m_press;
    move(pos() + by);
    // Wanted starts again from where the panel really is, even if it had been pushed away from its
    // old wanted place.
    Wanted = Offset += by;
    emit widgetDragMove();
}

void xInfoOverlayForm::mouseReleaseEvent(QMouseEvent*) {
    // Sent after a plain click as well, not just after a drag.
    emit widgetDragEnd();
}
