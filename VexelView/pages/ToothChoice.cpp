/*
 * Puts a tooth chart into a column and lets clicks toggle teeth in the caller's list. Taken teeth
 * are marked and locked first; both click signals then run one toggle, which updates list and
 * chart together.
 */
#include "VexelView/pages/ToothChoice.h"

#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"

JawChart* page::ToothChoice(QBoxLayout* column, const char* name, JawboneType jaw, const QStringList& taken,
                            QStringList& chosen) {
    auto* const chart = new TTeethView(jaw);
    page::Chart(column, name, chart);
    for (const QString& tooth : taken) {
        chart->setObjectInfo(tooth, ItemStatus::Collision, nullptr);  // red
        chart->SetToothMode(tooth, ToothEditMode::Locked);
    }
    for (const QString& tooth : chosen) chart->setObjectInfo(tooth, ItemStatus::Pending, nullptr);
    chart->updateItems();
    const auto toggle = [&chosen, chart](const QString& tooth) {
        // The removal doubles as the test: nothing removed means that the tooth wasn't chosen yet
        // and is appended.
        const bool left = chosen.removeAll(tooth) > 0;
        if (!left) chosen << tooth;
        chart->setObjectInfo(tooth, left ? ItemStatus::Free : ItemStatus::Pending, nullptr);
        chart->updateItems();
    };
    chart->takesAway = [&chosen](const QString& tooth) { return chosen.contains(tooth); };
    QObject::connect(chart, &JawChart::addObject, chart, toggle);
    QObject::connect(chart, &JawChart::appendObject, chart, toggle);
    return chart;
}
