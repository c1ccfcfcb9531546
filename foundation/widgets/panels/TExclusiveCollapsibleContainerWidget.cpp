/*
 * Collapses the other panels of a column as soon as one reports that it is on. The panels to watch
 * are collected afresh at each show, so one added while the container is visible takes part from
 * the next show on.
 */
#include "foundation/widgets/panels/TExclusiveCollapsibleContainerWidget.h"

#include <QVBoxLayout>

TExclusiveCollapsibleContainerWidget::TExclusiveCollapsibleContainerWidget(QWidget* parent)
    : QWidget(parent), layout(new QVBoxLayout(this)) {
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(9);
    layout->setAlignment(Qt::AlignTop);
}

QWidget* TExclusiveCollapsibleContainerWidget::addWidget(QWidget* widget) {
    widget->setParent(this);
    layout->addWidget(widget);
    return widget;
}

void TExclusiveCollapsibleContainerWidget::removeWidget(QWidget* widget) {
    layout->removeWidget(widget);
}

std::vector<TCollapsibleWidget*> TExclusiveCollapsibleContainerWidget::getWidgets() const {
    std::vector<TCollapsibleWidget*> found;
    for (auto* panel : findChildren<TCollapsibleWidget*>(QString(), Qt::FindDirectChildrenOnly))
        if (panel->objectName().isEmpty()) found.push_back(panel);
    return found;
}

void TExclusiveCollapsibleContainerWidget::widgetToggled(TCollapsibleWidget* panel, bool on) {
    if (!on) return;
    // Collapsing a panel makes it emit toggled(false), which comes back to this method and ends at
    // the check above, so the signals don't go round in circles.
    for (const auto& other : panels)
        if (other && other != panel) other->collapse();
}

void TExclusiveCollapsibleContainerWidget::collapse() const {
    for (const auto& panel : panels)
        if (panel) panel->collapse();
}

void TExclusiveCollapsibleContainerWidget::showEvent(QShowEvent*) {
    // Without this, a second show would connect the same panels again and handle each toggle
    // twice.
    for (const auto& connection : following) disconnect(connection);
    following.clear();
    panels.clear();
    for (TCollapsibleWidget* panel : getWidgets()) {
        panels.emplace_back(panel);
        following.push_back(
            connect(panel, &TCollapsibleWidget::toggled, this, [this, panel](bool on) { widgetToggled(panel, on); }));
    }
}
