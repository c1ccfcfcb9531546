#include "VexelCAD/gui/edit/TModelEditPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"

TModelEditPanel::TModelEditPanel(xVisualObject* object, TModelEditWidgetParams::Options options, QWidget* parent)
    : QScrollArea(parent), m_params(object, std::move(options)) {
    setObjectName("ModelEditPanel");
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* const content = new QWidget;
    auto* const column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new TActiveToolWidget(&m_params, content));
    column->addStretch();
    setWidget(content);
}

void TModelEditPanel::showEvent(QShowEvent* event) {
    QScrollArea::showEvent(event);
    if (!m_params.isVisible()) m_params.OnShow();
}
