/*
 * Gives the selected implant or pin its handles and the others a mark each, and passes mouse, key
 * and view events on to these tools. The selected item's tool is asked first, and the marks get
 * what it leaves. When the selection or the set of items changes, LoadSelection throws the tools
 * away, makes new ones and shows them in the views remembered so far. The function at the end
 * tells the host how to make this tool and two others.
 */
#include "VexelView/items/xImplantPinSelectionTool.h"

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xMatchingTool.h"
#include "VexelView/items/xToothMarkerTool.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidgetBase.h"

xImplantPinSelectionTool::xImplantPinSelectionTool(ViewHost& host) : m_host(host) {
    LoadSelection();
}
xImplantPinSelectionTool::~xImplantPinSelectionTool() = default;

void xImplantPinSelectionTool::ClearSelection() {
    m_selected.reset();
    m_others.clear();
}

// Element 0 is always there, so callers may read it unchecked; it is null when nothing is
// selected. Only the first selected item found goes into it, a further one is listed with the
// others. With A and B unselected the result is null, A, B.
std::vector<TPin*> xImplantPinSelectionTool::Items() const {
    std::vector<TPin*> items{nullptr};
    if (!m_host.Items3D()) return items;
    for (TObject3D* const object : m_host.Items3D()->AllItems()) {
        auto* const item = dynamic_cast<TPin*>(object);
        if (!item || item->IsDeleted() || !item->GetPolyObjectVTK()) continue;
        if (item->IsSelected() && !items[0]) {
            items[0] = item;
        } else {
            items.push_back(item);
        }
    }
    return items;
}

// Destroys the present tools, so no pointer to one may be used after this call. The new tools know
// no view yet, hence the Shown event for each view at the end.
void xImplantPinSelectionTool::LoadSelection() {
    ClearSelection();
    m_items = Items();
    if (m_items[0]) m_selected = std::make_unique<xImplantPinSelectedTool>(m_host, *m_items[0]);
    for (std::size_t i = 1; i < m_items.size(); ++i) {
        m_others.push_back(std::make_unique<xImplantPinTool>(m_host, *m_items[i]));
    }
    for (xViewWidgetBase* const view : m_views) Pass(view, TViewEvent::Shown);
}

void xImplantPinSelectionTool::DeleteFromItem(TObject3D* item) {
    if (m_selected && &m_selected->Item() == item) m_selected.reset();
    std::erase_if(m_others, [&](const auto& tool) { return &tool->Item() == item; });
    std::erase(m_items, item);
}

// A destroyed view is forgotten here but still passed on, so that the tools can drop their icons
// for it. Nothing is rebuilt during a left drag, as the selected tool may be moving its item.
void xImplantPinSelectionTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    if (event == TViewEvent::Destroyed) {
        std::erase(m_views, view);
    } else if (std::find(m_views.begin(), m_views.end(), view) == m_views.end()) {
        m_views.push_back(view);
    }
    // Pages and undo add, remove and select items too.
    if (event == TViewEvent::Rendered && !m_leftDrag && m_items != Items()) LoadSelection();
    Pass(view, event);
}

void xImplantPinSelectionTool::Pass(xViewWidgetBase* view, TViewEvent event) {
    if (m_selected) m_selected->OnViewWidgetEvent(view, event);
    for (const auto& tool : m_others) tool->OnViewWidgetEvent(view, event);
}

// A tool overwrites the result only if it is nearer than the one before, so the nearest mark wins.
// Only tools of m_others write to it, which makes the cast back valid.
xImplantPinTool* xImplantPinSelectionTool::Pick(int x, int y, xViewWidgetBase* view) {
    const TImageType type = view->GetImageType();
    if (type == TImageType::STLSurface || type == TImageType::Preview3D) return nullptr;
    xToolPickResult result;
    for (const auto& tool : m_others) tool->OnPick(x, y, 0, view, result);
    return static_cast<xImplantPinTool*>(result.Tool);
}

