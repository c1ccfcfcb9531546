/*
 * Scales the page canvas so that the whole page fits into the scroll area at a zoom of 100
 * percent, and does so again on each resize.
 */
#include "VexelView/reporteditor/TPageTemplate.h"

#include <algorithm>

TPageTemplate::TPageTemplate(Report& report, QWidget* parent)
    : QScrollArea(parent), m_report(report), m_canvas(new PageCanvas(report)) {
    setObjectName("pageTemplate");
    setAlignment(Qt::AlignCenter);
    setWidget(m_canvas);
    setStyleSheet("#pageTemplate { background: rgb(38, 44, 52); border: none; }");
}

void TPageTemplate::SetZoom(double percent) {
    m_zoom = std::clamp(percent, 50., 600.);
    Fit();
}

void TPageTemplate::Fit() {
    const QSizeF room = size() - QSize(28, 28), page = m_report.PageSize;
    // A page that fits at 0.5 gets 1.0 at 200 percent; the lower bound keeps the scale positive in
    // a tiny window.
    m_canvas->SetScale(
        std::max(0.02, std::min(room.width() / page.width(), room.height() / page.height()) * m_zoom / 100));
}

void TPageTemplate::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    Fit();
}
