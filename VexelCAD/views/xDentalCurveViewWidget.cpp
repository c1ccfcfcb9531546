/*
 * Shows the CT unrolled along the arch as a slice view and draws over it where the surfaces of the
 * objects meet the picture. The base view works on a private flat dataset, whose coordinates are
 * dental, while the slice planes that the user moves belong to the world dataset. Mouse input is
 * therefore taken in dental coordinates and mapped back through the curve before it reaches those
 * planes. Changes of objects only mark outlines and start a timer; Update then cuts the marked
 * ones in one go.
 */
#include "VexelCAD/views/xDentalCurveViewWidget.h"

#include <vtkCellArray.h>
#include <vtkPoints.h>
#include <vtkProperty.h>

#include <cmath>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"

using ml::vec3d;

namespace {

/// How far the panorama can be led across the arch.
constexpr double toEachSide = 10;  // mm
// The coronal line takes the other index, 1 - axialLine, and DragHandle tells the two apart by it.
constexpr int axialLine = 0;

}  // namespace

// Unroll reaches its height both up and down, hence half of it here. The volume has to exist
// before the base class is constructed, which is why a second constructor takes it over.
xDentalCurveViewWidget::xDentalCurveViewWidget(const xDentalCurve& curve, double height, xDataset& ct, QWidget* parent)
    : xDentalCurveViewWidget(curve, std::make_unique<xDataset>(curve.Unroll(ct.GetImage(), toEachSide, height / 2)), ct,
                             parent) {}

// The base is initialized before the members, so it gets the pointer while `flat` still owns the
// dataset. Moving the ownership to m_flat doesn't change the address.
xDentalCurveViewWidget::xDentalCurveViewWidget(const xDentalCurve& curve, std::unique_ptr<xDataset> flat, xDataset& ct,
                                               QWidget* parent)
    : x2DViewWidget(TViewMode::DentalCurve, flat.get(), parent), m_curve(curve), m_flat(std::move(flat)), m_ct(ct) {
    SetScalarRange(ct.window, ct.level);
    // Started with no delay, it fires once control is back in the event loop, so a burst of events
    // leads to a single Update.
    m_later.setSingleShot(true);
    connect(&m_later, &QTimer::timeout, this, &xDentalCurveViewWidget::Update);
    // The plane sets the level of the cut, so when it moves all outlines are out of date.
    RegisterLambda(this, [this](vtkPlane*) { Follow(-1); });
    xInputMode& input = *xDocument::GetInputMode();
    input.xMeshLabelEventSource::Register(this);
    input.xResliceChangeEventSource::Register(this);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xDentalCurveViewWidget::~xDentalCurveViewWidget() {
    // The document state and the input mode may be null by now, so both are tested before
    // unregistering.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    if (const auto& input = xDocument::GetInputMode()) {
        input->xResliceChangeEventSource::Unregister(this);
        input->xMeshLabelEventSource::Unregister(this);
    }
}

void xDentalCurveViewWidget::MoveOrigin(int x, int y) {
    Align(PickedWorldPoint(x, y));
}

void xDentalCurveViewWidget::Align(const vec3d& at) {
    // The directions come from mapping neighbouring points: one 1 mm higher, and two half a mm to
    // either side. At x = 10 the chord runs from 9.5 to 10.5 and so follows the bend of the arch.
    const vec3d place = m_curve.ToWorld(at), step(0.5, 0, 0);
    m_ct.SetOriginAlign(place, m_curve.ToWorld(at + vec3d(0, 0, 1)) - place,
                        m_curve.ToWorld(at + step) - m_curve.ToWorld(at - step));
}

void xDentalCurveViewWidget::Follow(int object) {
    // An object without an entry needs no mark, since Update creates its outline stale. While the
    // view is hidden the marks just gather until showEvent starts the timer.
    for (auto& [id, outline] : m_outlines)
        if (object < 0 || id == object) outline.stale = true;
    if (isVisible()) m_later.start(0);
}

void xDentalCurveViewWidget::OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) {
    Follow(label->GetId());
}
void xDentalCurveViewWidget::OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) {
    Follow(label->GetId());
}
void xDentalCurveViewWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty) {
    // Nothing is marked stale: Update reads colour, opacity and visibility anew each time, without
    // another cut.
    if (isVisible()) m_later.start(0);
}

