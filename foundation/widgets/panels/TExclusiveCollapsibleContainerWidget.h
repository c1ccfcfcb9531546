#pragma once

#include <QPointer>
#include <QWidget>
#include <vector>

#include "foundation/widgets/panels/TCollapsibleWidget.h"

class QVBoxLayout;

/// A column of collapsible panels of which at most one is expanded. It manages those that have no object
/// name, from the next time it is shown.
class TExclusiveCollapsibleContainerWidget : public QWidget {
    Q_OBJECT
public:
    explicit TExclusiveCollapsibleContainerWidget(QWidget* parent = nullptr);

    QWidget* addWidget(QWidget* widget);
    /// It stays a child of the container.
    void removeWidget(QWidget* widget);
    std::vector<TCollapsibleWidget*> getWidgets() const;
    /// Collapses all others when the panel is on.
    void widgetToggled(TCollapsibleWidget* panel, bool on);
    void collapse() const;

protected:
    void showEvent(QShowEvent* event) override;

private:
    std::vector<QPointer<TCollapsibleWidget>> panels;
    std::vector<QMetaObject::Connection> following;
    QVBoxLayout* layout;
};
