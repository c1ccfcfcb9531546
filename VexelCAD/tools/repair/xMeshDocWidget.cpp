/*
 * Looks for flaws in a mesh, paints the triangles of each kind in a colour and mends the kinds
 * that are ticked. RunCheck copies the mesh and asks for a check of it, Take spreads the findings
 * over the rows, and UpdateSelection draws the chosen ones and decides whether Repair can be
 * pressed. The add calls in the constructor and the list in Take must keep the same order, with
 * the non-manifold edges first. The indices in a check refer to the copy in m_copy.
 */
#include "VexelCAD/tools/repair/xMeshDocWidget.h"

#include <vtkProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "foundation/widgets/xError.h"

using ml::vec3f;

namespace {

constexpr float lift = 0.04f;

/// The triangles a hair above the surface, so that the two don't fight for the same pixels.
void SetShape(vtkPolyData* shape, xPolyData* mesh, const std::vector<int>& triangles, bool inverted,
              vtkTransform* transform) {
    // Clears the former shape first, so that an empty list leaves nothing drawn.
    shape->Initialize();
    if (triangles.empty()) return;
    vtkNew<vtkPoints> points;
    std::vector<ml::triangle_ids> ids;
    for (const int t : triangles) {
        vec3f corners[3];
        for (int k = 0; k < 3; ++k)
            transform->TransformPoint(mesh->Points()[mesh->Triangles()[t][k]].data(), corners[k].data());
        // Computed from the transformed corners, so the lift is 0.04 in the world even if the
        // transform scales.
        const vec3f normal = normalized(cross(corners[1] - corners[0], corners[2] - corners[0]));
        ml::triangle_ids& own = ids.emplace_back();
        // Each triangle gets three points of its own, since neighbours move along different
        // normals. An inverted triangle has its normal pointing inwards, so the lift is negated to
        // bring it outside.
        for (int k = 0; k < 3; ++k)
            own[k] = points->InsertNextPoint((corners[k] + normal * (inverted ? -lift : lift)).data());
    }
    shape->SetPoints(points);
    shape->SetPolys(ml::vtk::memory::make_polys(ids));
}

}  // namespace

xMeshDocWidget::xMeshDocWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    m_parts.Add(m_actors);
    const auto add = [this](params::Switch& box, void (xMeshDocParams::*enable)(bool), const xColor& color) {
        const auto shape = vtkSmartPointer<vtkPolyData>::New();
        m_actors.Add(shape, color)->GetProperty()->LightingOff();
        // Keeps the row's index and not its address, because m_rows may move its elements while it
        // grows.
        box.ChangedCallback = [this, row = m_rows.size()](bool now, bool) {
            // The wish is kept apart from the box's value, which Take switches off when nothing is
            // found. It returns when a later check finds such flaws again.
            m_rows[row].chosen = now;
            UpdateSelection();
        };
        m_rows.push_back({&box, enable, box.Label, true, 0, {}, shape});
    };
    add(m_params.NonManifoldEdges, &xMeshDocParams::SetNonManifoldEdgesEnable, xColor(0, 1, 1));
    add(m_params.InvOrientation, &xMeshDocParams::SetInvOrientationEnable, xColor(0, 1, 0));
    add(m_params.SelfIntersecting, &xMeshDocParams::SetSelfIntersectingEnable, xColor(0, 0, 1));
    add(m_params.HighCurvatureArea, &xMeshDocParams::SetHighCurvatureAreaEnable, xColor(1, 0, 0));
    add(m_params.HighlyCreasedEdges, &xMeshDocParams::SetHighlyCreasedEdgesEnable, xColor(1, 1, 0));
    add(m_params.SmallHoles, &xMeshDocParams::SetSmallHolesEnable, xColor(1, 0, 1));
    m_params.Empty1.BottomBorder = true;
    m_remembered.Keep(m_params.ExpandRegions, "Expand_Regions");
    m_params.ExpandRegions.ChangedCallback = [this](bool, bool) { UpdateSelection(); };
    SetHint(QObject::tr("Flaws are coloured. Choose what to mend, then press Repair."));
    Bind(m_params.FixMesh, [this] { FixMesh(); });
    // Without findings all rows are disabled until the first check has come back.
    Take({});
    m_object->RegisterLambda(this, [this] { RunCheck(); });
    RunCheck();
}

