/*
 * Keeps one tool per measurement and decides which of them gets the mouse. A press is offered to
 * the tools in order, and the one that takes it receives the moves and the release until the
 * button is up. An unfinished measurement comes before the others and shuts them out of presses.
 * SetMode is the way to start, end, rebuild or forget measurements; it keeps the list free of a
 * second unfinished one. View events go to all tools, which choose for themselves.
 */
#include "VexelView/measure/xMeasurementsTool.h"

#include <algorithm>

#include "VexelView/measure/DensityDisplay.h"
#include "VexelView/measure/TItem2D.h"
#include "VexelView/measure/xMeasurementTool.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewHost.h"

xMeasurementsTool::xMeasurementsTool(ViewHost& host) : m_host(host) {}
xMeasurementsTool::~xMeasurementsTool() = default;

xMeasurementTool* xMeasurementsTool::Drawing() const {
    const auto found = std::find_if(m_tools.begin(), m_tools.end(), [](const auto& tool) { return tool->IsDrawing(); });
    return found == m_tools.end() ? nullptr : found->get();
}

// Lines of all other tools count, but labels only of those earlier in the list. For A, B, C the
// label of B avoids that of A, and C avoids both, so two labels never wait for each other.
QList<QPolygonF> xMeasurementsTool::LinesBeside(const xMeasurementTool& tool, const xViewWidgetBase* view) const {
    QList<QPolygonF> lines;
    bool before = true;
    for (const auto& other : m_tools) {
        if (other.get() == &tool) {
            before = false;
            continue;
        }
        if (QPolygonF line = other->Lines(view); !line.isEmpty()) lines << line;
        if (const QRectF label = other->LabelRect(view); before && !label.isEmpty()) lines << QPolygonF(label);
    }
    return lines;
}

void xMeasurementsTool::Drop(TItem2D& item) {
    // The tool goes first because it holds a reference to the item.
    DeleteFromItem(&item);
    m_host.Items2D()->DeleteItem(&item, true);
}

bool xMeasurementsTool::SetMode(TMode mode, TItem2D* item) {
    xMeasurementTool* const drawing = Drawing();
    switch (mode) {
        case TMode::Create:
            // A drawing that already has points isn't given up for a new one. One without points
            // is replaced.
            if (!item || (drawing && drawing->GetOwner().GetPointCount() > 0)) return false;
            if (drawing) Drop(drawing->GetOwner());  // the user chose again
            item->StartDraw();
            m_tools.push_back(std::make_unique<xMeasurementTool>(m_host, *item));
            return true;
        case TMode::Clear:
            // Points into the list and would dangle after the clearing.
            m_busy = nullptr;
            m_tools.clear();
            return true;
        case TMode::Rebuild:
            // Clearing first prevents second tools for the same items. The new ones show nothing
            // until a view event reaches them.
            SetMode(TMode::Clear);
            for (TObject3D* const each : m_host.Items2D()->AllItems()) {
                if (auto* const known = dynamic_cast<TItem2D*>(each))
                    m_tools.push_back(std::make_unique<xMeasurementTool>(m_host, *known));
            }
            return true;
        case TMode::Delete:
            DeleteFromItem(item);
            return true;
        case TMode::FinishLast:
            if (!drawing) return false;
            if (drawing->HasEnoughPoints()) {
                // There is no view here, so a region ended this way gets no statistic from Finish.
                drawing->Finish(nullptr);
            } else {
                Drop(drawing->GetOwner());
            }
            m_host.Items2D()->SetMode(0);
            return true;
    }
    return false;
}

void xMeasurementsTool::ShowBoneDensity(bool on) {
    // Asking for the present state again keeps the existing display instead of building a new one.
    if (on != IsBoneDensityShown()) m_density = on ? std::make_unique<DensityDisplay>(m_host) : nullptr;
}

void xMeasurementsTool::DeleteFromItem(TObject3D* item) {
    std::erase_if(m_tools, [&](const auto& tool) {
        if (&tool->GetOwner() != item) return false;
        // The tool may be deleted in the middle of its own drag; the release must not reach it
        // then.
        if (m_busy == tool.get()) m_busy = nullptr;
        return true;
    });
}

bool xMeasurementsTool::OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) {
    xMeasurementTool* const only = m_busy ? m_busy : Drawing();
    if (only) return only->OnMouseMove(x, y, lastX, lastY, keys, view);
    xMeasurementTool* taker = nullptr;
    for (const auto& tool : m_tools) {
        if (!taker && tool->OnMouseMove(x, y, lastX, lastY, keys, view)) {
            taker = tool.get();
        } else if (taker) {
            // Tools before the taker have just found nothing under the mouse and cleared their
            // highlight themselves. Those after it weren't asked and have to be told.
            tool->Leave();
        }
    }
    return taker;
}

bool xMeasurementsTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    m_busy = nullptr;
    xMeasurementTool* const drawing = Drawing();
    for (const auto& tool : m_tools) {
        if ((drawing && tool.get() != drawing) || !tool->OnMouseLeftBeginDrag(x, y, keys, view)) continue;
        m_busy = tool.get();
        return true;
    }
    return false;
}

bool xMeasurementsTool::OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // Cleared before the call, so the button counts as free whatever the release sets off.
    xMeasurementTool* const busy = std::exchange(m_busy, nullptr);
    return busy && busy->OnMouseLeftEndDrag(x, y, keys, view);
}

bool xMeasurementsTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    m_pressX = x, m_pressY = y;
    bool used = false;
    // No early exit: each tool must note where the button went down, as it compares that with the
    // release.
    for (const auto& tool : m_tools) used |= tool->OnMouseRightBeginDrag(x, y, keys, view);
    return used && !Drawing();
}

bool xMeasurementsTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    if (xMeasurementTool* const drawing = Drawing()) {
        // Dragging zooms.
        const bool click = std::abs(x - m_pressX) <= 1 && std::abs(y - m_pressY) <= 1;
        // Without a point there is nothing to end, so the click is left to others.
        if (!click || drawing->GetOwner().GetPointCount() == 0) return false;
        if (drawing->HasEnoughPoints()) {
            drawing->Finish(view);
            return true;
        }
        // Gives up the measurement, for instance an outline with 2 points. With 3 it would have
        // been finished above.
        return SetMode(TMode::FinishLast);
    }
    for (std::size_t i = 0; i < m_tools.size(); ++i) {  // the menu may delete
        if (m_tools[i]->OnMouseRightEndDrag(x, y, keys, view)) return true;
    }
    return false;
}

void xMeasurementsTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    if (m_density) m_density->OnViewWidgetEvent(view, event);
    for (const auto& tool : m_tools) tool->OnViewWidgetEvent(view, event);
}
