/*
 * Connects RayCaster to VTK's rendering. For each frame Render() finds the volume's place in the
 * world, then tries CastStill(), which reuses the last good picture as far as it can, and
 * otherwise takes CastFast(), which casts fewer pixels to keep the wanted rate. Both turn the
 * camera into rays by View() and let ReadDepth() end these at geometry that is already drawn. The
 * finished pixels are shown as a texture in front of the scene.
 */
#include "VexelView/views/RayCastMapper.h"

#undef emit  // Qt's word, which TBB uses as a name
#include <tbb/parallel_for.h>
#include <vtkCamera.h>
#include <vtkObjectFactory.h>
#include <vtkPlane.h>
#include <vtkPlaneCollection.h>
#include <vtkPropCollection.h>
#include <vtkRayCastImageDisplayHelper.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkVolume.h>

#include <cmath>

#include "VexelView/views/ViewPlane.h"

using namespace views;

vtkStandardNewMacro(RayCastMapper);

RayCastMapper::RayCastMapper() : m_display(vtkRayCastImageDisplayHelper::New()) {
    // RayCaster delivers colours that are already multiplied by their opacity.
    m_display->PreMultipliedColorsOn();
}
RayCastMapper::~RayCastMapper() {
    m_display->Delete();
}

void RayCastMapper::SetGrid(const VoxelGrid& grid, const std::array<double, 3>& unitsPerVoxel) {
    // The new caster has no look yet, so SetLook() has to follow. Mappers that shared the old
    // caster keep that one until they call ShareGrid() again.
    m_caster = std::make_shared<RayCaster>(grid, unitsPerVoxel);
    Modified();
}

void RayCastMapper::ShareGrid(const RayCastMapper& other) {
    // The caster is shared and the box is copied: a later look reaches both mappers, a later box
    // doesn't.
    m_caster = other.m_caster;
    m_low = other.m_low, m_high = other.m_high;
    Modified();
}

void RayCastMapper::SetLook(RayLook look) {
    // Without a grid the look is dropped, not kept for later.
    if (m_caster) m_caster->SetLook(std::move(look));
    Modified();
}

void RayCastMapper::SetBox(const std::array<double, 3>& low, const std::array<double, 3>& high) {
    m_low = low, m_high = high;
    Modified();
}

void RayCastMapper::FindPlace(vtkVolume& volume) {
    const double* const place = volume.GetMatrix()->GetData();
    // The matrix is stored row by row, so 0, 4 and 8 are its first column, whose length is the
    // scale, and 3, 7 and 11 are the shift. One scale serves for all axes, and a rotation isn't
    // taken into account.
    m_scale = std::hypot(place[0], place[4], place[8]);
    m_shift = {{place[3], place[7], place[11]}};
}

RayView RayCastMapper::View(vtkRenderer* renderer, int width, int height) const {
    vtkCamera* const camera = renderer->GetActiveCamera();
    const auto inVolume = [this](const double* world) {
        return VolumePoint{{(world[0] - m_shift.v[0]) / m_scale, (world[1] - m_shift.v[1]) / m_scale,
                            (world[2] - m_shift.v[2]) / m_scale}};
    };
    const VolumePoint eye = inVolume(camera->GetPosition());
    const VolumeVector away = VolumeVector::From(camera->GetDirectionOfProjection());
    const VolumeVector right = Unit(Cross(away, VolumeVector::From(camera->GetViewUp())));
    const VolumeVector up = Cross(right, away);
    RayView view;
    view.Width = width, view.Height = height;
    view.Low = m_low, view.High = m_high;
    if (vtkPlaneCollection* const planes = ClippingPlanes) {
        vtkCollectionSimpleIterator it;
        planes->InitTraversal(it);
        while (vtkPlane* const plane = planes->GetNextPlane(it)) {
            const VolumePoint o = inVolume(plane->GetOrigin());
            const double* const n = plane->GetNormal();
            // A shift and an even scale don't turn a normal, so it is taken over as it is.
            view.Clipping.push_back({{o.v[0], o.v[1], o.v[2]}, {n[0], n[1], n[2]}});
        }
    }
    view.Perspective = !camera->GetParallelProjection();
    // Half the picture's height: on a plane at distance 1 from the eye in perspective, otherwise
    // in volume units. A view angle of 30 degrees gives tan(15 degrees) = 0.268, which makes a
    // pixel of 400 rows 0.00134 high.
    const double half =
        view.Perspective ? std::tan(camera->GetViewAngle() * M_PI / 360) : camera->GetParallelScale() / m_scale;
    const double pixel = 2 * half / height;
    const VolumePoint centre = view.Perspective ? eye + away : eye;
    // The middle of the first pixel, at the lower left. With a width of 4 it lies 1.5 pixels left
    // of the centre.
    const VolumePoint corner = centre + right * ((0.5 - width / 2.0) * pixel) + up * ((0.5 - height / 2.0) * pixel);
    for (int a = 0; a < 3; ++a) {
        view.Corner[a] = corner.v[a];
        view.Right[a] = right.v[a] * pixel;
        view.Up[a] = up.v[a] * pixel;
        view.Direction[a] = away.v[a];
        view.Eye[a] = eye.v[a];
    }
    return view;
}

