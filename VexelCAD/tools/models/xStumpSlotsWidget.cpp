/*
 * Shows a label beside each stump and turns a click on it into a request to switch between die and
 * no die. Other clicks in the space view go on to the margin line tool.
 */
#include "VexelCAD/tools/models/xStumpSlotsWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/views/xViewWidget.h"

// Used both for drawing and for finding a click, so that the two agree on the text.
static QString NameOf(const xStumpSlotsWidget::Stump& stump) {
    return (stump.getsDie ? QObject::tr("Die") : QObject::tr("No Die")) + ' ' + ToothText(stump.tooth);
}

void xStumpSlotsWidget::SetStumps(std::vector<Stump> stumps) {
    m_stumps = std::move(stumps);
    std::vector<ToolLabels::Label> names;
    for (const Stump& stump : m_stumps)
        names.push_back({NameOf(stump), stump.place, stump.getsDie ? xColor(0.22f, 0.87f, 0.13f) : xColor(1, 1, 1)});
    m_names.Show(names);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xStumpSlotsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    for (const Stump& stump : m_stumps) {
        if (!ToolLabels::IsAt({NameOf(stump), stump.place}, x, y, *view)) continue;
        // The stump itself isn't changed here; its label follows when the owner calls SetStumps.
        if (Chosen) Chosen(stump.tooth, !stump.getsDie);
        return true;
    }
    return xMarginLinesWidget::OnMouseLeftBeginDrag(x, y, keys, view);
}
