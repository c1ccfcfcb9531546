/*
 * Draws one body in one view: as a surface in 3-D, as a cut line or the contents of a slab in a
 * slice, or laid flat in the panorama. Update picks the way at each call, as the body's settings
 * and the view's filter may have changed. Colours and poses are written each time, but cutting and
 * flattening run only when their key differs from the last one. The keys know a mesh by its
 * address, so a mesh altered in place would go unnoticed.
 */
#include "VexelView/items/TItemRepresentation.h"

#include <vtkActor.h>
#include <vtkMatrix4x4.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include "VexelCAD/io/ArrayNames.h"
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
    m_shadow.reset();
    // The keys go with the outline; if they stayed, a new and still empty outline would pass as up
    // to date.
    m_slice.reset();
    m_flat.reset();
    m_shown = false;
}

void TItemRepresentation::Hide() {
    if (m_actor) m_actor->VisibilityOff();
    if (m_outline) m_outline->Visible = false;
    if (m_shadow) m_shadow->Visible = false;
    m_shown = false;
}

void TItemRepresentation::Update(const TPolyObjectVTK& body) {
    // Null means the 3-D view. A panorama is a slice as well, so its branch has to come before
    // those for slices. Bodies shown by their axis appear in plain slices but not in the panorama.
    const auto* const slice = dynamic_cast<const xViewWidget2D*>(&m_view);
    const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(slice);
    const bool cut = body.Slices() == TPolyObjectVTK::InSlices::Cut;
    if (!body.GetVisibility() || (slice && body.Slices() == TPolyObjectVTK::InSlices::Nothing) || (panorama && !cut)) {
        Hide();
    } else if (panorama) {
        UpdatePanorama(body, *panorama);
    } else if (!slice) {
        UpdateSurface(body);
    } else if (cut && body.GetMeshMode() && slice->GetFilterMode() != TFilterMode::MPR) {
        // The filter mode can change while the view stays, so each of the two slice branches hides
        // what the other has drawn.
        if (m_outline) m_outline->Visible = false;
        UpdateSlab(body, *slice);
    } else {
        if (m_shadow) m_shadow->Visible = false;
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
        // The offset is turned into the body's frame and then divided into millimetres: 10 units
        // at 2 units per mm are 5 mm. A body and a slice that move together thus give the same
        // key, and nothing is cut again.
        const VolumeVector origin = pose.ToLocal(view.GetWidgetOrigin() - pose.Position) * (1 / scale);
        const Slice slice{normal, float(dot(vec3d(normal), vec3d(origin.v))), &body.Mesh()};
        if (m_slice != slice) {
            const vec3f half = (box.max - box.min) * 0.5f;
            // Half the box's extent along the normal: half sizes (2, 3, 5) and the normal (0, 0,
            // 1) give 5. A slice 6 mm from the centre then misses, and no corner is visited.
            const float reach = std::abs(normal.x) * half.x + std::abs(normal.y) * half.y + std::abs(normal.z) * half.z;
            outline.Clear();
            if (std::abs(dot(normal, box.center()) - slice.Distance) <= reach) {
                std::vector<float> side;
                for (const vec3f& corner : body.Mesh().Points()) {
                    // The sign tells the side of the slice. As zero is replaced, a triangle is
                    // crossed on exactly two edges or not at all.
                    const float distance = dot(normal, corner) - slice.Distance;
                    side.push_back(distance == 0 ? 1e-7f : distance);  // no corner lies in the slice itself
                }
                outline.Cut(body.Mesh().Points(), body.Mesh().Triangles(), side);
            }
            // Kept for a miss too, so the same slice isn't tested again.
            m_slice = slice;
        }
    }
    // The cut lies in the mesh's frame, so the pose has to follow even when the cut itself was
    // kept.
    outline.Pose = pose;
    outline.Scale = body.UnitsPerMm();
    m_shown = outline.Visible = !outline.IsEmpty();
}

ItemShadow& TItemRepresentation::Shadow(const TPolyObjectVTK& body) {
    if (!m_shadow) m_shadow = std::make_unique<ItemShadow>(m_view);
    m_shadow->Color = body.GetColor();
    // The value acts as opacity: 80 gives 0.8. It is written afresh at each call, so
    // UpdatePanorama can multiply it, to 0.36 in MPR and 0.72 otherwise, without the factors
    // piling up.
    m_shadow->Opacity = body.GetTransparency() / 100.;
    m_shadow->Visible = true;
    return *m_shadow;
}

void TItemRepresentation::UpdateSlab(const TPolyObjectVTK& body, const xViewWidget2D& view) {
    ItemShadow& shadow = Shadow(body);
    if (m_solid != &body.Mesh()) {
        m_solid = &body.Mesh();
        const auto points = m_solid->Points();
        shadow.Show({points.begin(), points.end()}, m_solid->Triangles());
    }
    shadow.Pose = body.Pose();
    shadow.Scale = body.UnitsPerMm();
    shadow.Thickness = view.GetFilterThickness();
    shadow.SlabOrigin = view.GetWidgetOrigin();
    m_shown = true;
}

