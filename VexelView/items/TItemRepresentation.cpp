#include "VexelView/items/TItemRepresentation.h"

#include <vtkActor.h>
#include <vtkMatrix4x4.h>
#include <vtkPlane.h>
#include <vtkPlaneCollection.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xCPRPlaneFunction.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/ViewPlane.h"

using ml::vec3d;
using ml::vec3f;

const vtkProp* TItemRepresentation::Prop() const {
    return m_actor;
}

void TItemRepresentation::RemoveActor() {
    if (m_actor) m_view.RemoveActor(m_actor);
    m_actor = nullptr;
    m_outline.reset();
    m_slice.reset();
    m_flat.reset();
    m_shown = false;
}

void TItemRepresentation::Hide() {
    if (m_actor) m_actor->VisibilityOff();
    if (m_outline) m_outline->Visible = false;
    m_shown = false;
}

void TItemRepresentation::Update(const TPolyObjectVTK& body) {
    const auto* const slice = dynamic_cast<const xViewWidget2D*>(&m_view);
    const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(slice);
    const bool cut = body.Slices() == TPolyObjectVTK::InSlices::Cut;
    if (!body.GetVisibility() || (slice && body.Slices() == TPolyObjectVTK::InSlices::Nothing) || (panorama && !cut)) {
        Hide();
    } else if (panorama) {
        UpdatePanorama(body, *panorama);
    } else if (!slice) {
        UpdateSurface(body, nullptr);
    } else if (cut && body.GetMeshMode() && slice->GetFilterMode() != TFilterMode::MPR) {
        if (m_outline) m_outline->Visible = false;
        UpdateSurface(body, slice);
    } else {
        if (m_actor) m_actor->VisibilityOff();
        UpdateOutline(body, *slice);
    }
}

// Slices.

ItemOutline& TItemRepresentation::Outline(const TPolyObjectVTK& body) {
    if (!m_outline) m_outline = std::make_unique<ItemOutline>(m_view);
    const bool main = body.Slices() == TPolyObjectVTK::InSlices::Cut && body.GetTransparency() > 50;
    m_outline->Color = body.GetColor();
    m_outline->Width = m_view.IsReportPage() ? 3 : main ? 2 : 1.2;
    return *m_outline;
}

void TItemRepresentation::UpdateOutline(const TPolyObjectVTK& body, const xViewWidget2D& view) {
    ItemOutline& outline = Outline(body);
    const ItemPose& pose = body.Pose();
    const ml::box3f& box = body.Mesh().Bounds();
    if (body.Slices() == TPolyObjectVTK::InSlices::Axis) {
        // Seen from the front whatever the slice's depth is.
        outline.Line({0, 0, box.min.z}, {0, 0, box.max.z});
    } else {
        const double scale = body.UnitsPerMm();
        const vec3f normal(pose.ToLocal(view.GetWidgetNormal()).v);
        const VolumeVector origin = pose.ToLocal(view.GetWidgetOrigin() - pose.Position) * (1 / scale);
        const Slice slice{normal, float(dot(vec3d(normal), vec3d(origin.v))), &body.Mesh()};
        if (m_slice != slice) {
            const vec3f half = (box.max - box.min) * 0.5f;
            const float reach = std::abs(normal.x) * half.x + std::abs(normal.y) * half.y + std::abs(normal.z) * half.z;
            std::vector<float> side;
            if (std::abs(dot(normal, box.center()) - slice.Distance) <= reach) {
                for (const vec3f& corner : body.Mesh().Points()) {
                    const float distance = dot(normal, corner) - slice.Distance;
                    side.push_back(distance == 0 ? 1e-7f : distance);  // no corner lies in the slice itself
                }
            }
            outline.Cut(body.Mesh(), side, [](const vec3f& at) { return vec3d(at); });
            m_slice = slice;
        }
    }
    outline.Pose = pose;
    outline.Scale = body.UnitsPerMm();
    m_shown = outline.Visible = !outline.IsEmpty();
}

// Surfaces.

void TItemRepresentation::MakeActor(int layer) {
    if (m_actor) return;
    m_matrix = vtkSmartPointer<vtkMatrix4x4>::New();
    m_mapper = vtkSmartPointer<vtkPolyDataMapper>::New();
    m_mapper->ScalarVisibilityOff();
    m_actor = vtkSmartPointer<vtkActor>::New();
    m_actor->SetMapper(m_mapper);
    m_actor->SetUserMatrix(m_matrix);
    m_view.AddActor(m_actor, layer);
}

