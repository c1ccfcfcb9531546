/*
 * Shows the plan's volume, its slices and the lines where they cross in the space view of the CAD
 * module. The volume is a twin of the plan's own, placed by m_place, which leads from voxels to
 * the module's millimetres; Direction and Place go the other way for picks and slices. Camera
 * movement lowers the quality until a timer restores it, and slice planes are observed only while
 * scout planes are shown. The constructor hooks this object into the view and the picking, and the
 * destructor undoes that.
 */
#include "VexelView/cad/PlanVolume.h"

#include <vtkActor.h>
#include <vtkCommand.h>
#include <vtkMatrix4x4.h>
#include <vtkPlane.h>
#include <vtkProperty.h>
#include <vtkRenderWindow.h>
#include <vtkVolume.h>

#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/views/RayCastMapper.h"
#include "VexelView/views/ScoutPlanes.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

using ml::vec3d;

namespace {

constexpr TViewMode Slices[]{TViewMode::Sagittal, TViewMode::Coronal, TViewMode::Axial};
constexpr double FastFrames = 30, GoodFrames = 1;  // a second
constexpr int RestAfter = 250;                     // ms

// From where the module shows the volume to where the plan has it.
VolumeVector Direction(const vec3d& shown) {
    // Only the rotation matters for a direction, so it isn't converted to voxels as a place is.
    const vec3d v = studyframe::MoveDirection(shown, studyframe::ToPlan(studyframe::GetPlan()));
    return {{v.x, v.y, v.z}};
}

VolumePoint Place(const vec3d& shown, const TRawData& volume) {
    const vec3d p = studyframe::MovePlace(shown, studyframe::ToPlan(studyframe::GetPlan()));
    return volume.Convertmm_3D({{p.x, p.y, p.z}});
}

}  // namespace

PlanVolume::PlanVolume(TMainForm& form, xViewLayout& views, xDataset& dataset)
    : m_form(form), m_views(views), m_dataset(dataset), m_space(*views.GetViewWidget(TViewMode::View3D)) {
    const TRawData& volume = *form.Volume();
    const vec3d origin = planmesh::InCad(VolumePoint(), volume);
    // Builds the matrix from voxels to module coordinates: the rotation from the plan, row by row,
    // times the voxel spacing, and the place of the volume's origin as last column. Row 1, axis 2
    // reads element 6. With no rotation and a spacing of 0.3, voxel 10 lies 3 mm from the origin.
    for (int row = 0; row < 3; ++row) {
        for (int axis = 0; axis < 3; ++axis)
            m_place->SetElement(row, axis, volume.GetDataSpacing() * studyframe::FromPlan()[4 * row + axis]);
        m_place->SetElement(row, 3, origin[row]);
    }
    vtkActor* const crossings = m_crossings.Add(m_lines, xColor(1, 1, 1));
    crossings->UseBoundsOff();
    crossings->GetProperty()->LightingOff();
    // The lines stay hidden until ShowCrossings has filled m_lines.
    crossings->VisibilityOff();
    m_crossings.OnViewWidgetEvent(&m_space, TViewEvent::Repaint);
    m_rest.setSingleShot(true);
    m_rest.setInterval(RestAfter);
    // Each camera movement starts the 250 ms again. After movements at 0, 100 and 200 ms, the good
    // picture comes at 450 ms.
    m_rest.callOnTimeout([this] {
        SetQuality(false);
        m_space.Refresh();
    });
    // Being single shot, it answers several starts in a row with one FollowSlices.
    m_moved.setSingleShot(true);
    m_moved.callOnTimeout([this] { FollowSlices(); });
    m_space.RegisterLambda(this, [this](xCameraInterface* camera) {
        // Comes before the visibility test, as scout planes can be shown without the volume.
        if (m_scout) m_scout->SeenAlong(Direction(vec3d(camera->GetDirectionOfProjection())));
        if (!GetVisibility()) return;
        SetQuality(true);
        m_rest.start();
    });
    ViewInput::PickVolume = [this](const vec3d& start, const vec3d& direction) { return Pick(start, direction); };
}

