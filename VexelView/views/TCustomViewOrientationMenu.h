#pragma once

#include <QMenu>
#include <QTimer>

#include "VexelView/views/CustomViews.h"

class xViewWidget3D;

/// The user's own directions. Resting on one previews it, a click on its name keeps it.
class TCustomViewOrientationMenu : public QMenu {
    Q_OBJECT

public:
    TCustomViewOrientationMenu(xViewWidget3D& view, QWidget* parent);

protected:
    bool eventFilter(QObject* row, QEvent* event) override;

private:
    void Load();
    void AddRow(const QString& name);
    void Rename(const QString& name);
    CustomViews::Orientation Present() const;
    void Look(const CustomViews::Orientation& orientation);
    void LookSoon(const CustomViews::Orientation& orientation);

    xViewWidget3D& m_view;
    QTimer m_preview;
    CustomViews::Orientation m_active, m_next;  // where the view returns to, and what it previews
};
