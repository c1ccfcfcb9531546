#pragma once

#include <QFrame>

class QHBoxLayout;
class QToolButton;
class TMainForm;
class xViewLayout;
class xViewWidget;

/// At the upper left of a view of the CAD module: alone on the whole area, and a picture of the view.
class FrameToolbar : public QFrame {
    Q_OBJECT
public:
    FrameToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view);

protected:
    /// At the right end.
    QToolButton* Add(const char* name, const QString& icon, const QString& hint);

private:
    QHBoxLayout* m_row;
};