PlanVolume::~PlanVolume() {
    // The hook is shared and captures this object, so it has to be cleared before the object goes.
    ViewInput::PickVolume = nullptr;
    m_space.UnregisterLambda(this);
    // Also takes the observers off the dataset's planes, which would otherwise call into a
    // destroyed object.
    ShowScoutPlanes(TScoutMode::None);
    if (m_volume) m_space.RemoveActor(m_volume);
}

bool PlanVolume::GetVisibility() const {
    return m_volume && m_volume->GetVisibility();
}

void PlanVolume::SetVisibility(bool visible) {
    // The twin is made at the first call and kept. Later calls only switch its visibility.
    if (!m_volume) {
        xViewWidget3D& plan = *m_form.LayoutManager->Get3DWindow()->Widget3D();
        if (!plan.GetViewVolume()->GetVolume()) plan.Frame();  // the plan hasn't been looked at yet
        m_volume = plan.GetViewVolume()->MakeTwin();
        m_volume->SetUserMatrix(m_place);
        m_volume->UseBoundsOff();  // the view is fitted to what is designed
        m_volume->PickableOff();
        m_space.AddActor(m_volume, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, true);
        m_space.Notify<std::function<void(vtkVolume*)>>(m_volume.Get());  // clipping planes cut it too
    }
    m_volume->SetVisibility(visible);
    // Has to follow SetVisibility, since Widen asks whether the volume is shown.
    Widen();
    SetQuality(false);
    m_space.Refresh();
}

std::optional<vec3d> PlanVolume::Pick(const vec3d& start, const vec3d& direction) const {
    if (!GetVisibility()) return {};
    const TRawData& volume = *m_form.Volume();
    const xVolumeVTK& look = *m_form.LayoutManager->Get3DWindow()->Widget3D()->GetViewVolume();
    // The ray goes to the plan's voxels, and the hit comes back to module coordinates. The leading
    // colons choose the function above, not the member Place that adds actors.
    const auto seen = look.Pick(::Place(start, volume), Direction(direction));
    return seen ? std::optional(planmesh::InCad(*seen, volume)) : std::nullopt;
}

void PlanVolume::Widen() {
    double bounds[6];
    m_dataset.GetImage()->GetBounds(bounds);
    const vec3d size(bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]);
    const bool shown = GetVisibility() || m_scout;
    // The reach is the diagonal of the volume: 80 by 80 by 60 mm give about 128. Zero takes the
    // demand back when neither volume nor scout planes are shown.
    m_space.SetLeastReach(shown ? length(size) : 0);
    double objects[6];
    // The volume itself doesn't count for the bounds. With no other object visible the camera
    // would have nothing to aim at, so it is set to the volume here.
    if (shown && !m_space.ComputeVisiblePropBounds(objects)) m_space.ResetCamera(bounds);
}

void PlanVolume::SetQuality(bool fast) {
    if (!m_volume) return;
    // The cast gives null for another kind of mapper, and then only the window's update rate
    // changes.
    if (auto* const caster = RayCastMapper::SafeDownCast(m_volume->GetMapper())) caster->SetRate(fast ? FastFrames : 0);
    m_space.renderWindow()->SetDesiredUpdateRate(fast ? FastFrames : GoodFrames);
}

void PlanVolume::Place(vtkActor* actor, bool in) const {
    if (!in) {
        m_space.RemoveActor(actor);
        return;
    }
    // These actors are built in voxels of the plan, so they need the same matrix as the volume.
    actor->SetUserMatrix(m_place);
    actor->UseBoundsOff();
    m_space.AddActor(actor, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, true);
}

void PlanVolume::ShowScoutPlanes(TScoutMode mode) {
    const bool shown = mode == TScoutMode::Lines || mode == TScoutMode::Planes;
    // Observers change only when the planes go on or off. A switch between lines and planes keeps
    // them, as adding them again would overwrite the numbers needed to remove them.
    if (shown != (m_scout != nullptr))
        for (int i = 0; i < 3; ++i) {
            vtkPlane* const plane = m_dataset.GetPlane(Slices[i]);
            if (shown)
                m_observers[i] = plane->AddObserver(vtkCommand::ModifiedEvent, this, &PlanVolume::OnSliceMoved);
            else
                plane->RemoveObserver(m_observers[i]);
        }
    m_mode = mode;
    if (!shown) {
        m_scout.reset();
        // A pending update is dropped, as FollowSlices is called below anyway.
        m_moved.stop();
    } else if (!m_scout) {
        m_scout =
            std::make_unique<ScoutPlanes>(*m_form.Volume(), [this](vtkActor* actor, bool in) { Place(actor, in); });
    }
    Widen();
    FollowSlices();
}