bool RayCastMapper::ReadDepth(vtkRenderer* renderer, const RayView& view, int width, int height) {
    bool solid = false;
    vtkPropCollection* const props = renderer->GetViewProps();
    vtkCollectionSimpleIterator it;
    props->InitTraversal(it);
    while (vtkProp* const prop = props->GetNextProp(it)) {
        // Flat overlays and volumes don't count. When nothing else is visible, the costly reading
        // of the depth buffer is saved.
        solid |= prop->GetVisibility() && !prop->IsA("vtkActor2D") && !prop->IsA("vtkVolume");
    }
    if (!solid) return false;
    const float* const buffer = renderer->GetRenderWindow()->GetZbufferData(0, 0, width - 1, height - 1);
    if (!buffer) return false;
    double range[2];
    renderer->GetActiveCamera()->GetClippingRange(range);
    // The camera measures in the world's units, the rays in the volume's.
    for (double& end : range) end /= m_scale;
    m_depth.resize(std::size_t(view.Width) * view.Height);
    tbb::parallel_for(0, view.Height, [&](int j) {
        const int row = j * height / view.Height;
        for (int i = 0; i < view.Width; ++i) {
            const int column = i * width / view.Width;
            const double z = buffer[std::size_t(row) * width + column];
            float& depth = m_depth[std::size_t(j) * view.Width + i];
            depth = RayView::NoDepth;
            // Nothing was drawn here, so the ray isn't shortened.
            if (z >= 1) continue;
            // The place of the buffer's pixel, which small pictures don't quite hit.
            const double x = (column + 0.5) * view.Width / width - 0.5, y = (row + 0.5) * view.Height / height - 0.5;
            VolumePoint start;
            for (int a = 0; a < 3; ++a) start.v[a] = view.Corner[a] + x * view.Right[a] + y * view.Up[a];
            VolumeVector ray = VolumeVector::From(view.Direction.data());
            // In a parallel view the buffer's value grows evenly from the near to the far plane.
            double length = range[0] + z * (range[1] - range[0]);
            if (view.Perspective) {
                const VolumePoint eye = VolumePoint::From(view.Eye.data());
                ray = Unit(start - eye);
                // In perspective the fraction gives the depth along the camera's axis: 10, 110 and
                // z = 0.5 make 1100 / 60 = 18.3. Rays towards the rim are longer by their length
                // up to the plane at distance 1. The start may become the eye only after that.
                length = range[0] * range[1] / (range[1] - z * (range[1] - range[0])) * Length(start - eye);
                start = eye;
            }
            const VolumePoint hit = start + ray * length;
            const bool slice = std::any_of(m_solid.begin(), m_solid.end(), [&](const ViewPlane& plane) {
                return std::abs(Dot(hit - plane.Origin, plane.Normal)) < 0.05;
            });
            // The sign carries a mark: below 0 the hit lies on a solid plane. RayCaster ends the
            // ray at the absolute value, but lets the volume's opacity act on positive ones only.
            depth = float(slice ? -length : length);
        }
    });
    // VTK hands this array over to the caller.
    delete[] buffer;
    return true;
}

