#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

#include <vtkArrowSource.h>
#include <vtkTransformPolyDataFilter.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;

xVolumeUndercutWidget::xVolumeUndercutWidget(xMeshLabel* model)
    : xWidget(false), m_model(model), m_copy(MakePolyData()), m_overlay(model) {
    model->GetTransformedMesh(m_copy.get());
    m_actors.Add(m_arrow, xColor(0.22f, 0.87f, 0.13f));
    if (length(GetDirection()) == 0) model->SetUndercutDirection(vec3d(0, 0, 1).data());
    Update();
}

void xVolumeUndercutWidget::SetDirection(const vec3d& direction) {
    if (length(direction) == 0) return;
    m_model->SetUndercutDirection(normalized(direction).data());
    xDocumentContext::Get().Changed();
    Update();
}

void xVolumeUndercutWidget::SetInsertDirectionFromView() {
    if (const xView* const space = xDocument::GetViewLayout()->GetView(TViewMode::View3D))
        SetDirection(-vec3d(space->GetCamera()->GetDirectionOfProjection()));
}

void xVolumeUndercutWidget::Update() {
    const vec3d direction = GetDirection();
    double middle[3];
    m_model->GetCenter(middle, true);
    const double size = 1.5 * m_model->GetRadius();
    const vec3d from = vec3d(middle) + direction * size;
    // The arrow of the toolkit points along x and has length 1. This one points at the model.
    const vec3d x = -direction, side = std::abs(x.z) < 0.9 ? vec3d(0, 0, 1) : vec3d(1, 0, 0);
    const vec3d y = normalized(cross(side, x)), z = cross(x, y);
    const double length = size / 2;
    const double matrix[16] = {x.x * length,
                               y.x * length,
                               z.x * length,
                               from.x,
                               x.y * length,
                               y.y * length,
                               z.y * length,
                               from.y,
                               x.z * length,
                               y.z * length,
                               z.z * length,
                               from.z,
                               0,
                               0,
                               0,
                               1};
    vtkNew<vtkTransform> place;
    place->SetMatrix(matrix);
    vtkNew<vtkArrowSource> arrow;
    arrow->SetTipResolution(32);
    arrow->SetShaftResolution(32);
    vtkNew<vtkTransformPolyDataFilter> placed;
    placed->SetInputConnection(arrow->GetOutputPort());
    placed->SetTransform(place);
    placed->Update();
    m_arrow->ShallowCopy(placed->GetOutput());

    m_preview.Ask(
        [mesh = m_copy, direction](Job& job) {
            constexpr double Lift = 0.02, Reach = 100;  // mm
            const auto tree = mesh->polygon_tree();
            const auto points = mesh->Points();
            std::vector<float> hidden(points.size(), 1.f);
            ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
                if (!job.IsCancelled() && tree->first_hit({vec3d(points[i]) + direction * Lift, direction}, 0, Reach))
                    hidden[i] = -1;
            });
            return hidden;
        },
        [this](const std::vector<float>& hidden) {
            m_overlay.Show(hidden);
            xDocument::GetDocumentState()->SceneRefresh();
        });
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeUndercutWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_overlay.OnViewWidgetEvent(view, event);
    m_actors.OnViewWidgetEvent(view, event);
}
