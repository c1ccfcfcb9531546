/*
 * Puts the editing tools into a scroll area and keeps the section of the open tool in sight. The
 * parameters announce an opened tool, the panel then remembers its section, and Reveal scrolls to
 * it, again whenever the scroll range changes.
 */
#include "VexelCAD/gui/edit/TModelEditPanel.h"

#include <QScrollBar>
#include <QVBoxLayout>
#include <algorithm>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/gui/params/TToolCollapsible.h"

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
    connect(&m_params, &TModelEditWidgetParams::ToolOpened, this, [this] {
        for (auto* const section : findChildren<TToolCollapsible*>())
            if (section->contentShowing()) m_opened = section;
        Reveal();
    });
    // A section grows once its controls are laid out, and tools change theirs.
    connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, [this] { Reveal(); });
}

void TModelEditPanel::Reveal() {
    if (!m_opened) return;
    const int top = m_opened->mapTo(widget(), QPoint()).y(), bottom = top + m_opened->height();
    QScrollBar& bar = *verticalScrollBar();
    // The bar moves no further than needed. With a section from 500 to 800 and a viewport of 600
    // it must lie between 200 and 500, so 0 becomes 200. For a section taller than the viewport
    // both limits are its top, which also keeps them in the order that std::clamp requires.
    bar.setValue(std::clamp(bar.value(), std::min(bottom - viewport()->height(), top), top));
}

void TModelEditPanel::showEvent(QShowEvent* event) {
    QScrollArea::showEvent(event);
    if (!m_params.isVisible()) m_params.OnShow();
}