bool RayCastMapper::CastStill(vtkRenderer* renderer, int width, int height) {
    RayView view = View(renderer, width, height);
    view.Step = 0.5;
    // The views are compared before Depth and Kept are set, and m_still.View is stored without
    // them as well, so pointers from an earlier frame don't disturb this.
    const bool known = m_still.Revision > 0 && m_still.Revision == m_caster->Revision() && m_still.View == view;
    const std::size_t size = std::size_t(width) * height;
    constexpr std::size_t Quick = 1'000'000;  // pixels; to show more takes longer than to cast fewer anew
    if (m_rate > 0 && (!known || size > Quick)) return false;
    if (!ReadDepth(renderer, view, width, height)) m_depth.assign(size, RayView::NoDepth);
    if (known) {
        constexpr float Same = 0.05f;  // volume units; the range of the buffer changes with what is shown
        m_kept.resize(size);
        std::size_t kept = 0;
        // The sign counts too: a hit that moves onto a solid plane at the same distance differs by
        // twice its length and is cast anew.
        for (std::size_t i = 0; i < size; ++i) kept += m_kept[i] = std::abs(m_depth[i] - m_still.Depth[i]) < Same;
        // Of 800 * 600 pixels more than 60000 have changed. Setting the revision to 0 gives the
        // picture up, so the next fast frames don't even read the depth for it.
        if (m_rate > 0 && size - kept > size / 8) {
            m_still.Revision = 0;
            return false;
        }
        // A kept pixel retains the depth it was cast with. Taking the new one would let small
        // shifts add up over many frames without being noticed.
        for (std::size_t i = 0; i < size; ++i)
            if (!m_kept[i]) m_still.Depth[i] = m_depth[i];
    } else {
        m_still.Revision = m_caster->Revision(), m_still.View = view, m_still.Depth = m_depth;
    }
    view.Depth = m_still.Depth.data();
    view.Kept = known ? m_kept.data() : nullptr;
    m_caster->Cast(view, m_still.Pixels);
    return true;
}

void RayCastMapper::CastFast(vtkRenderer* renderer, int width, int height) {
    // As many pixels as the time allows.
    const double shrink = std::clamp(std::sqrt(width * double(height) * m_costPerPixel * m_rate), 1.0, 8.0);
    m_view = View(renderer, std::max(1, int(width / shrink)), std::max(1, int(height / shrink)));
    m_view.Smooth = false;
    if (ReadDepth(renderer, m_view, width, height)) m_view.Depth = m_depth.data();
    const auto start = std::chrono::steady_clock::now();
    m_caster->Cast(m_view, m_pixels);
    const std::chrono::duration<double> spent = std::chrono::steady_clock::now() - start;
    // Half of the new measurement is taken over, so a single slow frame doesn't make the picture
    // size jump.
    m_costPerPixel += (spent.count() / (double(m_view.Width) * m_view.Height) - m_costPerPixel) / 2;
}

void RayCastMapper::Render(vtkRenderer* renderer, vtkVolume* volume) {
    if (!m_caster) return;
    int width, height, x, y;
    renderer->GetTiledSizeAndOrigin(&width, &height, &x, &y);
    if (width < 1 || height < 1) return;
    // Has to come first: View() and ReadDepth() convert with this scale and shift.
    FindPlace(*volume);
    const bool still = CastStill(renderer, width, height);
    if (!still) CastFast(renderer, width, height);

    // In front of everything: the rays know already what hides them.
    const float nearest = 1e-5f;
    const RayView& view = still ? m_still.View : m_view;
    // The viewport is given the picture's own size, so a smaller fast picture is stretched over
    // the whole window.
    int size[2] = {view.Width, view.Height}, origin[2] = {0, 0};
    m_display->RenderTexture(volume, renderer, size, size, size, origin, nearest,
                             reinterpret_cast<unsigned char*>((still ? m_still.Pixels : m_pixels).data()));
}

void RayCastMapper::ReleaseGraphicsResources(vtkWindow* window) {
    m_display->ReleaseGraphicsResources(window);
}