xMeshDocWidget::~xMeshDocWidget() {
    // The registered lambda holds this widget and must not be called after its end.
    if (IsObjectAlive()) m_object->UnregisterLambda(this);
}

void xMeshDocWidget::RunCheck() {
    // A new copy each time: a check still running keeps the former one through its captured
    // pointer.
    m_copy = MakePolyData();
    m_object->GetMesh(m_copy.get());
    m_preview.Ask([mesh = m_copy, scale = ToOwn(1)](Job& job) { return CheckMesh(mesh.get(), scale, job); },
                  [this](const MeshCheck& check) {
                      Take(check);
                      xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
                      // The exchange is reached only when such edges were found, so the warning
                      // comes once per tool and not after every check.
                      if (check.nonManifoldPolys.empty() || std::exchange(m_warned, true)) return;
                      xError::ShowError(QObject::tr("Non-manifold edges found. Fixing this object is not yet "
                                                    "supported. Only preview of issue location is provided."),
                                        QObject::tr("Mesh Repair Warning"));
                  });
}

void xMeshDocWidget::Take(const MeshCheck& check) {
    const auto around = [this](const std::vector<int>& points) {
        return points.empty() ? std::vector<int>() : PolysAroundPoints(m_copy.get(), points);
    };
    // The number shown and the triangles painted are kept separately, as some flaws come as
    // points. Two small holes with 30 points count as 2, while the triangles around all 30 points
    // are coloured.
    const std::pair<std::size_t, std::vector<int>> found[] = {
        {check.nonManifoldPolys.size(), check.nonManifoldPolys},
        {check.invertedPolys.size(), check.invertedPolys},
        {check.intersectingPolys.size(), check.intersectingPolys},
        {check.curvaturePoints.size(), around(check.curvaturePoints)},
        {check.creasedPolys.size(), check.creasedPolys},
        {static_cast<std::size_t>(check.smallHoleCount), around(check.smallHolePoints)}};
    for (std::size_t i = 0; i < m_rows.size(); ++i) {
        Row& row = m_rows[i];
        std::tie(row.count, row.triangles) = found[i];
        // Starts from the stored plain label, or the numbers would pile up with each check.
        row.box->Label = row.count > 0 ? QString("%1  %2").arg(row.label).arg(row.count) : row.label;
        row.box->Value = row.count > 0 && row.chosen;
        (m_params.*row.enable)(row.count > 0);
    }
    UpdateSelection();
}

void xMeshDocWidget::UpdateSelection() {
    // The first ring is the flaw itself, so expanding adds 3 rings and otherwise 0.
    const int rings = m_params.ExpandRegions.Value ? 4 : 1;
    std::size_t chosen = 0;
    for (const Row& row : m_rows) {
        const bool shown = row.box->Value && row.count > 0;
        if (shown && row.box != &m_params.NonManifoldEdges) chosen += row.count;
        SetShape(row.shape, m_copy.get(),
                 shown ? ExpandSelectedPolys(m_copy.get(), row.triangles, rings - 1) : std::vector<int>(),
                 row.box == &m_params.InvOrientation, m_object->GetTransform());
    }
    // Where three surfaces meet nobody can tell which one is meant.
    m_params.SetFixMeshEnable(chosen > 0 && m_rows.front().count == 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshDocWidget::FixMesh() {
    // Filled by position, in an order that differs from that of the rows.
    const MeshIssues issues{m_params.SelfIntersecting.Value, m_params.HighlyCreasedEdges.Value,
                            m_params.HighCurvatureArea.Value, m_params.SmallHoles.Value, m_params.InvOrientation.Value};
    std::size_t remaining = 0;
    const bool fixed = Edit([&](xPolyData& mesh, Job& job) -> Status {
        const Status repaired = RepairMesh(&mesh, issues, ToOwn(1), job);
        // Checks the mended mesh again within the same job and counts only the chosen kinds, so
        // flaws that the user left out don't lead to the message below.
        if (repaired) remaining = CountIssues(CheckMesh(&mesh, ToOwn(1), job), issues);
        return repaired;
    });
    if (fixed && remaining > 0)
        xError::ShowError(QObject::tr("Could not repair all issues. Please try running Repair again."),
                          QObject::tr("Mesh Repair Warning"));
}
