#pragma once

#include <QMenu>
#include <QTimer>
#include <functional>

#include "VexelView/views/CustomViews.h"

class ViewHost;

/// A view whose camera goes round: where it looks from, and how it is brought to look from elsewhere.
struct TurnedView {
    std::function<CustomViews::Orientation()> present;
    std::function<void(const CustomViews::Orientation&)> look;
};

/// The user's own directions. Resting on one previews it, a click on its name keeps it.
class TCustomViewOrientationMenu : public QMenu {
    Q_OBJECT

public:
    TCustomViewOrientationMenu(CustomViews& known, ViewHost& host, TurnedView view, QWidget* parent);

protected:
    bool eventFilter(QObject* row, QEvent* event) override;

private:
    void Load();
    void AddRow(const QString& name);
    void Rename(const QString& name);
    void LookSoon(const CustomViews::Orientation& orientation);

    CustomViews& m_known;
    ViewHost& m_host;
    const TurnedView m_view;
    QTimer m_preview;
    CustomViews::Orientation m_active, m_next;  // where the view returns to, and what it previews
};
