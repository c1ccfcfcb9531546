/*
 * Hands the margin lines to `m_actors` and does so again whenever the design calls back with its
 * two numbers. The callback holds `this` and so is taken back in the destructor.
 */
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
    // Numbers are blanked in a copy, since `m_lines` is searched by tooth at each call.
    std::vector<xMarginLine> lines = m_lines;
    // The page numbers several teeth itself, so that one can be chosen.
    if (m_workflow.GetActiveTooth() && m_workflow.GetToothObjects().size() > 1)
        for (xMarginLine& line : lines) line.tooth = 0;
    // With lines for teeth 11, 12 and 13 and 12 active, the index is 1. Without a match it is 3,
    // the count of lines, which is no line's index.
    m_actors.Show(lines, static_cast<std::size_t>(chosen - m_lines.begin()), false, {});
    if (xScene* const views = xDocument::GetViewLayout().get())
        if (xView* const space = views->GetView(TViewMode::View3D))
            m_actors.OnViewWidgetEvent(space, TViewEvent::Repaint);
    xDocument::GetDocumentState()->SceneRefresh();
}
