/*
 * Draws the volume and the surfaces around it at two levels of quality. A fast frame starts a
 * timer in AfterFrame, and when that runs out the same scene is drawn once more, well. Render
 * compares the latest change in the scene with the one last drawn and drops requests that would
 * show nothing new. BeforeFrame uses up the flags that choose the quality, and AfterFrame records
 * what was drawn. Standard views, flight and thin slab all work by moving the camera inside
 * MoveCamera, so listeners hear of one change for each move.
 */
#include "VexelView/views/xViewWidget3D.h"

#include <QVTKInteractor.h>
#include <vtkAssemblyPath.h>
#include <vtkCamera.h>
#include <vtkPropCollection.h>
#include <vtkPropPicker.h>
#include <vtkRenderer.h>
#include <vtkVolume.h>
#include <vtkWorldPointPicker.h>

#include "VexelCAD/views/picture/SoftwareGraphics.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/views/CustomViews.h"
#include "VexelView/views/ScoutPlanes.h"
#include "VexelView/views/TrimBox.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/x3DGrid.h"
#include "VexelView/views/xFlightInteractorStyle.h"
#include "VexelView/views/xFlyCameraTool.h"
#include "VexelView/views/xThinslabTool.h"
#include "VexelView/views/xVolumeVTK.h"

using namespace views;

// Only a View3D with a volume gets m_volumeLook. For surfaces alone it stays null, which is why
// the other methods test it first.
xViewWidget3D::xViewWidget3D(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host)
    : xViewWidgetBase(parent, type, volume, host) {
    m_grid = std::make_unique<x3DGrid>(*this);
    m_customViews = std::make_unique<CustomViews>();
    ResetBackgroundColor();
    m_rest.setSingleShot(true);
    connect(&m_rest, &QTimer::timeout, this, &xViewWidget3D::Render3DHigh);
    if (!volume) return;
    if (type == TImageType::View3D) {
        m_volumeLook = std::make_unique<xVolumeVTK>(*this, *volume);
        // The box and the crop belong to the old volume's size, so both go before the look is
        // reset. The context is current meanwhile, because graphics resources may be freed.
        connect(volume, &TRawData::ImageChanged, this, [this] {
            BoxWidgetOff();
            makeCurrent();
            m_trimBox.reset();  // the next one stands around the new volume
            m_volumeLook->SetClippingPlanes(false);
            m_volumeLook->InitializeCropPlanes();
            m_volumeLook->ResetVolume();
            doneCurrent();
        });
        // Other values in the same volume leave the box and the crop as they are.
        connect(volume, &TRawData::VoxelsChanged, this, [this] { m_volumeLook->ResetVolume(); });
    }
}

// A null tool gives false here, since dynamic_cast passes null through.
static bool IsToolOf(const xActiveTool* tool, const xViewWidget3D* view) {
    const auto* const own = dynamic_cast<const SpaceTool*>(tool);
    return own && &own->Space() == view;
}

// The pick tool refers to this view, so it has to go first. OnDestroy runs while the view is still
// whole, and the base destructor's own call then does nothing. The box goes before m_volumeLook,
// which its callback uses.
xViewWidget3D::~xViewWidget3D() {
    if (IsToolOf(Host().Tools.PickTool(), this)) Host().Tools.SetPickWidget(nullptr);
    OnDestroy();
    m_grid.reset();
    makeCurrent();
    m_trimBox.reset();
    m_scout.reset();
    m_volumeLook.reset();
    doneCurrent();
}

void xViewWidget3D::initializeGL() {
    xViewWidgetBase::initializeGL();
    // A further call finds the volume in place and must not create it again.
    if (!m_volumeLook || m_volumeLook->GetVolume()) return;
    m_volumeLook->CreateRenderWindow(IsSoftwareGraphics());
}

// Drawing.

