#include "VexelView/scans/TObjectListWidgetItem.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMouseEvent>

#include "VexelView/scans/T3DObjectPropertiesWidget.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

TObjectListWidgetItem::TObjectListWidgetItem(TMainForm& form, const ObjectModel& model, QWidget* parent)
    : QWidget(parent), m_form(form), m_object(model.object) {
    setObjectName("ObjectListWidgetItem");
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(8);
    auto* const name = Named(new QLabel(model.name), "label_name");
    name->setToolTip(model.name);
    name->setStyleSheet("font-weight: bold;");
    name->setMinimumWidth(1);
    auto* const parts = new QVBoxLayout;
    parts->setSpacing(2);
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
}

void TObjectListWidgetItem::refreshState() {
    for (T3DObjectPropertiesWidget* const part : m_parts) part->refreshState();
}

void TObjectListWidgetItem::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || m_object->GetType() != _IMPLANT_OBJECT) return;
    m_form.Item3DCollection->UpdateSelection(m_object);
    if (TCoordinateSystem* const cross = m_form.Control3DCollection->GetActiveWheelControl(nullptr))
        cross->SetCenter(*m_object, nullptr);
    m_form.Draw();
}
