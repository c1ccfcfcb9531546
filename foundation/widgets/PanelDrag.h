#pragma once

#include <QObject>
#include <QPoint>

class QWidget;

/// Lets the user drag a panel over the view that is its parent, by one of its parts. A press without a drag stays a
/// click.
class PanelDrag : public QObject {
public:
    PanelDrag(QWidget& panel, QWidget& handle);

    /// Puts it there, as far as the view reaches: unless the user has put it elsewhere.
    void Place(QPoint usual);

protected:
    bool eventFilter(QObject* handle, QEvent* event) override;

private:
    void MoveTo(QPoint place);

    QWidget& m_panel;
    QPoint m_grabbed;
    bool m_dragging = false, m_moved = false;
};