unsigned long long xViewWidget3D::SceneStamp() const {
    // Whatever can change the picture has a time of its last change.
    unsigned long long stamp = 0;
    // VTK takes its times from one growing counter, so the largest stands for the latest change. A
    // renderer's time includes its camera's, and the time of the prop list catches a removed prop,
    // which can no longer be asked itself.
    for (vtkRenderer* const renderer : {GetRenderer(), GetOverlayRenderer()}) {
        vtkPropCollection* const props = renderer->GetViewProps();
        stamp = std::max<unsigned long long>({stamp, renderer->GetMTime(), props->GetMTime()});
        vtkCollectionSimpleIterator it;
        props->InitTraversal(it);
        while (vtkProp* const prop = props->GetNextProp(it)) {
            stamp = std::max<unsigned long long>({stamp, prop->GetMTime(), prop->GetRedrawMTime()});
        }
    }
    return stamp;
}

void xViewWidget3D::Render(int full) {
    if (!isVisible()) return;
    // Casting rays is dear: a step in another view that changes nothing here costs no frame.
    if (full) NotifyViewEvent(TViewEvent::Rendered);
    // m_well passes even with an equal stamp, since the good frame shows the same scene as the
    // fast one before it. The base gets 0, or listeners would hear of Rendered twice.
    if (m_well || SceneStamp() != m_drawnScene) xViewWidgetBase::Render(0);
}

// When the hand lets go, a waiting good frame comes at once instead of after the rest of the
// delay. If the timer isn't running, the last frame was already good.
void xViewWidget3D::SetRenderInteracive(bool on) {
    xViewWidgetBase::SetRenderInteracive(on);
    if (!on && m_rest.isActive()) m_rest.start(0);
}

// A zoom step has no beginning and end like a drag, so it marks its frame as fast itself.
void xViewWidget3D::StepZoom(double factor) {
    m_hurry = true;
    xViewWidgetBase::StepZoom(factor);
}

void xViewWidget3D::Render3DLow() {
    m_hurry = true;
    Render(0);
}

void xViewWidget3D::Render3DHigh() {
    m_well = true;
    Render(0);
}

// No scene has the stamp 0, so the next Render is sure to draw.
void xViewWidget3D::SetIsSceneChanged(bool changed) {
    if (changed) m_drawnScene = 0;
}

void xViewWidget3D::BeforeFrame() {
    // The direction comes before the fit, because the fit depends on it. A frame is already under
    // way, hence the 0 for no further Render. ResetCamera clears m_fitted again if the volume
    // doesn't exist yet, and the next frame then repeats the fit.
    if (!m_fitted) {
        m_fitted = true;
        SetCoronalView(1, 0);
        ResetCamera(0.78);
    }
    GetRenderer()->ResetCameraClippingRange();
    if (m_scout) m_scout->SeenAlong(VolumeVector::From(GetCamera()->GetDirectionOfProjection()));
    // The timer's wish wins: with m_well set the frame is good even if m_hurry is set too or the
    // user is still turning the view. Both flags count for one frame and are cleared below.
    m_complete = m_well || !(m_hurry || IsRenderInteractive());
    m_hurry = m_well = false;
    if (!m_volumeLook) return;
    m_volumeLook->SetInteractive(!m_complete);
    m_volumeLook->UpdateThislabFromCamera();
}

void xViewWidget3D::AfterFrame() {
    // Taken after drawing, because BeforeFrame changes the camera's clipping range and perhaps
    // props. An earlier stamp would make the next Render see a change that is already on the
    // screen.
    m_drawnScene = SceneStamp();
    // Starting a running timer begins its 250 ms anew, so a row of fast frames is followed by a
    // single good one.
    m_complete ? m_rest.stop() : m_rest.start(250);
}

// Camera.

void xViewWidget3D::Look(const VolumeVector& towardsCamera, const VolumeVector& up, bool render) {
    // Surfaces are fitted anew for each standard view. Other views keep their zoom.
    if (GetImageType() == TImageType::STLSurface) ResetCamera(0.78);
    MoveCamera([&](vtkCamera& camera) {
        VolumePoint centre = VolumePoint::From(camera.GetFocalPoint());
        // Parallel views turn about the middle of the volume, which also undoes a pan. In
        // perspective the camera keeps the point it looks at.
        if (Volume() && camera.GetParallelProjection()) {
            const auto dims = Volume()->Get3DDims();
            centre = {{dims[0] / 2, dims[1] / 2, dims[2] / 2}};
        }
        // Read before the focal point moves, since SetFocalPoint changes the distance.
        const double distance = camera.GetDistance();
        camera.SetFocalPoint(centre.v);
        camera.SetPosition((centre + towardsCamera * distance).v);
        camera.SetViewUp(up.v);
    });
    if (render) Render(1);
}