void xDentalCurveViewWidget::Update() {
    const xDocument* const document = xDocument::GetInstance();
    if (!document) return;
    std::erase_if(m_outlines, [&](const auto& entry) {
        const bool gone = !document->GetVisualObjectById(entry.first);
        // Taken from the view before the entry goes, or the outline would stay in the picture.
        if (gone) RemoveActor(entry.second.actor);
        return gone;
    });
    const double across = GetPlane()->GetOrigin()[1];
    for (const auto& object : document->GetVisualObjects()) {
        xVisualObject* const label = object.get();
        if (!(label->GetRender() & RenderInSlices) || !label->GetMesh()->HasPointsPolys()) continue;
        Outline& outline = m_outlines[label->GetId()];
        outline.actor->SetVisibility(label->GetVisibility());
        // Leaves before the stale mark is used up, so a change made while the object is hidden is
        // cut once it shows again.
        if (!label->GetVisibility()) continue;
        const xColor& color = label->GetOverrideColor();
        outline.actor->GetProperty()->SetColor(color.red, color.green, color.blue);
        outline.actor->GetProperty()->SetOpacity(label->GetOpacity());
        // Bodies of voxels make their surface anew without telling of a mesh.
        const vtkMTimeType changed = label->GetMesh()->GetMTime();
        const bool same = std::exchange(outline.changed, changed) == changed;
        // The exchange stands first so that the mark is cleared even when the surface has changed
        // too. The other way round, the mark would survive and cause a second, needless cut.
        if (!std::exchange(outline.stale, false) && same) continue;
        vtkNew<vtkPoints> points;
        vtkNew<vtkCellArray> lines;
        for (const auto& [from, to] : m_curve.Cut(*label->GetMesh(), label->GetTransform()->GetMatrix(), across)) {
            lines->InsertNextCell(2);
            for (ml::vec3f end : {from, to}) {
                end.y -= 1;  // before the picture
                lines->InsertCellPoint(points->InsertNextPoint(end.data()));
            }
        }
        outline.lines->SetPoints(points);
        outline.lines->SetLines(lines);
        // The mapper keeps hold of outline.lines, so later cuts only replace its contents; the
        // rest is done once per object.
        if (outline.actor->GetMapper()) continue;
        const auto mapper = MakeLineMapper3D();
        mapper->SetInputData(outline.lines);
        outline.actor->SetMapper(mapper);
        outline.actor->GetProperty()->SetLighting(false);
        outline.actor->GetProperty()->SetLineWidth(static_cast<float>(2 * GetPixelRatio()));
        AddActor(outline.actor, TRenderingLayer::Scene, TActorProperties::Kept, 1, false);
    }
    Refresh();
}

std::optional<vec3d> xDentalCurveViewWidget::FindOutline(const xVisualObject& object, const vec3d& place) {
    const auto outline = m_outlines.find(object.GetId());
    // Null before the first cut, in which case no place is found. Otherwise the nearest end of a
    // cut line is returned, not a place between two ends.
    vtkPoints* const points = outline == m_outlines.end() ? nullptr : outline->second.lines->GetPoints();
    const vec3d at = m_curve.ToDental(place);
    std::optional<vec3d> nearest;
    for (vtkIdType i = 0; points && i < points->GetNumberOfPoints(); ++i)
        if (const vec3d point(points->GetPoint(i)); !nearest || distance(point, at) < distance(*nearest, at))
            nearest = point;
    return nearest;
}

void xDentalCurveViewWidget::showEvent(QShowEvent* event) {
    x2DViewWidget::showEvent(event);
    m_later.start(0);
}

void xDentalCurveViewWidget::UpdateLineIndicators() {
    const vec3d at = m_curve.ToDental(m_ct.GetOrigin());
    const double angle = m_ct.GetCrossAngle();
    // Set anew before each line: the axial one can't be turned here, the coronal one only while
    // rotations are enabled.
    m_indicators.DisableRotation(true);
    ShowLine(axialLine, TViewMode::Axial, at, {1, 0, 0});
    m_indicators.DisableRotation(!m_ct.AreRotationsEnabled());
    ShowLine(1 - axialLine, TViewMode::Coronal, at, {std::sin(angle), 0, std::cos(angle)});
}

void xDentalCurveViewWidget::DragHandle(QPoint from, QPoint to) {
    const int handle = m_indicators.GetHovered();
    if (handle == x2DSliceIndicators::Nothing) return;
    vec3d at = m_curve.ToDental(m_ct.GetOrigin());
    const vec3d before = PickedWorldPoint(from.x(), from.y()), now = PickedWorldPoint(to.x(), to.y());
    if (x2DSliceIndicators::IsRing(handle)) {
        // The lean applies only to a plane that stands across the arch, so it is first laid so at
        // the present origin.
        if (!m_ct.IsAcrossArch()) Align(at);
        const vec3d way = now - at;
        // A direction that points down is turned round, so both halves of the line give the same
        // lean: (1, 0, 1) and (-1, 0, -1) are both an eighth of a turn.
        m_ct.SetCrossAngle(std::atan2(way.z < 0 ? -way.x : way.x, std::abs(way.z)));
    } else {
        const int axis = x2DSliceIndicators::LineOf(handle) == axialLine ? 2 : 0;
        // Adds the way of the mouse instead of taking its place, so a line doesn't jump to the
        // pointer when grabbed. The axial line moves in height, the coronal one along the arch.
        at[axis] += now[axis] - before[axis];
        Align(at);
    }
}
