/*
 * Paints a bar of colours with their numbers below and turns the mouse wheel into requests for
 * another range. It never changes its range itself: Scaled only carries a factor, and whoever
 * listens has to call Show with a new table. An event filter on the parent keeps the bar in its
 * corner when the view is resized.
 */
#include "VexelCAD/views/colors/xScalarBar.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QToolButton>
#include <QWheelEvent>
#include <cmath>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/ViewPanel.h"

namespace {

// From the lowest value to the highest. GetTable counts on six.
const xColor colors[]{{1 / 255.f, 100 / 255.f, 0.8f},
                      {48 / 255.f, 198 / 255.f, 12 / 255.f},
                      {1, 1, 0},
                      {1, 0.5f, 0},
                      {1, 0, 0},
                      {1, 0, 1}};
constexpr double wheelStep = 1.1;

}  // namespace

// From 0 to 1 the values are 0, 0.2, 0.4, 0.6, 0.8 and 1. `from` may be the larger one, but the
// two must differ, because painting divides by their difference.
xScalarBar::Table xScalarBar::GetTable(float from, float to) {
    Table table;
    for (int i = 0; i < 6; ++i) table.emplace_back(from + (to - from) * i / 5, colors[i]);
    return table;
}

xScalarBar::xScalarBar(QWidget* parent) : QFrame(parent), m_title(Named(new QLabel, "lblScalarBar")) {
    setObjectName("scalarBar");
    setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    setStyleSheet(ViewPanelStyle(objectName()) + " #lblScalarBar { font-weight: 600; } QToolButton { border: none; }");
    setToolTip(tr("Turn the mouse wheel here to change the range, or with Control anywhere in the view"));
    auto* const close = Named(new QToolButton, "btnScalarBarClose");
    close->setText("×");
    close->setFocusPolicy(Qt::NoFocus);
    connect(close, &QToolButton::clicked, this, &xScalarBar::Closed);
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(adjustWidth(8), adjustHeight(4), adjustWidth(4), 0);
    row->addWidget(m_title, 1, Qt::AlignTop);
    row->addWidget(close, 0, Qt::AlignTop);
    parent->installEventFilter(this);
    hide();
}

void xScalarBar::Show(const QString& title, const Table& table, int open) {
    m_open = open;
    m_title->setText(title);
    m_table = table;
    Place();
    show();
    update();
}

/// Beside the head in the lower left corner.
void xScalarBar::Place() {
    const QWidget& under = *parentWidget();
    const int left = adjustWidth(66), gap = adjustWidth(8);
    // Unscaled, a view 300 wide leaves 300 - 66 - 8 = 226, and from 494 on the width stays at 420.
    // The lower limit keeps a very narrow view from asking for a negative width.
    setFixedSize(std::clamp(under.width() - left - gap, 0, adjustWidth(420)),
                 fontMetrics().height() * 2 + adjustHeight(30));
    move(left, under.height() - height() - gap);
}

bool xScalarBar::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) Place();
    // The base class lets the event pass, so the parent still gets its own resize.
    return QFrame::eventFilter(watched, event);
}

void xScalarBar::wheelEvent(QWheelEvent* event) {
    event->accept();
    if (event->angleDelta().y() != 0) Scale(event->angleDelta().y());
}

// Only the sign of the step counts. Up multiplies by 1.1 and down divides by it, so one notch each
// way leads back to the same range. A hidden legend asks for nothing.
void xScalarBar::Scale(int step) {
    if (isVisible()) emit Scaled(step > 0 ? wheelStep : 1 / wheelStep);
}

void xScalarBar::paintEvent(QPaintEvent* event) {
    QFrame::paintEvent(event);
    if (m_table.empty()) return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Half of the widest label expected, plus a margin. The bar is inset by this much so that the
    // numbers centred under its two ends still fit into the widget.
    const int letters = fontMetrics().height(),
              side = fontMetrics().horizontalAdvance(m_open ? "≥ -0.00" : "-0.00") / 2 + adjustWidth(8);
    const QRectF bar(side, height() - letters - adjustHeight(17), width() - 2 * side, adjustHeight(10));
    const double least = m_table.front().first, range = m_table.back().first - least;
    QLinearGradient gradient(bar.topLeft(), bar.topRight());
    for (const auto& [value, color] : m_table) {
        // The first entry gives exactly 0 and the last exactly 1, as a number divided by itself,
        // so the comparisons for the open ends below are reliable.
        const double at = (value - least) / range, x = bar.left() + at * bar.width();
        gradient.setColorAt(at, color.GetQColor());
        painter.setPen(palette().color(QPalette::WindowText));
        const char* const beyond = at == 0 && (m_open & LowEnd) ? "≤ " : at == 1 && (m_open & HighEnd) ? "≥ " : "";
        painter.drawText(QRectF(x - side, bar.bottom() + adjustHeight(2), 2 * side, letters), Qt::AlignCenter,
                         beyond + QString::number(value, 'f', 2));
    }
    painter.setPen(Qt::NoPen);
    painter.setBrush(gradient);
    painter.drawRoundedRect(bar, 2, 2);
}
