#pragma once

#include <QFrame>

class QHBoxLayout;
class QToolButton;
class TMainForm;
class xViewLayout;
class xViewWidget;

/// At the upper left of the views of the CAD module that have no toolbar of their own: alone on the whole area, and a
/// picture of the view.
class FrameToolbar : public QFrame {
    Q_OBJECT
public:
    FrameToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view);

private:
    QToolButton* Add(const char* name, const QString& icon, const QString& hint);

    QHBoxLayout* m_row;
};