void PlanVolume::FollowSlices() {
    if (m_scout) {
        std::vector<ScoutPlanes::Slice> slices;
        for (const TViewMode mode : Slices) {
            // Across the arch only the coronal slice is taken.
            if (m_dataset.IsAcrossArch() && mode != TViewMode::Coronal) continue;
            const auto& view = static_cast<x2DViewWidget&>(*m_views.GetViewWidget(mode));
            // The third direction of a slice is normal cross up: a normal of (0, 0, 1) and an up
            // of (0, 1, 0) give (-1, 0, 0). All are turned into the plan's frame before they are
            // handed over.
            const vec3d normal(view.GetPlane()->GetNormal()), up = normalized(vec3d(view.GetCamera()->GetViewUp()));
            const vec3d origin(view.GetPlane()->GetOrigin());
            const auto [window, level] = view.GetScalarRange();
            slices.push_back(
                {{::Place(origin, *m_form.Volume()), Direction(normal), Direction(up), Direction(cross(normal, up))},
                 x2DViewWidget::GetSliceColor(mode),
                 window,
                 level});
        }
        m_scout->Show(slices, m_mode == TScoutMode::Planes);
        m_scout->SeenAlong(Direction(vec3d(m_space.GetCamera()->GetDirectionOfProjection())));
    }
    ShowCrossings();
    m_space.Refresh();
}

void PlanVolume::ShowCrossings() {
    // Hides the lines too when the scout planes were just switched off, so it comes before the
    // return.
    m_crossings.SetVisibility(m_scout != nullptr);
    if (!m_scout) return;
    constexpr double Thin = 0.15, Arch = 0.4;  // mm
    // Across the arch the dental curve is drawn in place of the crossings. Without a curve, the
    // straight lines below are used.
    if (m_dataset.IsAcrossArch() && !m_views.GetDentalCurve().empty()) {
        const auto& arch = m_views.GetDentalCurve();
        return shapes::SetTube(m_lines, {arch.begin(), arch.end()}, false, Arch);
    }
    double bounds[6];
    m_dataset.GetImage()->GetBounds(bounds);
    const vec3d origin = m_dataset.GetOrigin();
    std::vector<std::vector<ml::vec3f>> lines;
    for (int i = 0; i < 3; ++i) {
        // Two planes meet along the cross product of their normals. The index wraps, so the pairs
        // are 0 with 1, 1 with 2 and 2 with 0.
        const vec3d along = normalized(cross(vec3d(m_dataset.GetPlane(Slices[i])->GetNormal()),
                                             vec3d(m_dataset.GetPlane(Slices[(i + 1) % 3])->GetNormal())));
        // As far as the volume reaches.
        double from = -1e4, to = 1e4;
        // Each axis limits the distance along the line, and the limits are intersected. With the
        // origin at x 30, bounds of 0 to 80 and the direction (-1, 0, 0), the distances 30 and -50
        // are put in order, so the line runs from -50 to 30.
        for (int axis = 0; axis < 3; ++axis) {
            // A line that runs across this axis isn't limited by it, and the division would be by
            // almost zero.
            if (std::abs(along[axis]) < 1e-9) continue;
            const auto [low, high] = std::minmax(
                {(bounds[2 * axis] - origin[axis]) / along[axis], (bounds[2 * axis + 1] - origin[axis]) / along[axis]});
            from = std::max(from, low);
            to = std::min(to, high);
        }
        // The ends are in module coordinates already, so these lines need no m_place.
        lines.push_back({ml::vec3f(origin + along * from), ml::vec3f(origin + along * to)});
    }
    shapes::SetTubes(m_lines, lines, false, Thin);
}