bool xImplantPinSelectionTool::OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys,
                                           xViewWidgetBase* view) {
    if (m_selected && m_selected->OnMouseMove(x, y, lastX, lastY, keys, view)) return true;
    if (m_leftDrag || m_rightDrag) return false;
    const xImplantPinTool* const hit = Pick(x, y, view);
    for (const auto& tool : m_others) tool->SetHovered(tool.get() == hit);
    if (hit) view->setCursor(Qt::PointingHandCursor);
    return hit != nullptr;
}

bool xImplantPinSelectionTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // Set even if the press hits nothing, because it holds off hovering and rebuilding until the
    // release.
    m_leftDrag = true;
    if (m_selected && m_selected->OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (keys != 0 || !m_host.Items3D()) return false;
    if (const xImplantPinTool* const hit = Pick(x, y, view)) {
        // Taken before LoadSelection, which destroys the tool that hit points to.
        TPin& item = hit->Item();
        m_host.Items3D()->UpdateSelection(&item);
        LoadSelection();
        m_host.OnItemSelect(&item, false);
        // The press that selects an item also takes hold of it.
        if (m_selected) m_selected->OnMouseLeftBeginDrag(x, y, keys, view);
        m_host.Draw();
        return true;
    }
    // A press on free space of a slice ends the selection.
    if (m_selected && !Is3DLike(view->GetImageType()) && m_host.GetLayoutType() != _WIZARD_STL_LIBRARY) {
        m_host.Items3D()->UpdateSelection(nullptr);
        LoadSelection();
        m_host.Draw();
    }
    return false;
}

bool xImplantPinSelectionTool::OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    m_leftDrag = false;
    return m_selected && m_selected->OnMouseLeftEndDrag(x, y, keys, view);
}

bool xImplantPinSelectionTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    m_rightDrag = true;
    m_press[0] = x, m_press[1] = y;
    return m_selected && m_selected->OnMouseRightBeginDrag(x, y, keys, view);
}

bool xImplantPinSelectionTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // A release whose press was not seen here is ignored.
    if (!std::exchange(m_rightDrag, false)) return false;
    if (m_selected && m_selected->OnMouseRightEndDrag(x, y, keys, view)) return true;
    // One pixel of slip on each axis still makes a click: from 100, 100 to 101, 99 does, to 102,
    // 100 does not.
    const bool click = std::abs(x - m_press[0]) <= 1 && std::abs(y - m_press[1]) <= 1;
    const xImplantPinTool* const hit = click ? Pick(x, y, view) : nullptr;
    if (!hit) return false;
    // The mouse comes in device pixels from the bottom, the widget counts logical ones from the
    // top. At ratio 2 and height 400, y 100 becomes 400 - 50 = 350.
    const double ratio = view->devicePixelRatioF();
    return m_host.ShowObjectPopup(&hit->Item(),
                                  view->mapToGlobal(QPoint(int(x / ratio), int(view->height() - y / ratio))));
}

bool xImplantPinSelectionTool::OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view) {
    return m_selected && m_selected->OnKeyPress(key, keys, view);
}

void RegisterItems(ViewHost& host) {
    host.Tools.Register(TActiveTool::ImplantPinSelection,
                        [&host](QObject*) { return std::make_unique<xImplantPinSelectionTool>(host); });
    // Needs the item collection as target; with another object or null the cast gives null and no
    // tool is made.
    host.Tools.Register(TActiveTool::Teeth, [&host](QObject* target) -> std::unique_ptr<xActiveTool> {
        auto* const items = qobject_cast<TItem3DCollection*>(target);
        return items ? std::make_unique<xToothMarkerTool>(host, *items) : nullptr;
    });
    host.Tools.Register(TActiveTool::Matching, [&host](QObject* target) -> std::unique_ptr<xActiveTool> {
        auto* const items = qobject_cast<TItem3DCollection*>(target);
        return items ? std::make_unique<xMatchingTool>(host, *items) : nullptr;
    });
}
