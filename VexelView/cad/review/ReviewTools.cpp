/*
 * Holds two checkable buttons over the space view, each of which shows and hides a panel. A click
 * sets the panel's visibility, and the event filter sets the button from the panel's show and hide
 * events, so both agree even if the panel closes itself. The same filter calls `Place` when the
 * view or a panel is resized, and on events of the tool's panel.
 */
#include "VexelView/cad/review/ReviewTools.h"

#include <QEvent>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/review/TClippingPlanesWidget.h"
#include "VexelView/cad/review/TSectionalViewWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/ViewPanel.h"

// `name` is both the object name and what the style is made for, so the two can't drift apart.
void StyleReviewFrame(QFrame& frame, const char* name) {
    frame.setObjectName(name);
    frame.setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    frame.setStyleSheet(ViewPanelStyle(name));
}

ReviewTools::ReviewTools(xViewLayout& views)
    : QFrame(views.GetViewWidget(TViewMode::View3D)),
      m_tool(parentWidget()->findChild<QWidget*>("toolPanel")),
      m_section(new TSectionalViewWidget(views)),
      m_clipping(new TClippingPlanesWidget(*views.GetViewWidget(TViewMode::View3D))) {
    StyleReviewFrame(*this, "reviewTools");
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(2, 2, 2, 2);
    column->setSpacing(2);
    column->setSizeConstraint(QLayout::SetFixedSize);
    const auto add = [&](const char* name, const char* icon, const QString& hint, QWidget* panel) {
        QToolButton* const button = page::IconButton(column, name, icon, hint, true);
        connect(
            button, &QToolButton::clicked, this,
            [panel, this](bool on) {
                panel->setVisible(on);
                panel->raise();
                Place();
            },
            Qt::QueuedConnection);
        panel->installEventFilter(this);
        // Lets `eventFilter` find the button that belongs to a panel.
        panel->setProperty("button", QVariant::fromValue<QObject*>(button));
    };
    add("btnSectionalView", "sections", tr("Show/Hide Sectional View"), m_section);
    add("btnClippingPlanes", "ik_clipping", tr("Clipping Planes"), m_clipping);
    parentWidget()->installEventFilter(this);
    if (m_tool) m_tool->installEventFilter(this);
    show();
    Place();
}

ReviewTools::~ReviewTools() {
    // The panels are children of the views and not of this frame, so they are deleted here.
    delete m_section;
    delete m_clipping;
}

/// Above the head in the lower left corner, beside a tool's panel that reaches there, and the legend beside that.
void ReviewTools::Place() {
    adjustSize();
    const int edge = adjustWidth(4), bottom = parentWidget()->height() - adjustHeight(90), top = bottom - height();
    // In a view 800 high, with unscaled measures and buttons 60 high, `bottom` is 710 and `top`
    // 650. A tool's panel that ends at 660 moves the buttons to its right; one that ends at 600
    // leaves them at the edge.
    const bool covered = m_tool && m_tool->isVisible() && m_tool->geometry().bottom() >= top;
    move(covered ? m_tool->geometry().right() + edge : edge, top);
    // A new size comes back through the filter into `Place`. That ends there, since the second
    // call finds the size already right.
    m_clipping->adjustSize();
    m_clipping->move(geometry().right() + edge, bottom - m_clipping->height());
}

bool ReviewTools::eventFilter(QObject* watched, QEvent* event) {
    const bool own = watched == parentWidget();
    if (event->type() == QEvent::Resize || watched == m_tool) Place();
    if (!own && (event->type() == QEvent::Show || event->type() == QEvent::Hide))
        if (auto* const button = qobject_cast<QToolButton*>(watched->property("button").value<QObject*>()))
            button->setChecked(event->type() == QEvent::Show);
    return QFrame::eventFilter(watched, event);
}
