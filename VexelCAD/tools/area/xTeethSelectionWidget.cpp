/*
 * Shows names at places in space and turns a press and release on the same name into one call of
 * Clicked. The press stores an index into the list, which claims the mouse until the release takes
 * it back. The selected flag only picks a colour here.
 */
#include "VexelCAD/tools/area/xTeethSelectionWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewWidget.h"

namespace {
const xColor selectedColor(0.22f, 0.87f, 0.13f), otherColor(0.6f, 0.6f, 0.6f);
}

void xTeethSelectionWidget::SetTeeth(std::vector<Tooth> teeth) {
    m_teeth = std::move(teeth);
    // The index belongs to the old list, so a list set in mid-press drops that click.
    m_pressed = -1;
    std::vector<ToolLabels::Label> labels;
    for (const Tooth& tooth : m_teeth)
        labels.push_back({tooth.name, tooth.place, tooth.selected ? selectedColor : otherColor});
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

int xTeethSelectionWidget::Find(int x, int y, const xViewWidget* view) const {
    constexpr double Around = 4;
    if (!view->IsViewMode3D()) return -1;
    for (int i = 0; i < static_cast<int>(m_teeth.size()); ++i)
        if (ToolLabels::IsAt({m_teeth[i].name, m_teeth[i].place}, x, y, *view, Around)) return i;
    return -1;
}

bool xTeethSelectionWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    return m_pressed >= 0 || Find(x, y, view) >= 0;
}

bool xTeethSelectionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // With a modifier key held, the press is left to others.
    m_pressed = keys == TModifierKeys::None ? Find(x, y, view) : -1;
    return m_pressed >= 0;
}

bool xTeethSelectionWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    const int pressed = std::exchange(m_pressed, -1);
    if (pressed < 0) return false;
    if (Find(x, y, view) == pressed && Clicked) Clicked(m_teeth[pressed].name);
    return true;
}
