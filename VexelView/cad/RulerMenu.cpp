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
    addAction(TUpperToolbar::tr("Annotation"), [] { xMeasuresWidget::Start(xMeasure::Annotation); });
    addSeparator();
    const auto addClear = [this](const QString& text, bool all) {
        const auto isKept = [all](const xMeasure& measure) { return !all && measure.type == xMeasure::Annotation; };
        QAction* const clear = addAction(text, [isKept] {
            std::vector<xMeasure> kept;
            std::ranges::copy_if(xMeasures::GetAll(), std::back_inserter(kept), isKept);
            xMeasures::Change(std::move(kept), xMeasures::Event::Deleted, QObject::tr("Delete Measures"));
        });
        connect(this, &QMenu::aboutToShow, clear,
                [=] { clear->setEnabled(!std::ranges::all_of(xMeasures::GetAll(), isKept)); });
    };
    addClear(TUpperToolbar::tr("Clear All Measurements"), true);
    addClear(TUpperToolbar::tr("Clear All Except Annotations"), false);
    m_ruler->setPopup(this);
    m_ruler->show();
}

RulerMenu::~RulerMenu() {
    if (!m_ruler) return;
    m_ruler->setPopup(m_before);
    m_ruler->setHidden(m_hidden);
}
