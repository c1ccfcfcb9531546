/*
 * Lends the document's views a temporary arrangement and gives the former one back. m_saved holds
 * a value just while an arrangement is applied, so a second Apply and a lone Restore do nothing.
 */
#include "VexelCAD/views/xMementoViewLayout.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewLayout.h"

xViewLayout* xMementoViewLayout::GetLayout() {
    return dynamic_cast<xViewLayout*>(xDocument::GetViewLayout().get());
}

void xMementoViewLayout::Apply(TViewLayout layout, std::vector<std::pair<TViewMode, TViewMode>> views) {
    xViewLayout* const all = GetLayout();
    if (!all || m_saved) return;
    m_saved = all->GetViewLayout();
    m_views = std::move(views);
    // The views are made before the switch, so that those whom SetViewLayout notifies already find
    // them.
    for (const auto& [view, source] : m_views) all->CreateViewWidget(view);
    all->SetViewLayout(layout);
    UpdateCameras();
}

void xMementoViewLayout::UpdateCameras() const {
    const xViewLayout* const all = GetLayout();
    for (const auto& [mode, from] : m_views) {
        xViewWidget* const view = all ? all->GetViewWidget(mode) : nullptr;
        const xViewWidget* const source = all ? all->GetViewWidget(from) : nullptr;
        if (view && source) view->UpdateCamera(source->GetCameraParams(), false, true);
    }
}

void xMementoViewLayout::Restore() {
    if (!m_saved) return;
    // Both members are emptied first, so the memento counts as restored even when the layout is
    // gone.
    const TViewLayout saved = *std::exchange(m_saved, std::nullopt);
    const auto views = std::exchange(m_views, {});
    xViewLayout* const all = GetLayout();
    if (!all) return;
    for (const auto& [view, source] : views) all->DestroyViewWidget(view);
    all->SetViewLayout(saved);
}
