/*
 * Draws a chart for each jaw and turns clicks on it into callbacks with FDI tooth numbers. The
 * mode given at construction decides the hints and whether teeth can be added, removed and shifted
 * or only selected. The owner sets the callbacks before the user can click, and passes the state
 * back through SetTeeth, which builds the charts anew each time. The chart's item states also
 * steer behaviour: the one for the selected crown sets its colour and allows dragging.
 */
#include "VexelView/cad/segmentation/TSelectCrownSegmentationTeethWidget.h"

#include <QGraphicsPixmapItem>
#include <QGraphicsView>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/segmentation/ToothColors.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"

namespace {

/// Crowns have the colours here that they have on the scan.
class CrownChart : public TTeethView {
public:
    using TTeethView::TTeethView;

protected:
    void Paint(const Place& place, ItemStatus look) override {
        const bool chosen = look == ItemStatus::ToothColour;
        if (!chosen && look != ItemStatus::ToothColourLight) return TTeethView::Paint(place, look);
        // The base class paints the tooth as a free one first, and then its picture is replaced by
        // one tinted with the crown's colour. The other order would lose the tint.
        TTeethView::Paint(place, ItemStatus::Free);
        const QColor colour = GetToothColor(TTeethUtil::ToFdi(place.Name), chosen).GetQColor();
        // The cast isn't checked, so the body of a place has to be a pixmap item.
        static_cast<QGraphicsPixmapItem*>(place.Body)->setPixmap(blendImageWithColor(place.Picture, colour, 200));
    }
};

}  // namespace

TSelectCrownSegmentationTeethWidget::TSelectCrownSegmentationTeethWidget(const std::vector<int>& jaws,
                                                                         CrownSelectionMode mode, QWidget* parent)
    : QWidget(parent), m_mode(mode) {
    setObjectName("selectTeethWidget");
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    const auto hint = [&](const char* name, const QString& text) { page::Text(column, name, text)->setWordWrap(true); };
    if (mode == SegmentCrowns) {
        hint("labelAdd", tr("Click on Tooth marker to add or select Crown"));
        hint("labelRemove", tr("ALT + Click on Tooth marker to remove Crown"));
        hint("labelShift", tr("Click and Drag a Tooth marker to shift Teeth"));
    } else if (mode == CorrectTeeth) {
        hint("labelAdd", tr("Click on Tooth marker to add or select Tooth"));
        hint("labelRemove", tr("ALT + Click on Tooth marker to remove Tooth"));
        hint("labelShift", tr("Click and Drag a Tooth marker to shift Teeth"));
    } else {
        hint("labelSelect", tr("Click on available Tooth marker to select Crown"));
    }
    for (const int jaw : jaws) {
        const bool upper = jaw == xDocument::Maxilla;
        auto* const chart = new CrownChart(upper ? JawboneType::Maxilla : JawboneType::Mandible);
        m_jaws[jaw] = {
            chart, page::Chart(column, upper ? "gwUpperJaw" : "gwLowerJaw", chart),
            page::Button(buttons, upper ? "btnMaxilla" : "btnMandible", upper ? tr("Maxilla") : tr("Mandible"), true)};
        // With a single jaw there is nothing to switch to, so its button stays hidden.
        m_jaws[jaw].button->setVisible(jaws.size() > 1);
        // Queued, like the chart's signals in Connect, so the handler runs after the click has
        // been dealt with. Handlers may reset the charts, which shouldn't happen in the middle of
        // a chart's own event.
        connect(
            m_jaws[jaw].button, &QToolButton::clicked, this, [this, jaw] { OnJawSwitched(jaw); }, Qt::QueuedConnection);
        Connect(*chart);
    }
}

void TSelectCrownSegmentationTeethWidget::Connect(TTeethView& chart) {
    // The chart names teeth as the user sees them, and callers expect FDI numbers: with US numbers
    // "14" becomes 26.
    const auto choose = [this](const QString& name) { OnSelectionChanged(TTeethUtil::ToFdi(name)); };
    connect(&chart, &JawChart::objectIdLeftClick, this, choose, Qt::QueuedConnection);
    // Selecting is all that this mode offers, so the signals for adding, removing and shifting
    // stay unconnected, and OnToothRemoved and OnTeethShifted aren't needed.
    if (m_mode == SelectCrown) return chart.SetAllTeethMode(ToothEditMode::SelectOnly);
    chart.SetAllTeethMode(ToothEditMode::AllowRemove);
    // Adding and selecting end in the same callback, so the owner has to find out for itself
    // whether the tooth is new.
    connect(&chart, &JawChart::addObject, this, choose, Qt::QueuedConnection);
    connect(
        &chart, &JawChart::removeObject, this, [this](const QString& name) { OnToothRemoved(TTeethUtil::ToFdi(name)); },
        Qt::QueuedConnection);
    connect(
        &chart, &JawChart::shiftObject, this,
        [this](const QString& from, const QString& to) {
            OnTeethShifted(TTeethUtil::ToFdi(from), TTeethUtil::ToFdi(to));
        },
        Qt::QueuedConnection);
    // Only the selected crown can be dragged, as SetTeeth gives this status to no other tooth.
    chart.canShift = [&chart](const QString& name) { return chart.getObjectStatus(name) == ItemStatus::ToothColour; };
}

// Changes only what is visible. It doesn't call OnJawSwitched, so the owner can call it from that
// handler without a loop.
void TSelectCrownSegmentationTeethWidget::ShowJaw(int jaw) {
    for (const auto& [own, shown] : m_jaws) {
        shown.view->setVisible(own == jaw);
        shown.button->setChecked(own == jaw);
    }
}

void TSelectCrownSegmentationTeethWidget::SetTeeth(const std::vector<int>& wanted, const std::vector<int>& crowns,
                                                   int selected) {
    for (const auto& [jaw, shown] : m_jaws) {
        // Clears the old states first, so a tooth that is in none of the lists now becomes plain
        // again.
        shown.chart->reset();
        const auto set = [&, chart = shown.chart](int tooth, ItemStatus status) {
            chart->setObjectInfo(ToothText(tooth), status, nullptr);
        };
        // Later calls override earlier ones. With 11 and 12 wanted, a crown at 12 and 12 selected,
        // 11 stays marked as free, while 12 goes from marked to highlighted and ends in the full
        // crown colour. A selected tooth without a crown stays highlighted, except in SelectCrown
        // mode, where it isn't highlighted at all.
        for (const int tooth : wanted) set(tooth, ItemStatus::FreeMarked);
        if (selected && m_mode != SelectCrown) set(selected, ItemStatus::HighlightedSelected);
        for (const int tooth : crowns)
            set(tooth, tooth == selected ? ItemStatus::ToothColour : ItemStatus::ToothColourLight);
        shown.chart->updateItems();
    }
}
