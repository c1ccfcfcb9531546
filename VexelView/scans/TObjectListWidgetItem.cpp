/*
 * Shows one object of the list and passes the user's changes on to it. The constructor builds a
 * line with buttons for each subitem, and a slider only if the object is a TItem3D. From then on
 * refreshState carries the object's state to the widgets, while the slider's signals carry the
 * value the other way. m_fading is set from press to release of the slider and decides both how
 * steps are made and whether a refresh may move it.
 */
#include "VexelView/scans/TObjectListWidgetItem.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QSignalBlocker>
#include <QSlider>

#include "VexelView/items/TItem3D.h"
#include "VexelView/scans/T3DObjectPropertiesWidget.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

TObjectListWidgetItem::TObjectListWidgetItem(TMainForm& form, const ObjectModel& model, QWidget* parent)
    : QWidget(parent), m_form(form), m_object(model.object) {
    setObjectName("ObjectListWidgetItem");
    auto* const lines = new QVBoxLayout(this);
    lines->setContentsMargins(0, 0, 0, 0);
    lines->setSpacing(0);
    auto* const row = new QHBoxLayout;
    lines->addLayout(row);
    row->setSpacing(8);
    auto* const name = Named(new QLabel(model.name), "label_name");
    name->setToolTip(model.name);
    name->setStyleSheet("font-weight: bold;");
    // Lets the label become narrower than its text, so that a long name doesn't widen the list.
    name->setMinimumWidth(1);
    auto* const parts = new QVBoxLayout;
    parts->setSpacing(2);
    // A lone subitem without text has only buttons, so the name takes the free width. Otherwise
    // the texts of the parts get it, and the name stays at the top beside the first of them.
    const bool single = model.subitems.size() == 1 && model.subitems.front().text.isEmpty();
    row->addWidget(name, single ? 1 : 0, single ? Qt::AlignVCenter : Qt::AlignTop);
    row->addLayout(parts, single ? 0 : 1);
    for (const ObjectSubitemModel& part : model.subitems) {
        auto* const line = new QHBoxLayout;
        parts->addLayout(line);
        if (!part.text.isEmpty()) {
            auto* const text = Named(new QLabel(part.text), "label_object_name");
            text->setToolTip(part.text);
            text->setWordWrap(true);
            line->addWidget(text, 1);
        }
        auto* const buttons = new T3DObjectPropertiesWidget(form);
        buttons->setObject3D(m_object, part.part);
        line->addWidget(buttons, 0, Qt::AlignTop);
        m_parts.push_back(buttons);
    }
    if (auto* const body = dynamic_cast<TItem3D*>(m_object)) AddOpacity(*body);
}

// Defined here because the header only declares PlanStep, and the unique_ptr needs the complete
// type to delete it.
TObjectListWidgetItem::~TObjectListWidgetItem() = default;

/// A drag is one step, and the views follow it.
void TObjectListWidgetItem::AddOpacity(TItem3D& body) {
    layout()->addWidget(m_opacity = Named(new QSlider(Qt::Horizontal), "opacitySlider"));
    m_opacity->setRange(0, 100);
    m_opacity->setToolTip(tr("Opacity"));
    m_opacity->setAccessibleName(tr("Opacity"));
    const auto begin = [&body] { return std::make_unique<PlanStep>(body, tr("Transparency")); };
    connect(m_opacity, &QSlider::sliderPressed, this, [this, begin] { m_fading = begin(); });
    connect(m_opacity, &QSlider::sliderReleased, this, [this] { m_fading.reset(); });
    connect(m_opacity, &QSlider::valueChanged, this, [this, &body, begin](int percent) {
        // While the slider is dragged, the step from the press covers every value. A change by key
        // or wheel has no press, so it gets a step of its own that ends with this call.
        const auto step = m_fading ? nullptr : begin();
        body.SetTransparency(percent);
        m_form.SetIsSceneChanged();
        m_form.Draw();
    });
}

void TObjectListWidgetItem::refreshState() {
    for (T3DObjectPropertiesWidget* const part : m_parts) part->refreshState();
    // During a drag the slider leads, and a refresh must not move it under the user's hand.
    if (!m_opacity || m_fading) return;
    // Without the blocker setValue would emit valueChanged, and a mere refresh would begin a step
    // and mark the scene as changed.
    const QSignalBlocker quiet(m_opacity);
    // The cast holds because the slider exists only if the dynamic_cast in the constructor
    // succeeded.
    m_opacity->setValue(static_cast<const TItem3D*>(m_object)->GetTransparency());
}

void TObjectListWidgetItem::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || m_object->GetType() != _IMPLANT_OBJECT) return;
    m_form.Item3DCollection->UpdateSelection(m_object);
    // Without an active control the implant is still selected and the views are redrawn; only the
    // centring is left out.
    if (TCoordinateSystem* const cross = m_form.Control3DCollection->GetActiveWheelControl(nullptr))
        cross->SetCenter(*m_object, nullptr);
    m_form.Draw();
}