// Side 1 looks along +z with -y upwards, side -1 along -z with +y upwards. As both vectors flip
// together, +x points to the right in either view.
void xViewWidget3D::SetAxialView(int side) {
    Look({{0, 0, -double(side)}}, {{0, -double(side), 0}}, true);
}
void xViewWidget3D::SetCoronalView(int side, int render) {
    Look({{0, -double(side), 0}}, {{0, 0, 1}}, render != 0);
}
void xViewWidget3D::SetSagittalView(int side) {
    Look({{-double(side), 0, 0}}, {{0, 0, 1}}, true);
}

// The camera looks along viewUp and has the normal upwards, so it sees the plane edge on. viewUp
// has to be of unit length here, because Look multiplies it by the distance.
void xViewWidget3D::SetCameraDirections(const VolumeVector& viewUp, const VolumeVector& normal, const VolumeVector&) {
    Look(-Unit(viewUp), normal, true);
}

void xViewWidget3D::ResetCamera(double factor) {
    m_fitted = !m_volumeLook || m_volumeLook->GetVolume();  // before its first frame the view has nothing to fit
    MoveCamera([&](vtkCamera& camera) {
        GetRenderer()->ResetCamera();
        // The parallel scale is half the height of the field, so a smaller one enlarges: 0.78
        // turns a scale of 100 into 78, and things look about 1.28 times as large.
        camera.SetParallelScale(camera.GetParallelScale() * factor);
    });
}

void xViewWidget3D::SetPerspectiveProjection(bool on) {
    if (on == !GetCamera()->GetParallelProjection()) return;
    if (on) {
        // From as far as shows the same.
        MoveCamera([](vtkCamera& camera) {
            // Half the field's height over the tangent of half the view angle; dividing by 360
            // halves the angle and converts degrees to radians. A scale of 100 and an angle of 30
            // degrees give about 373.
            const double distance = camera.GetParallelScale() / std::tan(camera.GetViewAngle() * M_PI / 360);
            const VolumeVector back = VolumeVector::From(camera.GetViewPlaneNormal());
            camera.SetPosition((VolumePoint::From(camera.GetFocalPoint()) + back * distance).v);
            camera.ParallelProjectionOff();
        });
        InitializeInteractor(vtkSmartPointer<xFlightInteractorStyle>::New());
    } else {
        GetCamera()->ParallelProjectionOn();
        // A flight moves the camera without regard to the parallel scale, so the view is fitted
        // again.
        ResetCamera(0.78);
        InitializeInteractor(vtkSmartPointer<xCInteractorStyle>::New());
    }
    // UpdateTool reads the projection, so it comes after the switch.
    UpdateTool();
    Render(1);
}

// The direction of view stays; the camera stands 50 volume units before the place.
void xViewWidget3D::FlyTo(const VolumePoint& place) {
    MoveCamera([&](vtkCamera& camera) {
        const VolumeVector back = VolumeVector::From(camera.GetViewPlaneNormal());
        camera.SetFocalPoint(place.v);
        camera.SetPosition((place + back * 50).v);
    });
    Render(1);
}

// The slab is switched before UpdateTool, which asks whether there is one. Render3DHigh draws even
// if no prop has changed.
void xViewWidget3D::SetThinSlab(bool on) {
    if (m_volumeLook) m_volumeLook->SetThinSlab(on);
    UpdateTool();
    Render3DHigh();
}

