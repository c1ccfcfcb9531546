#include "VexelView/items/TItemRepresentation.h"

#include <vtkActor.h>
#include <vtkCellArray.h>
#include <vtkMatrix4x4.h>
#include <vtkPlane.h>
#include <vtkPlaneCollection.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/xCPRPlaneFunction.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/views/ViewPlane.h"

using ml::vec3f;

const vtkProp* TItemRepresentation::Prop() const {
    return m_actor;
}

void TItemRepresentation::RemoveActor() {
    if (m_actor) m_view.RemoveActor(m_actor);
    if (m_flat) m_view.RemoveActor(m_flat);
    m_actor = m_flat = nullptr;
    m_cut.reset();
    m_hasCut = false;
}

void TItemRepresentation::Update(const TPolyObjectVTK& body) {
    const bool is3D = Is3DLike(m_view.GetImageType());
    const auto* const slice = is3D ? nullptr : dynamic_cast<const xViewWidget2D*>(&m_view);
    if (!is3D && (!slice || body.Slices() == TPolyObjectVTK::InSlices::Nothing)) return;
    if (!body.GetVisibility()) {
        if (m_actor) m_actor->VisibilityOff();
        if (m_flat) m_flat->VisibilityOff();
        m_hasCut = false;
        return;
    }
    if (!slice) {
        UpdateSurface(body, nullptr);
    } else if (const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(slice)) {
        if (body.Slices() == TPolyObjectVTK::InSlices::Cut) UpdatePanorama(body, *panorama);
    } else if (body.Slices() == TPolyObjectVTK::InSlices::Cut && body.GetMeshMode() &&
               slice->GetFilterMode() != TFilterMode::MPR) {
        UpdateSurface(body, slice);
    } else {
        UpdateLines(body, *slice);
    }
}

void TItemRepresentation::MakeActor(bool surface) {
    if (m_actor && m_surface == surface) return;
    RemoveActor();
    m_surface = surface;
    m_matrix = vtkSmartPointer<vtkMatrix4x4>::New();
    m_mapper = vtkSmartPointer<vtkPolyDataMapper>::New();
    m_mapper->ScalarVisibilityOff();
    m_actor = vtkSmartPointer<vtkActor>::New();
    m_actor->SetMapper(m_mapper);
    m_actor->SetUserMatrix(m_matrix);
    m_view.AddActor(m_actor, Is3DLike(m_view.GetImageType()) ? 0 : 1);
}

void TItemRepresentation::Place(const ItemPose& pose, double scale) {
    double matrix[16];
    pose.GetMatrix(scale, matrix);
    // An unchanged matrix must stay unmodified: the 3-D view draws anew when anything in it is.
    if (!std::equal(matrix, matrix + 16, m_matrix->GetData())) m_matrix->DeepCopy(matrix);
}

void TItemRepresentation::UpdateLook(const TPolyObjectVTK& body, bool surface) {
    vtkProperty* const look = m_actor->GetProperty();
    const QColor color = body.GetColor();
    look->SetColor(color.redF(), color.greenF(), color.blueF());
    if (surface) {
        const TPolyObjectVTK::Shade& shade = body.GetShade();
        look->SetAmbient(shade.Ambient);
        look->SetDiffuse(shade.Diffuse);
        look->SetSpecular(shade.Specular);
        look->SetSpecularPower(shade.SpecularPower);
        look->SetOpacity(body.GetTransparency() / 100.);
    } else {
        // Plain lines are one pixel wide on many graphics drivers. Tubes that glow by themselves look flat.
        look->RenderLinesAsTubesOn();
        look->SetAmbient(1);
        look->SetDiffuse(0);
        look->SetSpecular(0);
        const bool main = body.Slices() == TPolyObjectVTK::InSlices::Cut && body.GetTransparency() > 50;
        const double width = m_view.IsReportPage() ? 3 : main ? 2.5 : 1.5;
        look->SetLineWidth(float(width * xViewWidgetParams::sPixelRatio));
    }
    m_actor->SetPickable(surface && body.IsPickable());
    m_actor->VisibilityOn();
}

void TItemRepresentation::UpdateSurface(const TPolyObjectVTK& body, const xViewWidget2D* slab) {
    MakeActor(true);
    if (m_mapper->GetInput() != body.GetPolyData()) m_mapper->SetInputData(body.GetPolyData());
    Place(body.Pose(), body.UnitsPerMm());
    UpdateLook(body, true);
    m_hasCut = true;
    if (!slab) return;
    const VolumeVector normal = slab->GetWidgetNormal(), half = normal * (slab->GetFilterThickness() / 2);
    for (int side = 0; side < 2; ++side) {
        if (!m_slab[side]) m_slab[side] = vtkSmartPointer<vtkPlane>::New();
        const VolumePoint origin = slab->GetWidgetOrigin() + (side ? half : -half);
        m_slab[side]->SetOrigin(origin.v);
        m_slab[side]->SetNormal((side ? -normal : normal).v);
        if (!m_mapper->GetClippingPlanes() || m_mapper->GetClippingPlanes()->GetNumberOfItems() < 2) {
            m_mapper->AddClippingPlane(m_slab[side]);
        }
    }
}

