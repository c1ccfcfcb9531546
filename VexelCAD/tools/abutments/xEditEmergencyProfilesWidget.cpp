/*
 * Shapes a surface by its rings: while handles are dragged a preview stands in for the object, and
 * the release brings the object back and hands the rings to Keep. A press goes first to placing
 * something new, if that is on, then to the base class, and last to choosing another object.
 * Callbacks that may end the tool go through dispatch instead of being called in place, so that no
 * handler goes on in a tool that is gone.
 */
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/abutments/xVirtualGingivaWidget.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

RingsWidget::RingsWidget(xMeshLabel* surface) : xMeshEditWidget(surface, false) {
    m_actors.Add(m_following, surface->GetColor());
    m_actors.Add(m_channel, xColor(0.1f, 0.45f, 0.9f));
    m_actors.Add(m_wall, xColor(0.6f, 0.35f, 0.85f));
    m_actors.Add(m_new, xColor(1, 0.62f, 0.1f, 0.5f));
    m_actors.Add(m_arrow, xColor(0.22f, 0.87f, 0.13f));
    m_parts.Add(m_actors, m_names, m_handles, m_bend);
    m_handles.Changed = [this](const abutments::Rings& rings) { ShowFollowing(rings); };
    m_handles.Refused = [this](const QString& why) {
        dispatch([why] { xError::ShowError(why, QObject::tr("Remove Control Point Error")); });
    };
    m_handles.Released = [this](const abutments::Rings& rings) {
        ShowObject();
        // What keeps it may end this tool.
        dispatch([this, rings] {
            if (Keep) Keep(rings);
        });
    };
}

RingsWidget::~RingsWidget() {
    // A tool that ends in the middle of a drag would otherwise leave the object hidden.
    ShowObject();
}

void RingsWidget::SetCurves(const std::vector<abutments::Ring>& channel, const std::vector<abutments::Ring>& wall) {
    constexpr double Radius = 0.04;
    shapes::SetTubes(m_channel, channel, false, Radius);
    shapes::SetTubes(m_wall, wall, false, Radius);
}

void RingsWidget::ShowDirection(const ml::vec3f& foot, const ml::vec3f& up) {
    constexpr double From = 16, To = 10;  // mm above the foot
    // The arrow runs against `up`, towards the foot: with the foot at 0 and `up` along z, from z =
    // 16 to z = 10. Only the direction of `up` counts, but it can't be zero.
    const ml::vec3d start(foot), way = normalized(ml::vec3d(up));
    shapes::SetArrow(m_arrow, start + way * From, start + way * To, {.unit = 0.2});
}

void RingsWidget::SetChoices(std::vector<Choice> choices) {
    // Choices without a text get no label, but stay in the list and can still be pressed.
    m_choices = std::move(choices);
    std::vector<ToolLabels::Label> labels;
    for (const Choice& choice : m_choices)
        if (!choice.label.text.isEmpty()) labels.push_back(choice.label);
    m_names.Show(labels);
}

void RingsWidget::Move(xMeshLabel* object) {
    m_parts.Remove(std::exchange(m_mover, nullptr));
    if (object) m_mover = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(object));
    xDocument::GetDocumentState()->SceneRepaint();
}

void RingsWidget::Place(MakeThere make, std::function<void(std::shared_ptr<xPolyData>)> put) {
    // An empty `make` ends the placing, since the mouse handlers ask m_make first. The preview is
    // emptied in either case, so that nothing of an earlier one stays.
    m_make = std::move(make);
    m_put = std::move(put);
    m_new->Initialize();
    xDocument::GetDocumentState()->SceneRefresh();
}

/// Null beside the surface.
xPolyDataPtr RingsWidget::MakeAt(int x, int y, const xViewWidget* view) const {
    ml::vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place)) return nullptr;
    xPolyData& surface = *m_object->GetMesh();
    // The pick gives only a place, so the nearest triangle is looked up for the normal. That is
    // the cross product of two edges: (1, 0, 0) and (0, 1, 0) give (0, 0, 1). It isn't smoothed,
    // and can jump from one triangle to the next.
    const auto& [a, b, c] = surface.Triangles()[surface.polygon_tree()->closest(ml::vec3f(place)).id];
    const auto points = surface.Points();
    return m_make(ml::vec3f(place), normalized(cross(points[b] - points[a], points[c] - points[a])));
}

bool RingsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_make) return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    // Emptied first, so that nothing stays behind when the mouse leaves the surface.
    m_new->Initialize();
    if (const xPolyDataPtr there = MakeAt(x, y, view)) m_new->ShallowCopy(there.get());
    xDocument::GetDocumentState()->SceneRefresh();
    return false;
}

bool RingsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_make) {
        std::shared_ptr<xPolyData> there = MakeAt(x, y, view);
        // A press beside the surface leaves the placing on, for another try.
        if (!there) return false;
        // Cleared at once, so that the next move draws no preview; m_put has to stay until the
        // dispatched call takes it.
        m_make = {};
        m_new->Initialize();
        // Who takes it may end this tool.
        dispatch([this, there] {
            // Taken out before it is called, so that `put` can itself call Place without its new
            // m_put being lost.
            if (const auto put = std::exchange(m_put, {})) put(there);
        });
        return true;
    }
    if (xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (keys != TModifierKeys::None || !view->IsViewMode3D() || !Chosen) return false;
    std::vector<vtkActor*> actors{m_object->GetActor()};  // what it hides can't be meant
    for (const Choice& choice : m_choices) actors.push_back(choice.object->GetActor());
    ml::vec3d place;
    const vtkActor* const hit = view->Pick(x, y, actors, place);
    for (const Choice& choice : m_choices) {
        // The object being edited is picked along with the others, but is no choice, even if it
        // stands in the list.
        if (!hit || choice.object->GetActor() != hit || choice.object == m_object) continue;
        // The number is copied, as m_choices may be another list when this runs.
        dispatch([this, number = choice.number] {
            if (Chosen) Chosen(number);
        });
        return true;
    }
    return false;
}

void RingsWidget::ShowFollowing(const abutments::Rings& rings) {
    const xPolyDataPtr surface = Follow ? Follow(rings) : nullptr;
    // Without a new surface the last view stays, be it the object or an earlier preview.
    if (!surface) return;
    surface->ComputeNormals(false);
    m_following->ShallowCopy(surface.get());
    // The flag's old value makes this happen once in a drag, and not at each move.
    if (!std::exchange(m_hidden, true)) m_object->SetVisibility(false, false);
    xDocument::GetDocumentState()->SceneRefresh();
}

void RingsWidget::ShowObject() {
    // The flag falls even if the object is gone, and a second call does nothing, so the release
    // and the destructor can both come here.
    if (!std::exchange(m_hidden, false) || !IsObjectAlive()) return;
    m_following->Initialize();
    m_object->SetVisibility(true, false);
}

void RegisterAbutmentTools() {
    RegisterMeshTool<xEditEmergencyProfilesWidget>();
    RegisterMeshTool<xCrownBridgeAbutmentsWidget>();
    RegisterMeshTool<xShrinkingAbutmentsWidget>();
    RegisterMeshTool<xVirtualGingivaWidget>();
    // Only this one is offered for objects, where Suits agrees. The others need an owner that sets
    // their rings and callbacks.
    OfferObjectTool(
        {xVirtualGingivaWidget::Kind, QObject::tr("Virtual Gingiva"), &xVirtualGingivaWidget::Suits, false});
}
