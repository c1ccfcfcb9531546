/*
 * Keeps a list of curves on a jaw and lets the mouse draw on one of them at a time. m_curves holds
 * plain pointers to widgets that m_parts owns, so Add and Remove have to change both together.
 * Remove ends in Select, which sets m_active and brings the panel in step with the list; after Add
 * the caller selects. The gum itself is left to the callbacks, whose owner reads the result with
 * GetContours.
 */
#include "VexelCAD/tools/gingiva/xDigitalWaxupWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/area/CurveProposal.h"
#include "VexelCAD/tools/base/EditTools.h"

using ml::vec3d;
using ml::vec3f;

xDigitalWaxupWidget::xDigitalWaxupWidget(xMeshLabel* jaw) : xMeshEditWidget(jaw) {
    // Passed to dispatch instead of called directly, as Select replaces the items of the very box
    // that reports the change.
    m_params.ActiveContour.ChangedCallback = [this](int now, int) { dispatch([this, now] { Select(now); }); };
    // With three curves this is 2. With none it is -1, which Remove ignores, and removing all then
    // asks for a count of 0, which it ignores too.
    const auto last = [this] { return static_cast<int>(m_curves.size()) - 1; };
    Bind(m_params.AddContour, [this, last] {
        Add({});
        Select(last());
    });
    Bind(m_params.RemoveLastContour, [this, last] { Remove(last(), 1); });
    Bind(m_params.RemoveSelectedContour, [this] { Remove(m_active, 1); });
    Bind(m_params.RemoveAllContours, [this, last] { Remove(0, last() + 1); });
    Bind(m_params.ClearContour, [this] {
        // Only the points go; the curve stays in the list and selected.
        if (m_active >= 0) m_curves[m_active]->Edit({}, false);
    });
    m_params.TeethProjections.ChangedCallback = [this](bool on, bool) { m_outlines.Show(on); };
    FollowProposal(m_params, *m_document, [this](float height, int smoothness) {
        if (Propose) Propose(height, smoothness);
    });
    Bind(m_params.GenerateBase, [this] {
        if (GenerateBase) GenerateBase();
    });
    Bind(m_params.DeleteBase, [this] {
        if (DeleteBase) DeleteBase();
    });
}

void xDigitalWaxupWidget::Show(const Contours& contours, bool made) {
    Remove(0, static_cast<int>(m_curves.size()));
    m_params.SetMade(made);
    SetHint(made ? QString()
                 : QObject::tr("Click a contour around the missing gum, then press \"%1\".")
                       .arg(m_params.GenerateBase.Label));
    // The old curves are gone and m_active is -1, so the mouse finds nothing to select while the
    // base exists.
    if (made) return;
    for (const auto& contour : contours) Add(contour);
    // One empty curve is needed for the first click to draw on, and for Select(0) to have a
    // target.
    if (contours.empty()) Add({});
    Select(0);
}

bool xDigitalWaxupWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    const auto isUnder = [&](const xCurveOnSurfaceWidget* curve) { return curve->IsAt(x, y, view); };
    // The active curve keeps the mouse as long as it is under it, so the selection doesn't jump
    // where two curves cross. Otherwise the first one in the list takes over, before the base
    // class sees the move.
    if (!m_drags && m_active >= 0 && !isUnder(m_curves[m_active]))
        if (const auto found = std::ranges::find_if(m_curves, isUnder); found != m_curves.end())
            Select(static_cast<int>(found - m_curves.begin()));
    return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xDigitalWaxupWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Holds the selection during a drag; a point pulled across another curve would otherwise
    // switch to that one.
    m_drags = true;
    return xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view);
}

bool xDigitalWaxupWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_drags = false;
    return xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
}

void xDigitalWaxupWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_outlines.OnViewWidgetEvent(view, event);
    xMeshEditWidget::OnViewWidgetEvent(view, event);
}

xDigitalWaxupWidget::Contours xDigitalWaxupWidget::GetContours() const {
    Contours contours;
    for (const xCurveOnSurfaceWidget* const curve : m_curves) {
        const std::vector<vec3d>& points = curve->GetControlPoints();
        // Positions can differ from those in m_curves: if the second of three is empty, the second
        // result is the third curve.
        if (!points.empty()) contours.emplace_back(points.begin(), points.end());
    }
    return contours;
}

void xDigitalWaxupWidget::Add(const std::vector<vec3f>& points) {
    m_curves.push_back(m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_object, this)));
    m_curves.back()->SetControlPoints({points.begin(), points.end()}, points.size() > 2);
}

void xDigitalWaxupWidget::Remove(int from, int count) {
    if (from < 0 || count == 0) return;
    xDocument::GetUndoManager()->Remove(this, false);  // what it knows belongs to the curves
    // The widgets go first, while m_curves still has their pointers; the pointers must follow
    // before Select walks the list.
    for (int i = from; i < from + count; ++i) m_parts.Remove(m_curves[i]);
    m_curves.erase(m_curves.begin() + from, m_curves.begin() + from + count);
    // Removing index 1 of three selects 1 again, the former third. Removing index 2 selects 1, and
    // removing all gives -1.
    Select(std::min(from, static_cast<int>(m_curves.size()) - 1));
}

void xDigitalWaxupWidget::Select(int contour) {
    m_active = contour;
    const int count = static_cast<int>(m_curves.size());
    std::vector<int> items;
    std::vector<QString> names;
    for (int i = 0; i < count; ++i) {
        m_parts.SetActive(m_curves[i], i == contour);
        items.push_back(i);
        names.push_back(QObject::tr("Contour ") + QString::number(i + 1));
    }
    // The items come before the selected index, which refers to them. Index 0 is shown as "Contour
    // 1".
    m_params.SetActiveContourItems(std::move(items), std::move(names));
    emit m_params.NotifyActiveContourAllChanged();
    // The box gets 0 in place of -1; with an empty list it is disabled just below.
    m_params.SetActiveContourSelectedEmit(std::max(contour, 0), false, true);
    m_params.SetActiveContourEnable(count > 0);
    m_params.SetRemoveLastContourEnable(count > 0);
    m_params.SetRemoveAllContoursEnable(count > 0);
    m_params.SetRemoveSelectedContourEnable(contour >= 0);
    xDocument::GetDocumentState()->SceneRepaint();  // a new one draws itself from then on
}

void RegisterGingivaTools() {
    RegisterMeshTool<xDigitalWaxupWidget>();
}