void TItemRepresentation::UpdateLines(const TPolyObjectVTK& body, const xViewWidget2D& view) {
    MakeActor(false);
    const ItemPose& pose = body.Pose();
    const double scale = body.UnitsPerMm();
    if (body.Slices() == TPolyObjectVTK::InSlices::Axis) {
        // Seen from the front whatever the slice's depth is.
        if (!m_cut || m_cut->Mesh != &body.Mesh()) {
            const ml::box3f& box = body.Mesh().Bounds();
            m_cut = Cut{{}, 0, &body.Mesh()};
            m_lines = vtkSmartPointer<vtkPolyData>::New();
            vtkNew<vtkPoints> points;
            points->InsertNextPoint(0, 0, box.min.z);
            points->InsertNextPoint(0, 0, box.max.z);
            vtkNew<vtkCellArray> lines;
            lines->InsertNextCell({0, 1});
            m_lines->SetPoints(points);
            m_lines->SetLines(lines);
            m_mapper->SetInputData(m_lines);
        }
        m_hasCut = true;
    } else {
        const VolumeVector normal = pose.ToLocal(view.GetWidgetNormal());
        const VolumeVector origin = pose.ToLocal(view.GetWidgetOrigin() - pose.Position) * (1 / scale);
        const double distance = views::Dot(normal, origin);
        const Cut cut{vec3f(normal.v), float(distance), &body.Mesh()};
        if (m_cut != cut) CutMesh(cut);
        m_cut = cut;
    }
    if (!m_hasCut) {
        m_actor->VisibilityOff();
        return;
    }
    Place(pose, scale);
    UpdateLook(body, false);
}

template <class Map>
void TItemRepresentation::Contour(const ItemMesh& mesh, const std::vector<float>& side, const Map& map) {
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    const auto corners = mesh.Points();
    for (const ml::triangle_ids& ids : side.empty() ? std::span<const ml::triangle_ids>() : mesh.Triangles()) {
        vtkIdType ends[2];
        int count = 0;
        for (int k = 0; k < 3 && count < 2; ++k) {
            const long long a = ids[k], b = ids[(k + 1) % 3];
            if ((side[a] > 0) == (side[b] > 0)) continue;
            ends[count++] = map(*points, corners[a] + (corners[b] - corners[a]) * (side[a] / (side[a] - side[b])));
        }
        if (count == 2) lines->InsertNextCell(2, ends);
    }
    if (!m_lines) m_lines = vtkSmartPointer<vtkPolyData>::New();
    m_lines->SetPoints(points);
    m_lines->SetLines(lines);
    m_mapper->SetInputData(m_lines);
    m_hasCut = lines->GetNumberOfCells() > 0;
}

void TItemRepresentation::CutMesh(const Cut& cut) {
    const ml::box3f& box = cut.Mesh->Bounds();
    const vec3f centre = box.center(), half = (box.max - box.min) * 0.5f;
    const float reach =
        std::abs(cut.Normal.x) * half.x + std::abs(cut.Normal.y) * half.y + std::abs(cut.Normal.z) * half.z;
    std::vector<float> side;
    if (std::abs(dot(cut.Normal, centre) - cut.Distance) <= reach) {
        for (const vec3f& corner : cut.Mesh->Points()) {
            const float distance = dot(cut.Normal, corner) - cut.Distance;
            side.push_back(distance == 0 ? 1e-7f : distance);  // no corner lies in the slice itself
        }
    }
    Contour(*cut.Mesh, side, [](vtkPoints& points, const vec3f& at) { return points.InsertNextPoint(at.data()); });
}

void TItemRepresentation::UpdatePanorama(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    MakeActor(false);
    const TCurveSource& curve = view.GetReslicer();
    double key = curve.Count();
    for (const VolumePoint& p : curve.Points()) key += std::abs(p.v[0]) + 2 * std::abs(p.v[1]) + 10 * std::abs(p.v[2]);
    const Cut cut{{}, 0, &body.Mesh()};
    if (m_cut != cut || m_cutPose != body.Pose() || m_curveKey != key) {
        m_cut = cut, m_cutPose = body.Pose(), m_curveKey = key;
        FlattenMesh(body, view);
    }
    if (m_hasCut) {
        UpdateLook(body, false);
    } else {
        m_actor->VisibilityOff();
    }
    if (!m_flat) return;
    // The surface of the panorama is thin and rarely meets a body where it matters: seen through, it shows anyway.
    vtkProperty* const look = m_flat->GetProperty();
    const QColor color = body.GetColor();
    look->SetColor(color.redF(), color.greenF(), color.blueF());
    look->SetOpacity((view.GetFilterMode() == TFilterMode::MPR ? 0.45 : 0.9) * body.GetTransparency() / 100);
    m_flat->VisibilityOn();
}

void TItemRepresentation::FlattenMesh(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    const TCurveSource& curve = view.GetReslicer();
    const ItemMesh& mesh = body.Mesh();
    vtkNew<xCPRPlaneFunction> surface;
    surface->SetCurveSource(&curve, nullptr);
    surface->UpdateCurveSource();
    const auto place = [&](const vec3f& corner) { return body.At(ml::vec3d(corner)); };
    std::vector<float> side;
    vtkNew<vtkPoints> corners;
    if (curve.Count() > 2) {
        for (const vec3f& corner : mesh.Points()) corners->InsertNextPoint(place(corner).v);
        side.resize(mesh.Points().size());
        surface->EvaluateFunction(corners, side.data());
    }
    Contour(mesh, side, [&](vtkPoints& points, const vec3f& at) {
        const VolumePoint p = place(at);
        const PanoramaPoint flat = view.Convert3D_CPR(p, surface->FindNearestPoint(p.v));
        return points.InsertNextPoint(flat.v[0], 0, flat.v[2]);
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
    if (!m_flat) {
        m_flat = vtkSmartPointer<vtkActor>::New();
        m_flat->SetMapper(vtkSmartPointer<vtkPolyDataMapper>::New());
        m_flat->PickableOff();
        m_flat->GetProperty()->BackfaceCullingOn();
        m_view.AddActor(m_flat, 1);
    }
    static_cast<vtkPolyDataMapper*>(m_flat->GetMapper())->SetInputData(flat.get());
}
