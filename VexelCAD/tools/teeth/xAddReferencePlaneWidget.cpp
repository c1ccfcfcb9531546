#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

xAddReferencePlaneWidget::xAddReferencePlaneWidget(xMeshLabel* surface, std::size_t needed)
    : xMeshEditWidget(surface), m_needed(needed) {
    m_parts.Add(m_actors);
    m_actors.Add(m_balls, xColor(1, 1, 0));
    Tell();
}

void xAddReferencePlaneWidget::Tell() {
    SetHint(QObject::tr("Click on %n more point(s).", nullptr, static_cast<int>(m_needed - m_places.size())));
}

bool xAddReferencePlaneWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || keys != TModifierKeys::None || m_places.size() == m_needed) return false;
    const auto place = PickPlace(x, y, view);
    if (!place) return false;
    m_places.push_back(*place);
    shapes::SetBalls(m_balls, m_places, 0.7);
    m_balls->Modified();
    xDocument::GetDocumentState()->SceneRefresh();
    if (m_places.size() < m_needed)
        Tell();
    else if (OnFinished)
        dispatch([finished = OnFinished, places = m_places] { finished(places); });
    return true;
}