void xViewWidget3D::PutThinSlabInto(const IxPlannerView& slice) {
    if (!m_volumeLook || !m_volumeLook->HasThinSlab()) return;
    // A slice's view-up vector points down in its picture, so the camera takes the opposite one.
    // Only the camera moves here; BeforeFrame updates the slab from it.
    const VolumeVector down = slice.GetWidgetViewUp();
    const VolumeVector back = Unit(Cross(down, slice.GetWidgetTangent()));
    MoveCamera([&](vtkCamera& camera) {
        const double distance = camera.GetDistance();
        camera.SetFocalPoint(slice.GetWidgetOrigin().v);
        camera.SetPosition((slice.GetWidgetOrigin() + back * distance).v);
        camera.SetViewUp((-down).v);
    });
}

void xViewWidget3D::UpdateTool() {
    xActiveToolManager& tools = Host().Tools;
    // Flight goes before the thin slab when both are on. With neither, the pick tool is removed
    // only if it is this view's own, so that another view keeps its tool.
    if (!GetCamera()->GetParallelProjection())
        tools.SetPickWidget(std::make_unique<xFlyCameraTool>(*this));
    else if (m_volumeLook && m_volumeLook->HasThinSlab())
        tools.SetPickWidget(std::make_unique<xThinslabTool>(*this));
    else if (IsToolOf(tools.PickTool(), this))
        tools.SetPickWidget(nullptr);
    Host().Draw();
}

void xViewWidget3D::SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    m_customViews->SaveToXML(document, prefix);
}
void xViewWidget3D::LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    m_customViews->LoadFromXML(document, prefix);
}

void xViewWidget3D::ShiftWindowLW(double window, double level) {
    if (!m_volumeLook) return;
    int width, centre;
    m_volumeLook->GetVolumeWindowLevel(width, centre);
    // The casts cut towards zero: a step of 3 becomes 4, but a step of 1 stays 1.
    m_volumeLook->SetVolumeWindowLevel(width + int(window * 4 / 3), centre + int(level * 4 / 3));
}

// Picking.

bool xViewWidget3D::GetPickPosition(int x, int y, VolumePoint& point, vtkProp*& prop, int mode) {
    prop = nullptr;
    vtkNew<vtkPropCollection> solid;
    vtkPropCollection* const props = GetRenderer()->GetViewProps();
    vtkCollectionSimpleIterator it;
    props->InitTraversal(it);
    while (vtkProp* const each = props->GetNextProp(it)) {
        // Flat actors have no place in space, and the volume is asked separately below through
        // m_volumeLook.
        if (each->GetVisibility() && each->GetPickable() && !each->IsA("vtkActor2D") && !each->IsA("vtkVolume")) {
            solid->AddItem(each);
        }
    }
    VolumePoint surface;
    if (solid->GetNumberOfItems() > 0) {
        // The picker draws the props to find the one under the pixel, which must not reach the
        // screen. Without a hit prop stays null.
        DrawUnseen([&] {
            vtkNew<vtkPropPicker> picker;
            if (!picker->PickProp(x, y, GetRenderer(), solid)) return;
            prop = picker->GetViewProp();
            surface = VolumePoint::From(picker->GetPickPosition());
        });
    }
    if (prop && (mode == 0 || mode == 10)) {
        point = surface;
        return true;
    }
    // Mode 0 never asks the volume, so without a surface it ends with false and leaves the point
    // alone.
    const auto voxel = mode != 0 && m_volumeLook ? m_volumeLook->Pick(x, y) : std::nullopt;
    const VolumePoint eye = VolumePoint::From(GetCamera()->GetPosition());
    // The nearer hit wins: a voxel 80 from the eye covers a surface at 100. This is also reached
    // in mode 10 when no surface was hit.
    if (voxel && (!prop || Length(*voxel - eye) < Length(surface - eye))) {
        prop = m_volumeLook->GetVolume();
        point = *voxel;
    } else if (prop) {
        point = surface;
    }
    return prop != nullptr;
}

TObject3D* xViewWidget3D::Pick(int x, int y, VolumePoint& point, int mode) {
    vtkProp* prop = nullptr;
    return GetPickPosition(x, y, point, prop, mode) ? Host().GetImplantFromVTKProp(prop) : nullptr;
}

