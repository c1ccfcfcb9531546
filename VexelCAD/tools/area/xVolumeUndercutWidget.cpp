/*
 * Computes a value for each point of the model's mesh from a direction, and lays the values over
 * the model as colours beside an arrow that sets the direction. A new direction or scale ends in
 * Update, which redraws the arrow and asks for the values as a job. Until ShowDepths is called
 * they only tell blocked places from free ones; after that they grade the depth, with a legend to
 * match.
 */
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

#include <vtkProperty.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/fit/UndercutDepths.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/colors/xScalarBar.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

/// Below 0 where the way is blocked.
std::vector<float> Hidden(xPolyData& mesh, const vec3d& direction, Job& job) {
    // Without the lift a ray could hit the triangles around its own starting point.
    constexpr double Lift = 0.02, Reach = 100;  // mm
    const auto tree = mesh.polygon_tree();
    const auto points = mesh.Points();
    std::vector<float> hidden(points.size(), 1.f);
    // After a cancel the remaining points skip their rays and keep 1, so the result is then
    // incomplete.
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        if (!job.IsCancelled() && tree->first_hit({vec3d(points[i]) + direction * Lift, direction}, 0, Reach))
            hidden[i] = -1;
    });
    return hidden;
}

/// From the deepest places at -1 to 1 where there are none.
std::vector<float> ColorsOf(xPolyData& mesh, const vec3d& direction, float offset, float deep, Job& job) {
    constexpr float First = 0.15f;  // the share of the colours that leaves none out
    std::vector<float> values = xMeshLibrary::UndercutDepths(&mesh, direction, {}, 0.02f, job);
    // With an offset of 0.1, a deep of 0.5 and a value of 0.35 the share is 0.15 + 0.85 * 0.5 =
    // 0.575, which gives -0.15. Just above the offset it gives 0.7, a visible step from 1, and
    // from 0.6 on it stays at -1.
    for (float& value : values)
        value = value > offset ? 1 - 2 * std::min(1.f, First + (1 - First) * (value - offset) / deep) : 1;
    return values;
}

/// The same colours for the legend.
xScalarBar::Table LegendOf(float offset, float deep) {
    const xColor colors[]{{0, 0.33f, 1}, {0, 1, 0.55f}, {0.3f, 1, 0}, {1, 0.85f, 0}, {1, 0, 0}};
    xScalarBar::Table table;
    // The size of the growing table serves as the index. An offset of 0.1 and a deep of 0.5 put
    // the colours at 0.1, 0.225, 0.35, 0.475 and 0.6.
    for (const xColor& color : colors) table.emplace_back(offset + deep * static_cast<float>(table.size()) / 4, color);
    return table;
}

}  // namespace

xVolumeUndercutWidget::xVolumeUndercutWidget(xMeshLabel* model)
    : xWidget(false), m_model(model), m_copy(MakePolyData()), m_overlay(model) {
    model->GetTransformedMesh(m_copy.get());
    m_actors.Add(m_arrow, xGlobalSettings::CurveEditHoverColor);
    // A zero direction would leave the arrow without length, so it is replaced before the first
    // Update.
    if (length(GetDirection()) == 0) model->SetUndercutDirection(vec3d(0, 0, model->GetMaxilla() ? -1 : 1).data());
    Update();
}

xVolumeUndercutWidget::~xVolumeUndercutWidget() {
    // The space view is the legend's parent and may have deleted it first; the QPointer is null
    // then.
    delete m_legend;
}

void xVolumeUndercutWidget::SetDirection(const vec3d& direction) {
    // A zero vector can't be normalized, so the old direction stays.
    if (length(direction) == 0) return;
    m_model->SetUndercutDirection(normalized(direction).data());
    xDocumentContext::Get().Changed();
    Update();
}