// The 3-D view.

void TItemRepresentation::UpdateSurface(const TPolyObjectVTK& body) {
    if (!m_actor) {
        m_matrix = vtkSmartPointer<vtkMatrix4x4>::New();
        m_mapper = vtkSmartPointer<vtkPolyDataMapper>::New();
        m_mapper->SetScalarModeToUsePointFieldData();
        m_mapper->SelectColorArray(xArrayNames::Colors);
        m_actor = vtkSmartPointer<vtkActor>::New();
        m_actor->SetMapper(m_mapper);
        m_actor->SetUserMatrix(m_matrix);
        m_view.AddActor(m_actor, 0);
    }
    vtkPolyData* const shape = m_view.IsRenderInteractive() ? body.Mesh().CoarseShape() : body.GetPolyData();
    // Setting the input marks the mapper as modified, so it is done only for another shape.
    if (m_mapper->GetInput() != shape) m_mapper->SetInputData(shape);
    m_mapper->SetScalarVisibility(body.ShowsMeshColors());
    double matrix[16];
    body.Pose().GetMatrix(body.UnitsPerMm(), matrix);
    // An unchanged matrix must stay unmodified: the 3-D view draws anew when anything in it is.
    if (!std::equal(matrix, matrix + 16, m_matrix->GetData())) m_matrix->DeepCopy(matrix);
    vtkProperty* const look = m_actor->GetProperty();
    const QColor color = body.GetColor();
    look->SetColor(color.redF(), color.greenF(), color.blueF());
    const TPolyObjectVTK::Shade& shade = body.GetShade();
    look->SetAmbient(shade.Ambient);
    look->SetDiffuse(shade.Diffuse * body.GetBrightness() / 100);
    look->SetSpecular(shade.Specular);
    look->SetSpecularPower(shade.SpecularPower);
    look->SetOpacity(body.GetTransparency() / 100.);
    look->SetEdgeVisibility(body.IsWireframe());
    m_actor->SetPickable(body.IsPickable());
    m_actor->VisibilityOn();
    m_shown = true;
}

// The panorama.

void TItemRepresentation::UpdatePanorama(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    ItemOutline& outline = Outline(body);
    // Unlike the key of a slice this one holds the pose, since the flattened corners depend on
    // where the body stands. They are in the picture's coordinates already, so the outline is
    // given no pose here.
    const Flat flat{body.Pose(), view.PictureNumber(), &body.Mesh()};
    if (m_flat != flat) {
        m_flat = flat;
        Flatten(body, view);
    }
    m_shown = outline.Visible = !outline.IsEmpty();
    // The panoramic surface is thin and rarely meets a body where it matters: seen through, it shows anyway.
    if (body.GetMeshMode()) Shadow(body).Opacity *= view.GetFilterMode() == TFilterMode::MPR ? 0.45 : 0.9;
}

void TItemRepresentation::Flatten(const TPolyObjectVTK& body, const xViewWidgetCPR& view) {
    const TCurveSource& curve = view.GetReslicer();
    // Relies on UpdatePanorama having made the outline. A curve of two points or fewer leaves
    // outline and triangles empty.
    m_outline->Clear();
    m_flatTriangles.clear();
    std::vector<vec3f> flat;
    if (curve.Count() > 2) {
        vtkNew<xCPRPlaneFunction> surface;
        surface->SetCurveSource(&curve, nullptr);
        surface->UpdateCurveSource();
        std::vector<float> side;
        std::vector<char> beyond;  // the ends of the curve, where the picture has no columns
        int sample = -1;
        for (const vec3f& corner : body.Mesh().Points()) {
            const VolumePoint p = body.At(vec3d(corner));
            sample = surface->FindNearestPoint(p.v, sample);
            // Of 100 samples, 1 to 98 count. A triangle with even one corner beyond them is left
            // out below, but its points stay in the list, because the triangles refer to them by
            // index.
            beyond.push_back(sample < 1 || sample >= curve.Count() - 1);
            flat.emplace_back(view.Convert3D_CPR(p, sample, false).v);
            // The outline runs where y changes its sign, so y plays the part that the distance
            // from the slice has in UpdateOutline.
            side.push_back(flat.back().y == 0 ? 1e-7f : flat.back().y);
        }
        for (const ml::triangle_ids& ids : body.Mesh().Triangles()) {
            if (!beyond[ids[0]] && !beyond[ids[1]] && !beyond[ids[2]]) m_flatTriangles.push_back(ids);
        }
        m_outline->Cut(flat, m_flatTriangles, side);
    }
    if (body.GetMeshMode()) Shadow(body).Show(std::move(flat), m_flatTriangles);
}