// Gives the voxel seen at the pixel, and the base class's position where the ray meets none.
VolumePoint xViewWidget3D::DisplayToWorld(double x, double y) const {
    const auto voxel = m_volumeLook ? m_volumeLook->Pick(int(x), int(y)) : std::nullopt;
    return voxel ? *voxel : xViewWidgetBase::DisplayToWorld(x, y);
}

// Slices and crop box.

void xViewWidget3D::ShowScoutPlanes(int mode) {
    m_scoutMode = static_cast<TScoutMode>(mode);
    if (!Volume() || m_scoutMode == TScoutMode::None || m_scoutMode == TScoutMode::Off) {
        m_scout.reset();
        if (m_volumeLook) m_volumeLook->SetSlices({});
        return;
    }
    std::vector<ScoutPlanes::Slice> slices;
    // Types without a window are skipped, so the list may end up shorter than the types asked for,
    // or empty.
    const auto collect = [&](bool hidden, std::initializer_list<TImageType> types) {
        for (const TImageType type : types) {
            IxPresenterWindow* const window = Host().FindPresenterWindow(type, hidden);
            if (!window) continue;
            const IxPlannerView* const view = window->GetMainWidgetVTK();
            const auto contrast = window->GetWindowWL();
            slices.push_back(
                {{view->GetWidgetOrigin(), view->GetWidgetNormal(), view->GetWidgetViewUp(), view->GetWidgetTangent()},
                 view->GetViewColor(),
                 contrast.Width,
                 contrast.Level});
        }
    };
    const IxPresenterWindow* const section = Host().FindPresenterWindow(TImageType::CrossSection, false);
    if (section && Host().GetCurrentCPR()) {
        collect(false, {TImageType::CrossSection});  // the panorama's own surface is the other
    } else {
        collect(false, {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal, TImageType::CrossSection});
    }
    // Alone on the screen the view shows the slices that the others had.
    if (slices.empty()) collect(true, {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal});
    // Built once and used again by later calls; leaving the mode drops it. Its actors go into the
    // scene's layer, where the volume can hide them.
    if (!m_scout)
        m_scout = std::make_unique<ScoutPlanes>(
            *Volume(), [this](vtkActor* actor, bool in) { in ? AddActor(actor, 0) : RemoveActor(actor); });
    m_scout->Show(slices, m_scoutMode == TScoutMode::Planes);
    if (m_volumeLook) {
        std::vector<ViewPlane> planes;
        for (const ScoutPlanes::Slice& slice : slices) planes.push_back(slice.Plane);
        m_volumeLook->SetSlices(std::move(planes));
    }
    Render(1);
}

void xViewWidget3D::BoxWidgetOn() {
    if (!m_volumeLook) return;
    // The box is made at its first use and then kept while hidden. Dragging a face crops at once
    // and draws fast.
    if (!m_trimBox) {
        m_trimBox = std::make_unique<TrimBox>(interactor(), VolumePoint::From(Volume()->Get3DDims().data()),
                                              [this](const VolumePoint& low, const VolumePoint& high) {
                                                  m_volumeLook->SetClippingPlanes(true, &low, &high);
                                                  Render3DLow();
                                              });
    }
    m_trimBox->Show(true);
    Render(0);
}

// Hiding the box doesn't itself lift the crop.
void xViewWidget3D::BoxWidgetOff() {
    if (m_trimBox) m_trimBox->Show(false);
    Render(0);
}

void xViewWidget3D::PlaceBoxWidget() {
    if (m_trimBox) m_trimBox->Place();
}

void xViewWidget3D::SetClippingPlanes(bool on, const std::array<double, 3>* extent) {
    if (!m_volumeLook) return;
    // The extent gives only the far corner; the near one is the default point. Without an extent
    // both corners are passed as null.
    const VolumePoint low, high = extent ? VolumePoint::From(extent->data()) : VolumePoint{};
    m_volumeLook->SetClippingPlanes(on, extent ? &low : nullptr, extent ? &high : nullptr);
}