void TItemRepresentation::UpdateLook(const TPolyObjectVTK& body) {
    vtkProperty* const look = m_actor->GetProperty();
    const QColor color = body.GetColor();
    look->SetColor(color.redF(), color.greenF(), color.blueF());
    const TPolyObjectVTK::Shade& shade = body.GetShade();
    look->SetAmbient(shade.Ambient);
    look->SetDiffuse(shade.Diffuse);
    look->SetSpecular(shade.Specular);
    look->SetSpecularPower(shade.SpecularPower);
    look->SetOpacity(body.GetTransparency() / 100.);
    m_actor->VisibilityOn();
}

void TItemRepresentation::UpdateSurface(const TPolyObjectVTK& body, const xViewWidget2D* slab) {
    MakeActor(slab ? 1 : 0);
    if (m_mapper->GetInput() != body.GetPolyData()) m_mapper->SetInputData(body.GetPolyData());
    double matrix[16];
    body.Pose().GetMatrix(body.UnitsPerMm(), matrix);
    // An unchanged matrix must stay unmodified: the 3-D view draws anew when anything in it is.
    if (!std::equal(matrix, matrix + 16, m_matrix->GetData())) m_matrix->DeepCopy(matrix);
    UpdateLook(body);
    m_actor->SetPickable(body.IsPickable());
    m_shown = true;
    if (!slab) return;
    const VolumeVector normal = slab->GetWidgetNormal(), half = normal * (slab->GetFilterThickness() / 2);
    for (int side = 0; side < 2; ++side) {
        if (!m_slab[side]) {
            m_slab[side] = vtkSmartPointer<vtkPlane>::New();
            m_mapper->AddClippingPlane(m_slab[side]);
        }
        const VolumePoint origin = slab->GetWidgetOrigin() + (side ? half : -half);
        m_slab[side]->SetOrigin(origin.v);
        m_slab[side]->SetNormal((side ? -normal : normal).v);
    }
}

// The panorama.

void TItemRepresentation::UpdatePanorama(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    double key = view.GetReslicer().Count();
    for (const VolumePoint& p : view.GetReslicer().Points()) {
        key += std::abs(p.v[0]) + 2 * std::abs(p.v[1]) + 10 * std::abs(p.v[2]);
    }
    ItemOutline& outline = Outline(body);
    const Flat flat{body.Pose(), key, &body.Mesh()};
    if (m_flat != flat) {
        m_flat = flat;
        Flatten(body, view);
    }
    m_shown = outline.Visible = !outline.IsEmpty();
    if (!m_actor) return;
    // The panoramic surface is thin and rarely meets a body where it matters: seen through, it shows anyway.
    UpdateLook(body);
    m_actor->GetProperty()->SetOpacity((view.GetFilterMode() == TFilterMode::MPR ? 0.45 : 0.9) *
                                       body.GetTransparency() / 100);
}

void TItemRepresentation::Flatten(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    const TCurveSource& curve = view.GetReslicer();
    const ItemMesh& mesh = body.Mesh();
    vtkNew<xCPRPlaneFunction> surface;
    surface->SetCurveSource(&curve, nullptr);
    surface->UpdateCurveSource();
    std::vector<float> side;
    vtkNew<vtkPoints> corners;
    if (curve.Count() > 2) {
        for (const vec3f& corner : mesh.Points()) corners->InsertNextPoint(body.At(vec3d(corner)).v);
        side.resize(mesh.Points().size());
        surface->EvaluateFunction(corners, side.data());
    }
    m_outline->Cut(mesh, side, [&](const vec3f& at) {
        const VolumePoint p = body.At(vec3d(at));
        return vec3d(view.Convert3D_CPR(p, surface->FindNearestPoint(p.v)).v);
    });
    if (!body.GetMeshMode()) return;

    // What lies beyond the ends of the curve has no column.
    std::vector<char> beyond(side.size());
    for (vtkIdType i = 0; i < vtkIdType(side.size()); ++i) {
        const VolumePoint p = VolumePoint::From(corners->GetPoint(i));
        const int sample = surface->FindNearestPoint(p.v);
        beyond[i] = sample < 1 || sample >= curve.Count() - 1;
        corners->SetPoint(i, view.Convert3D_CPR(p, sample, false).v);
    }
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : side.empty() ? std::span<const ml::triangle_ids>() : mesh.Triangles()) {
        if (!beyond[a] && !beyond[b] && !beyond[c]) triangles.push_back({a, b, c});
    }
    const xPolyDataPtr flat = MakePolyData();
    flat->SetPoints(corners);
    flat->SetPolys(ml::vtk::memory::make_polys(triangles));
    flat->ComputeNormals(false);
    MakeActor(1);
    m_actor->PickableOff();
    m_actor->GetProperty()->BackfaceCullingOn();
    m_mapper->SetInputData(flat.get());
}
