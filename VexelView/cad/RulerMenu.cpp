#include "VexelView/cad/RulerMenu.h"

#include "VexelCAD/tools/measures/xMeasuresWidget.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"

RulerMenu::RulerMenu(TMainForm& form, QWidget* parent)
    : QMenu(parent),
      m_ruler(form.UpperToolbar->Button(TUpperToolbar::tr("Ruler"))),
      m_before(m_ruler->menu()),
      m_hidden(m_ruler->isHidden()) {
    addAction(TUpperToolbar::tr("Distance"), [] { xMeasuresWidget::Start(xMeasure::Distance); });
    addAction(TUpperToolbar::tr("Angle"), [] { xMeasuresWidget::Start(xMeasure::Angle); });
    addSeparator();
    QAction* const clear = addAction(TUpperToolbar::tr("Clear All Measurements"), [] {
        xMeasures::Change({}, xMeasures::Event::Deleted, QObject::tr("Delete Measures"));
    });
    connect(this, &QMenu::aboutToShow, clear, [clear] { clear->setEnabled(!xMeasures::GetAll().empty()); });
    m_ruler->setPopup(this);
    m_ruler->show();
}

RulerMenu::~RulerMenu() {
    if (!m_ruler) return;
    m_ruler->setPopup(m_before);
    m_ruler->setHidden(m_hidden);
}
