/*
 * Lends the toolbar's ruler button another popup menu for as long as this object lives. The
 * constructor notes the button's former menu and whether it was hidden, fills this menu and puts
 * it in place; the destructor gives both back. An entry either asks the measures widget for a new
 * measure or replaces the shared list in xMeasures.
 */
#include "VexelView/cad/RulerMenu.h"

#include "VexelCAD/tools/measures/xMeasuresWidget.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"

RulerMenu::RulerMenu(TMainForm& form, xMeasuresWidget& measures, QWidget* parent)
    : QMenu(parent),
      m_ruler(form.UpperToolbar->Button(TUpperToolbar::tr("Ruler"))),
      m_before(m_ruler->menu()),
      m_hidden(m_ruler->isHidden()) {
    for (const auto& [text, type] : {std::pair(TUpperToolbar::tr("Plane"), xMeasure::Plane),
                                     {TUpperToolbar::tr("Sphere"), xMeasure::Sphere},
                                     {TUpperToolbar::tr("Tetrahedron"), xMeasure::Tetrahedron},
                                     {TUpperToolbar::tr("Distance"), xMeasure::Distance},
                                     {TUpperToolbar::tr("Angle"), xMeasure::Angle},
                                     {TUpperToolbar::tr("Landmark"), xMeasure::Landmark},
                                     {TUpperToolbar::tr("Annotation"), xMeasure::Annotation},
                                     {TUpperToolbar::tr("ROI"), xMeasure::Polygon}}) {
        connect(addAction(text), &QAction::triggered, &measures,
                [&measures, type = type] { measures.AddMeasure(type); });
        if (type == xMeasure::Tetrahedron || type == xMeasure::Polygon) addSeparator();
    }
    const auto addClear = [this](const QString& text, bool all) {
        const auto isKept = [all](const xMeasure& measure) { return !all && measure.type == xMeasure::Annotation; };
        QAction* const clear = addAction(text, [isKept] {
            std::vector<xMeasure> kept;
            // What stays is handed over as the complete new list: with two distances and one
            // annotation, the first entry passes an empty list and the second a list of one.
            std::ranges::copy_if(xMeasures::GetAll(), std::back_inserter(kept), isKept);
            xMeasures::Change(std::move(kept), xMeasures::Event::Deleted, QObject::tr("Delete Measures"));
        });
        // Checked again at each opening. `all_of` is also true for an empty list, so without
        // measures both entries are disabled.
        connect(this, &QMenu::aboutToShow, clear,
                [=] { clear->setEnabled(!std::ranges::all_of(xMeasures::GetAll(), isKept)); });
    };
    addClear(TUpperToolbar::tr("Clear All Measurements"), true);
    addClear(TUpperToolbar::tr("Clear All Except Annotations"), false);
    m_ruler->setPopup(this);
    m_ruler->show();
}

RulerMenu::~RulerMenu() {
    // The QPointer is null once the button has been destroyed, and then there is nothing to give
    // back.
    if (!m_ruler) return;
    m_ruler->setPopup(m_before);
    m_ruler->setHidden(m_hidden);
}
