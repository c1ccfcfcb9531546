#include "VexelView/cad/review/MarginAnnotations.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"

MarginAnnotations::MarginAnnotations(xReconstruction& workflow, std::vector<xMarginLine> lines)
    : m_workflow(workflow), m_lines(std::move(lines)) {
    m_workflow.RegisterLambda(this, [this](int, int) { Show(); });
    Show();
}

MarginAnnotations::~MarginAnnotations() {
    m_workflow.UnregisterLambda(this);
}

void MarginAnnotations::Show() {
    const auto chosen = std::ranges::find(m_lines, m_workflow.GetActiveTooth(), &xMarginLine::tooth);
    m_actors.Show(m_lines, static_cast<std::size_t>(chosen - m_lines.begin()), false, {});
    if (xScene* const views = xDocument::GetViewLayout().get())
        if (xView* const space = views->GetView(TViewMode::View3D))
            m_actors.OnViewWidgetEvent(space, TViewEvent::Repaint);
    xDocument::GetDocumentState()->SceneRefresh();
}
