#include "VexelCAD/gui/edit/TModelEditPanel.h"

#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>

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
    viewport()->setAutoFillBackground(false);
    content->setAutoFillBackground(false);
    connect(&m_params, &TModelEditWidgetParams::ToolOpened, this, [this](const QString& section) {
        // The section has its size once the layout has run.
        QTimer::singleShot(0, this, [this, section] {
            const auto* const opened = findChild<QWidget*>(section);
            if (!opened) return;
            const int top = opened->mapTo(widget(), QPoint()).y(), bottom = top + opened->height();
            QScrollBar& bar = *verticalScrollBar();
            bar.setValue(std::clamp(bar.value(), std::min(bottom - viewport()->height(), top), top));
        });
    });
}

void TModelEditPanel::showEvent(QShowEvent* event) {
    QScrollArea::showEvent(event);
    if (!m_params.isVisible()) m_params.OnShow();
}
