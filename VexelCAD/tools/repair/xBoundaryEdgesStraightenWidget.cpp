/*
 * Evens out chosen borders of a mesh and lets the surface near them follow. A new selection
 * measures the distance of the mesh points to the chosen borders once. After that the strength
 * slider redraws only the lines and the distance slider only the tint, neither touching the mesh.
 * Straighten does the actual edit and has to look the borders up again there, because pruning
 * comes first and may change them.
 */
#include "VexelCAD/tools/repair/xBoundaryEdgesStraightenWidget.h"

#include <vtkPoints.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/cut/BoundaryFaces.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/PointsDeformation.h"
#include "VexelCAD/library/deform/SmoothPoints.h"

using ml::vec3f;

namespace {

/// The course that a border gets.
void Smooth(std::span<vec3f> line, int strength) {
    // Half the strength, rounded up, goes along with it: 5 gives 3 and 1 gives 1. The line must
    // have at least one point, as its first one is dereferenced.
    xMeshLibrary::SmoothPoints(line[0].data(), std::ssize(line), strength, (strength + 1) / 2, false, false);
}

}  // namespace

xBoundaryEdgesStraightenWidget::xBoundaryEdgesStraightenWidget(xMeshLabel* object) : xBorderEditWidget(object) {
    m_params.NumberOfIterations.ChangedCallback = [this](int, int) { UpdatePreview(); };
    m_params.SmoothDistance.ChangedCallback = [this](float, float) { UpdateDistance(); };
    SetHint(QObject::tr("Click borders to choose them. They are drawn as they will run."));
    Bind(m_params.Apply, [this] { Straighten(); });
    m_params.SetApplyEnable(false);
}

TWidgetParams xBoundaryEdgesStraightenWidget::GetParams() {
    TWidgetParams all = xBorderEditWidget::GetParams();
    all.push_back({"Append", &m_params, false, false});
    return all;
}

void xBoundaryEdgesStraightenWidget::OnDetected() {
    // Detection can run again, so the earlier overlay goes before a new one takes its place.
    m_parts.Remove(m_band);
    m_band = m_parts.Own(std::make_unique<AreaOverlay>(m_object));
    m_band->UseBands();
    m_selection->Select(0, true);
    const bool any = GetNumberOfBorders() > 0;
    m_params.SetNumberOfIterationsEnable(any);
    m_params.SetSmoothDistanceEnable(any);
}

void xBoundaryEdgesStraightenWidget::OnSelectionChanged() {
    std::vector<long long> seeds;
    for (const Border& border : SelectedBorders())
        seeds.insert(seeds.end(), border.points.begin(), border.points.end());
    // Measured up to the slider's maximum of 3 mm and not its present value, so moving the slider
    // needs no new measurement. Points start at that maximum.
    const float reach = m_params.SmoothDistance.Max;
    m_distances.assign(m_object->GetMesh()->GetNumberOfPoints(), reach);
    xMeshLibrary::ComputeDistanceFieldFromPoints(m_object->GetMesh(), seeds, m_distances, reach,
                                                 m_object->GetTransform());
    m_params.SetApplyEnable(!seeds.empty());
    UpdatePreview();
    UpdateDistance();
}

void xBoundaryEdgesStraightenWidget::UpdatePreview() const {
    for (int i = 0; i < GetNumberOfBorders(); ++i) {
        // A copy, so that smoothing starts from the detected border each time and does not build
        // up while the slider moves.
        CurvePicker::Curve line = m_borders[i].line;
        if (m_selection->IsSelected(i)) Smooth(line, m_params.NumberOfIterations.Value);
        m_selection->ShowCourse(i, line);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryEdgesStraightenWidget::UpdateDistance() const {
    if (!m_band) return;
    std::vector<float> values = m_distances;
    const float reach = m_params.SmoothDistance.Value;
    // The border itself gets -1, half the reach 0 and the full reach 1: with a reach of 1 mm, 0.5
    // mm gives 0. A reach of 0 would divide by zero, so the whole mesh gets 1.
    for (float& value : values) value = reach > 0 ? 2 * value / reach - 1 : 1;
    m_band->Show(values);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBoundaryEdgesStraightenWidget::Straighten() {
    const std::vector<Border> chosen = SelectedBorders();
    const bool straightened = Edit([&](xPolyData& mesh, Job& job) -> Status {
        for (const Border& border : chosen) {
            vtkNew<vtkPoints> line;
            for (const vec3f& p : border.line) line->InsertNextPoint(ToOwn(ml::vec3d(p)).data());
            xMeshLibrary::PruneBoundaryEars(&mesh, line);
        }
        for (const Border& border : chosen) {
            if (job.IsCancelled()) return Cancelled();
            // Searched for again in each round, since pruning and the rounds before may have
            // changed the points. Nearest finds the chosen border among the new ones, and one
            // without a match is skipped.
            const std::vector<Border> now = FindBorders(&mesh);
            const Border* const own = Nearest(now, border);
            if (!own) continue;
            vtkNew<vtkPoints> from, to;
            std::vector<vec3f> course;
            for (const long long p : own->points) course.push_back(mesh.Points()[p]);
            for (const vec3f& p : course) from->InsertNextPoint(p.data());
            Smooth(course, m_params.NumberOfIterations.Value);
            for (const vec3f& p : course) to->InsertNextPoint(p.data());
            // With a distance of 0 there is nothing to carry along, and the border points are set
            // directly; course[i] belongs to own->points[i].
            if (m_params.SmoothDistance.Value > 0)
                xMeshLibrary::MeshPointsDeformation(&mesh, from, to,
                                                    static_cast<float>(ToOwn(m_params.SmoothDistance.Value)), 10, 1);
            else
                for (std::size_t i = 0; i < course.size(); ++i) mesh.Points()[own->points[i]] = course[i];
            mesh.PointsModified();
        }
        return {};
    });
    if (straightened) End();
}
