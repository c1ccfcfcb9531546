/*
 * Finds the measurement that a click hits, offers a menu for it and carries out what is chosen
 * there. Open gives the menu's actions only the id, and they look it up again when triggered, so a
 * list that changed meanwhile leaves no stale iterator behind. Edit and RemoveMeasure alter a copy
 * of the whole list and hand that to xMeasures::Change with the name of the step.
 */
#include "VexelCAD/tools/measures/MeasureMenu.h"

#include <QInputDialog>
#include <QMenu>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/measures/MeasuresInView.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/xViewWidget.h"

namespace {

/// The number of the one under the mouse, by its lines or its text; -1: none.
int FindMeasure(QPoint at, const xViewWidget& view) {
    int found = -1;
    // The reach in display pixels shrinks to each closer line found, so the nearest wins.
    double nearest = 6 * view.GetPixelRatio();
    for (const xMeasure& measure : xMeasures::GetAll()) {
        if (!measure.visible || !measure.IsFinalized()) continue;
        // A hit on the text ends the search, even if a line of an earlier measurement was closer.
        if (ToolLabels::IsAt(MeasureLabel(measure), at.x(), at.y(), view)) return measure.id;
        // All lines begin at the first place.
        const ml::vec3d start = view.WorldToDisplay(ml::vec3d(measure.points.front()));
        for (const ml::vec3f& point : measure.points) {
            const double away = DisplayDistance(start, view.WorldToDisplay(ml::vec3d(point)), at.x(), at.y());
            if (away >= nearest) continue;
            nearest = away;
            found = measure.id;
        }
    }
    return found;
}

void Edit(int id, QWidget* parent) {
    std::vector<xMeasure> all = xMeasures::GetAll();
    const auto measure = std::ranges::find(all, id, &xMeasure::id);
    if (measure == all.end()) return;
    const QString text =
        QInputDialog::getMultiLineText(parent, QObject::tr("Edit"), QObject::tr("Annotation"), measure->annotation)
            .trimmed();
    // A cancelled dialog gives an empty text too, so cancelling, blanking and leaving it as it was
    // all end without a step.
    if (text.isEmpty() || text == measure->annotation) return;
    measure->annotation = text;
    xMeasures::Change(std::move(all), xMeasures::Event::Name, QObject::tr("Edit Annotation"));
}

bool Open(QPoint at, QPoint place, xViewWidget& view) {
    const int id = HasObjectMenu() && view.IsViewMode3D() ? FindMeasure(at, view) : -1;
    const auto measure = std::ranges::find(xMeasures::GetAll(), id, &xMeasure::id);
    if (measure == xMeasures::GetAll().end()) return false;
    const QString name = ' ' + xDocument::GetObjectTypes().value(static_cast<int>(measure->type));
    auto* const menu = new QMenu(&view);
    menu->setObjectName("measureMenu");
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (measure->type == xMeasure::Annotation) {
        // Queued, so that the dialog opens after the menu has finished with the click. With the
        // view as context the connection ends when the view does.
        QObject::connect(
            menu->addAction(QObject::tr("Edit") + name), &QAction::triggered, &view, [id, &view] { Edit(id, &view); },
            Qt::QueuedConnection);
        menu->addSeparator();
    }
    QObject::connect(menu->addAction(QObject::tr("Remove") + name), &QAction::triggered, &view,
                     [id] { RemoveMeasure(id); });
    menu->popup(place);
    return true;
}

}  // namespace

void RemoveMeasure(int id) {
    std::vector<xMeasure> rest = xMeasures::GetAll();
    std::erase_if(rest, [id](const xMeasure& measure) { return measure.id == id; });
    xMeasures::Change(std::move(rest), xMeasures::Event::Deleted, QObject::tr("Delete Measure"));
}

void RegisterMeasureMenu() {
    ViewInput::MeasureMenu = Open;
}
