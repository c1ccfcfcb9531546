/*
 * Fills a popup with one row for each kind of object that the workflows hold now, with buttons for
 * the lower jaw, the upper jaw, both and neither. A table ties each kind to numbers of object
 * types. Find() gathers the matching objects and Split() sorts them by jaw into those to show and
 * those to hide. The rows are settled once in the constructor, but the buttons keep a callback
 * that searches again whenever it runs.
 */
#include "VexelView/cad/TShowElementsWidget.h"

#include <QGridLayout>
#include <QLabel>
#include <QToolButton>
#include <set>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/cad/ShowButton.h"
#include "VexelView/cad/review/ReviewTools.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/xButtonHoldOpacityController.h"

namespace {

struct Element {
    const char* text;
    std::set<int> types;
    bool ofStep = false;  ///< a crown lies there once for each step
};
// The numbers are compared with GetType() as int, so a change to the enumeration of object types
// has to be followed here.
const Element elements[]{
    {QT_TRANSLATE_NOOP("QObject", "Crowns"), {2, 5, 6, 7, 8, 9, 11, 12, 23, 95}, true},
    {QT_TRANSLATE_NOOP("QObject", "Bottoms"), {3, 86, 120, 221}},
    {QT_TRANSLATE_NOOP("QObject", "Minimal Thicknesses"), {4, 121, 118, 117}},
    {QT_TRANSLATE_NOOP("QObject", "Emergency Profiles"), {62}},
    {QT_TRANSLATE_NOOP("QObject", "Implant Connections/Supports"), {65}},
    {QT_TRANSLATE_NOOP("QObject", "Abutments && Screws"), {16, 18, 74, 68, 63, 108}},
    {QT_TRANSLATE_NOOP("QObject", "Interfaces"), {99}},
    {QT_TRANSLATE_NOOP("QObject", "Implants"), {22}},
};

/// Of the selected workflow, or else of all.
std::vector<xVisualObject*> Find(const Element& element) {
    std::vector<xVisualObject*> found;
    const auto add = [&](const std::vector<xVisualObject*>& objects) {
        for (xVisualObject* const object : objects)
            if (element.types.contains(static_cast<int>(object->GetType()))) found.push_back(object);
    };
    // With no active workflow this is null and the test below lets every xReconstruction pass;
    // otherwise only the active one does. Other kinds of reconstruction are skipped.
    const xReconstructionBase* const active = xDocument::GetInstance()->GetActiveReconstruction();
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        auto* const workflow = dynamic_cast<xReconstruction*>(known.get());
        if (!workflow || (active && active != workflow)) continue;
        // Searching the groups would find the crowns of other steps too, so the search ends with
        // the objects of the current one.
        if (element.ofStep) {
            add(workflow->GetCurrent().GetStepObjects());
            continue;
        }
        for (const xObjectsSubGroup& group : workflow->GetReconstructionObjects(true))
            if (!group.hidden) add(group.objects);
    }
    return found;
}

// With maxilla set and mandible not, an upper crown goes to shown and a lower one to hidden. With
// neither set, whatever was found is hidden.
ShowButton::Targets Split(const Element& element, bool maxilla, bool mandible) {
    ShowButton::Targets targets;
    for (xVisualObject* const object : Find(element))
        ((object->GetMaxilla() ? maxilla : mandible) ? targets.shown : targets.hidden).push_back(object);
    return targets;
}

}  // namespace

bool TShowElementsWidget::IsUseful() {
    return std::ranges::any_of(elements, [](const Element& element) { return !Find(element).empty(); });
}

TShowElementsWidget::TShowElementsWidget(QWidget* anchor) : QFrame(anchor, Qt::Popup) {
    // The popup deletes itself when a click elsewhere closes it, so a plain pointer to it must not
    // be kept.
    setAttribute(Qt::WA_DeleteOnClose);
    StyleReviewFrame(*this, "ProceedWithWidget");
    auto* const rows = new QGridLayout(this);
    rows->setContentsMargins(6, 6, 6, 6);
    rows->setSpacing(2);
    auto* const title = new QLabel("<b>" + QObject::tr("Show/Hide Elements") + "</b>");
    rows->addWidget(title, 0, 0, 1, 5);
    const QString hold = xButtonHoldOpacityController::Hint();
    for (const Element& element : elements) {
        if (Find(element).empty()) continue;
        const int row = rows->rowCount();
        int column = 0;
        const auto add = [&](const char* name, const char* icon, const QString& hint, const QString& step, bool maxilla,
                             bool mandible) {
            auto* const place = new QHBoxLayout;
            rows->addLayout(place, row, column++);
            QToolButton* const button = page::IconButton(place, name, icon, hint, false);
            // The callback refers to the element after the loop is over. That holds because the
            // table is static.
            new ShowButton(
                button, step, [&element, maxilla, mandible] { return Split(element, maxilla, mandible); }, false);
        };
        add("btnMandible", "ik_showMandible", QObject::tr("Show Mandibular Elements Only") + hold,
            QObject::tr("Show Mandibular Elements"), false, true);
        add("btnMaxilla", "ik_showMaxilla", QObject::tr("Show Maxillary Elements Only") + hold,
            QObject::tr("Show Maxillary Elements"), true, false);
        add("btnAll", "ik_showMaxillaMandible", QObject::tr("Show All Elements") + hold,
            QObject::tr("Show All Elements"), true, true);
        add("btnNone", "ik_showNone", QObject::tr("Hide All Elements"), QObject::tr("Hide All Elements"), false, false);
        // A label without a buddy draws ampersands as they are, so "Abutments && Screws" has to
        // become "Abutments & Screws" here.
        rows->addWidget(new QLabel(QObject::tr(element.text).replace("&&", "&")), row, column);
    }
    move(anchor->mapToGlobal(QPoint(0, anchor->height() + 2)));
}
