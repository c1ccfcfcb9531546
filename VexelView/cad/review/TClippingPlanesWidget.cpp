/*
 * Shows a row of controls for each clipping plane of the space view. The planes are made when the
 * panel is shown and dropped when it is hidden, so `m_planes` is null in between. The controls act
 * on the planes through `m_planes`; its `Changed` callback leads to `Fill`, which replaces all
 * rows by new ones that show the present state.
 */
#include "VexelView/cad/review/TClippingPlanesWidget.h"

#include <QCheckBox>
#include <QLabel>
#include <QSlider>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/review/ReviewTools.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

// A slider has whole numbers, a plane's position is a fraction: 250 on the slider is 0.25.
constexpr int Steps = 1000;

TClippingPlanesWidget::TClippingPlanesWidget(xViewWidget& space) : QFrame(&space), m_space(space) {
    StyleReviewFrame(*this, "clippingPlanes");
    m_column = new QVBoxLayout(this);
    // The panel takes the size its rows need and grows or shrinks with them.
    m_column->setSizeConstraint(QLayout::SetFixedSize);
    auto* const title = new QHBoxLayout;
    m_column->addLayout(title);
    page::Section(title, "lblClippingPlanes", tr("Clipping Planes"));
    m_add = page::IconButton(title, "btnAddClippingPlane", "ik_add", tr("Add Clipping Plane"), false);
    connect(
        m_add, &QToolButton::clicked, this, [this] { m_planes->AddClippingPlane(); }, Qt::QueuedConnection);
    // Hidden explicitly, so that it doesn't appear together with the view it lies on.
    hide();
}

void TClippingPlanesWidget::showEvent(QShowEvent* event) {
    QFrame::showEvent(event);
    m_planes = std::make_unique<xClippingPlanes>(m_space);
    // Set before the first plane is added, so that a change reported by adding it already reaches
    // `Fill`.
    m_planes->Changed = [this] { Fill(); };
    m_planes->AddClippingPlane();
}

void TClippingPlanesWidget::hideEvent(QHideEvent* event) {
    QFrame::hideEvent(event);
    // `Fill` reads `m_planes`, which is null once `reset` has begun. Without a callback, nothing
    // that is reported while the planes are taken down gets there.
    if (m_planes) m_planes->Changed = {};
    m_planes.reset();
}

void TClippingPlanesWidget::Fill() {
    // Not deleted at once: the change may come from a control in one of these rows, whose signal
    // is still being handled.
    for (QWidget* const row : m_rows) row->deleteLater();
    m_rows.clear();
    for (const auto& plane : m_planes->GetPlanes()) AddRow(*plane);
    m_add->setEnabled(m_planes->CanAddClippingPlane());
}

// The handlers hold the plane by reference, so a row is of use only as long as its plane is among
// those of `m_planes`.
void TClippingPlanesWidget::AddRow(xClippingPlane& plane) {
    auto* const row = m_rows.emplace_back(new QWidget);
    m_column->addWidget(row);
    auto* const items = new QHBoxLayout(row);
    items->setContentsMargins(0, 0, 0, 0);
    auto* const on = Named(new QCheckBox, "chkClippingPlane");
    on->setChecked(plane.GetActivated());
    on->setToolTip(tr("Show/Hide"));
    connect(on, &QCheckBox::toggled, this, [this, &plane](bool active) { m_planes->SetActivated(plane, active); });
    items->addWidget(on);
    auto* const color = new QLabel;
    color->setFixedSize(adjustSz({10, 18}));
    color->setStyleSheet("border: 1px solid gray; background: " + plane.GetColor().GetQColor().name());
    items->addWidget(color);
    auto* const slider = Named(new QSlider(Qt::Horizontal), "sldClippingPlane");
    slider->setRange(0, Steps);
    // Cuts off the rest: 0.2996 gives 299. The handler is connected afterwards, so the coarser
    // value isn't written back to the plane by merely building the row.
    slider->setValue(static_cast<int>(plane.GetPosition() * Steps));
    slider->setFixedWidth(adjustWidth(170));
    connect(slider, &QSlider::valueChanged, this,
            [this, &plane](int value) { m_planes->SetPosition(plane, static_cast<double>(value) / Steps); });
    items->addWidget(slider);
    const auto button = [&](const char* name, const char* icon, const QString& hint, bool checkable) {
        return page::IconButton(items, name, icon, hint, checkable);
    };
    const auto press = [this](QToolButton* pressed, auto act) {
        // Queued, so that a button has finished its click before the plane is changed or removed
        // and the rows are replaced.
        connect(pressed, &QToolButton::clicked, this, act, Qt::QueuedConnection);
    };
    press(button("btnInvertPlane", "ik_invert", tr("Invert"), false), [this, &plane] { m_planes->Invert(plane); });
    press(button("btnMiddlePlane", "ik_middlePlane", tr("Middle Plane"), false),
          [this, &plane] { m_planes->MiddlePlane(plane); });
    QToolButton* const rotate = button("btnRotatePlane", "TB_20", tr("Turn With The View"), true);
    rotate->setChecked(plane.GetRotate());
    // `toggled` comes with the new state, and is connected after `setChecked` so that filling the
    // row sets nothing.
    connect(rotate, &QToolButton::toggled, this, [this, &plane](bool follow) { m_planes->SetRotate(plane, follow); });
    press(button("btnRemovePlane", "TB_19", tr("Remove"), false),
          [this, &plane] { m_planes->RemoveClippingPlane(plane); });
}