void xVolumeUndercutWidget::ShowDepths(float offset) {
    if (!m_offset) m_overlay.UseBands();
    m_offset = offset;
    auto* const space = dynamic_cast<QWidget*>(SpaceView());
    if (!m_legend && space) {
        m_legend = new xScalarBar(space);
        QObject::connect(m_legend, &xScalarBar::Closed, m_legend, &QWidget::hide);
        // The legend is the context of this connection, so no call can reach the tool once the
        // destructor has deleted it.
        QObject::connect(m_legend, &xScalarBar::Scaled, m_legend, [this](double factor) {
            m_deep = std::clamp(m_deep * static_cast<float>(factor), 0.05f, 10.f);
            ShowDepths(*m_offset);
        });
    }
    if (m_legend) m_legend->Show(QObject::tr("Undercuts") + ", mm", LegendOf(offset, m_deep));
    Update();
}

void xVolumeUndercutWidget::SetInsertDirectionFromView() {
    // The camera looks into the scene, so the reverse of its direction leads to the viewer.
    if (const xView* const space = SpaceView()) SetDirection(-vec3d(space->GetCamera()->GetDirectionOfProjection()));
}

void xVolumeUndercutWidget::Update() {
    const vec3d direction = GetDirection();
    const double size = Reach();
    // It points at the model. The ball at its start is what the mouse drags.
    shapes::SetArrow(m_arrow, Middle() + direction * size, Middle() + direction * (size / 2), {.unit = 0.015 * size});

    // The job holds the mesh and the settings by copy, so it reads no member that may change
    // meanwhile.
    m_preview.Ask(
        [mesh = m_copy, direction, offset = m_offset, deep = m_deep](Job& job) {
            return offset ? ColorsOf(*mesh, direction, *offset, deep, job) : Hidden(*mesh, direction, job);
        },
        [this](const std::vector<float>& hidden) {
            m_overlay.Show(hidden);
            xDocument::GetDocumentState()->SceneRefresh();
        });
    xDocument::GetDocumentState()->SceneRefresh();
}

vec3d xVolumeUndercutWidget::Middle() const {
    vec3d middle;
    m_model->GetCenter(middle.data(), true);
    return middle;
}

bool xVolumeUndercutWidget::IsOverArrow(int x, int y, const xViewWidget* view) const {
    const vec3d end = view->WorldToDisplay(Middle() + GetDirection() * Reach()),
                tip = view->WorldToDisplay(Middle() + GetDirection() * (Reach() / 2));
    return DisplayDistance(end, tip, x, y) < 10 * view->GetPixelRatio();
}

bool xVolumeUndercutWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D() || !IsOverArrow(x, y, view)) return false;
    const vec3d middle = Middle();
    // Keeping the distance from the mouse to the arrow's end stops the arrow from jumping at the
    // press.
    m_grip = middle + GetDirection() * Reach() - view->DisplayToWorld(x, y, &middle);
    m_moved = false;
    return true;
}

/// The arrow's end moves on a ball around the model, on the side from which it is looked at.
bool xVolumeUndercutWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (!m_grip) {
        const xColor color = IsOverArrow(x, y, view) ? xColor(1, 1, 0) : xGlobalSettings::CurveEditHoverColor;
        m_actors.Get(0)->GetProperty()->SetColor(color.red, color.green, color.blue);
        return false;
    }
    const vec3d middle = Middle(), look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    vec3d way = view->DisplayToWorld(x, y, &middle) + *m_grip - middle;
    // What remains is the part across the line of sight, in units of Reach. The next line fills it
    // up to length 1 towards the viewer: 0.6 across leaves sqrt(1 - 0.36) = 0.8. Beyond 1 the root
    // is held at 0, and the arrow lies flat across the view.
    way = (way - look * dot(way, look)) / Reach();
    SetDirection(way - look * std::sqrt(std::max(0., 1 - length2(way))));
    m_moved = true;
    return true;
}

bool xVolumeUndercutWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!m_grip) return false;
    m_grip.reset();
    // A press without a move is no drag and isn't reported.
    if (m_moved && Dragged) Dragged();
    return true;
}

void xVolumeUndercutWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_overlay.OnViewWidgetEvent(view, event);
    m_actors.OnViewWidgetEvent(view, event);
}
