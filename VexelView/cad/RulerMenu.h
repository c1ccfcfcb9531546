#pragma once

#include <QMenu>
#include <QPointer>

class TButton;
class TMainForm;
class xMeasuresWidget;

/// What the toolbar's ruler measures while the views of the CAD module stand there. Afterwards it has its own menu
/// again.
class RulerMenu : public QMenu {
public:
    RulerMenu(TMainForm& form, xMeasuresWidget& measures, QWidget* parent);
    ~RulerMenu() override;

private:
    QPointer<TButton> m_ruler;
    QPointer<QMenu> m_before;
    bool m_hidden;
};
