/*
 * Draws the upper and lower jaw as two charts over one common selection. A click on either chart
 * comes through the event loop to Click, which changes the selection, drops teeth that can't be
 * chosen, redraws both charts and then calls SelectionChanged. The setters redraw too but don't
 * call SelectionChanged, so their callers must follow up themselves. Charts speak in names, which
 * are turned into numbers on the way in and back into text on the way out.
 */
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"

#include <QGraphicsSceneMouseEvent>
#include <QGraphicsView>
#include <QVBoxLayout>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TOverWidget.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

/// Remembers which keys were held, which the chart's signals don't tell.
class KeyChart : public TTeethView {
public:
    using TTeethView::TTeethView;
    Qt::KeyboardModifiers keys;

protected:
    void mousePressEvent(QGraphicsSceneMouseEvent* event) override {
        // Stored before the base class handles the press, so that the keys are there for the
        // signals it leads to.
        keys = event->modifiers();
        TTeethView::mousePressEvent(event);
    }
};

}  // namespace

TSelectTeethWidget::TSelectTeethWidget(bool replaces, QWidget* parent) : QWidget(parent), m_replaces(replaces) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    for (Jaw* const jaw : {&m_upper, &m_lower}) {
        const bool upper = jaw == &m_upper;
        auto* const chart = new KeyChart(upper ? JawboneType::Maxilla : JawboneType::Mandible);
        *jaw = {chart, page::Chart(column, upper ? "gwUpperJaw" : "gwLowerJaw", chart)};
        // Runs queued and reads the keys of the chart's latest press at that time.
        const auto click = [this, chart](const QString& name) { Click(TTeethUtil::ToFdi(name), chart->keys); };
        // The three signals are treated alike: the keys and the mode decide what a click does.
        connect(chart, &JawChart::addObject, this, click, Qt::QueuedConnection);
        connect(chart, &JawChart::appendObject, this, click, Qt::QueuedConnection);
        connect(chart, &JawChart::objectIdLeftClick, this, click, Qt::QueuedConnection);
        chart->takesAway = [this](const QString& name) {
            return !m_replaces && !m_single && std::ranges::count(m_selection.teeth, TTeethUtil::ToFdi(name)) > 0;
        };
        const auto menu = [this](const QString& name) {
            if (ToothMenu) ToothMenu(TTeethUtil::ToFdi(name));
        };
        connect(chart, &JawChart::objectIdRightClick, this, menu, Qt::QueuedConnection);
        connect(chart, &JawChart::placePointed, this, [this](const QString& name) {
            if (ToothPointed) ToothPointed(name.isEmpty() ? 0 : TTeethUtil::ToFdi(name));
        });
    }
}

// Only the views are switched; teeth selected in the hidden jaw stay selected.
void TSelectTeethWidget::SetMaxillaMandibleOnly(bool maxilla) {
    m_upper.view->setVisible(maxilla);
    m_lower.view->setVisible(!maxilla);
}

void TSelectTeethWidget::showCrossHair() {
    new TOverWidget(this);
}

// An empty list lets no tooth be chosen, whereas before the first call there is no limit.
void TSelectTeethWidget::SetSelectable(const std::vector<int>& teeth) {
    m_selectable = teeth;
    for (const Jaw& jaw : {m_upper, m_lower}) {
        // Locking all teeth first takes back what an earlier list had opened.
        jaw.chart->SetAllTeethMode(ToothEditMode::Locked);
        for (const int tooth : teeth) jaw.chart->SetToothMode(ToothText(tooth), ToothEditMode::Default);
    }
    SetSelection(m_selection.teeth);
}

void TSelectTeethWidget::SetPresent(std::vector<int> teeth) {
    m_present = std::move(teeth);
    UpdateTeethMap();
}

void TSelectTeethWidget::SetHidden(const std::vector<int>& teeth) {
    const QSize size = adjustSz({16, 16});
    const QPixmap sign = ThemedIcon("eye-off").pixmap(size);
    // All 32 places are visited, so that teeth no longer hidden lose their sign.
    for (const Jaw& jaw : {m_upper, m_lower})
        for (int order = 0; order < 32; ++order) {
            const int tooth = teeth::NumberOf(order);
            jaw.chart->SetIcon(ToothText(tooth), std::ranges::count(teeth, tooth) ? sign : QPixmap());
        }
}

void TSelectTeethWidget::SetSelection(std::vector<int> teeth) {
    m_selection.teeth = std::move(teeth);
    DropOthers();
    UpdateTeethMap();
}

// If 11 to 14 are selected and 12 isn't selectable, 11, 13 and 14 remain.
void TSelectTeethWidget::DropOthers() {
    if (m_selectable)
        std::erase_if(m_selection.teeth, [this](int tooth) { return !std::ranges::count(*m_selectable, tooth); });
}

void TSelectTeethWidget::Click(int tooth, Qt::KeyboardModifiers keys) {
    if (m_single)
        m_selection.teeth = {tooth};
    else
        m_selection.Click(tooth, keys & Qt::ShiftModifier, keys & Qt::ControlModifier, m_replaces);
    DropOthers();
    UpdateTeethMap();
    if (SelectionChanged) SelectionChanged();
}

void TSelectTeethWidget::UpdateTeethMap() const {
    for (const Jaw& jaw : {m_upper, m_lower}) {
        jaw.chart->reset();
        const auto set = [&](int tooth, ItemStatus status) {
            jaw.chart->setObjectInfo(ToothText(tooth), status, nullptr);
        };
        for (const int tooth : m_present) set(tooth, ItemStatus::Used);
        // Selected teeth come after the present ones to override their status. With 11 and 12
        // present and 12 and 13 selected, 11 is Used, 12 UsedSelected and 13 Pending.
        for (const int tooth : m_selection.teeth)
            set(tooth, std::ranges::count(m_present, tooth) ? ItemStatus::UsedSelected : ItemStatus::Pending);
        jaw.chart->updateItems();
    }
}
