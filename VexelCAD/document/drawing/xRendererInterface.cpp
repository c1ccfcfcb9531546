/*
 * Wraps one VTK renderer and hands nearly all calls straight on to it. What it adds is ownership
 * of the renderer, a wrapper for the active camera, and conversions of coordinates. The
 * conversions work on the single world, view and display point that the renderer stores: set one,
 * convert, then read the other, with no other conversion in between. Even the versions that
 * convert in place or take whole lists of points may overwrite these stored points.
 */
#include "VexelCAD/document/drawing/xRendererInterface.h"

#include <vtkActor2DCollection.h>
#include <vtkActorCollection.h>
#include <vtkFXAAOptions.h>
#include <vtkOpenGLRenderer.h>
#include <vtkPropCollection.h>
#include <vtkRenderWindow.h>
#include <vtkTexture.h>
#include <vtkVolume.h>
#include <vtkVolumeCollection.h>

#include <stdexcept>

// New returns a renderer with one reference, which the destructor gives back. The flag can only be
// set here, after the other constructor has cleared it.
xRendererInterface::xRendererInterface() : xRendererInterface(vtkOpenGLRenderer::New()) {
    m_owned = true;
}

// Takes no reference, so the renderer must outlive this object. VTK makes a camera when asked for
// one, so there is something to wrap from the start. The order of the members in the class
// matters: m_camera reads m_ownCamera, which has to be built before it.
xRendererInterface::xRendererInterface(vtkRenderer* renderer)
    : m_renderer(renderer),
      m_owned(false),
      m_ownCamera(std::make_unique<xCameraInterface>(renderer->GetActiveCamera())),
      m_camera(m_ownCamera.get()) {}

xRendererInterface::~xRendererInterface() {
    // Left to itself, the wrapper would go after the body of the destructor, when the renderer and
    // its camera may already be gone.
    m_ownCamera.reset();
    if (m_owned) m_renderer->Delete();
}

vtkViewport* xRendererInterface::GetVtkViewport() const {
    return m_renderer;
}

vtkRenderWindow* xRendererInterface::GetVtkRenderWindow() const {
    return m_renderer->GetRenderWindow();
}

// The camera must stay alive while it is set. Null makes GetActiveCamera return null, while VTK
// makes itself a new camera when it next needs one.
void xRendererInterface::SetActiveCamera(xCameraInterface* camera) {
    m_renderer->SetActiveCamera(camera ? camera->GetVtkCamera() : nullptr);
    m_camera = camera;
    // The first wrapper is given up once another camera is set, so pointers to it from
    // GetActiveCamera end here. Setting that same wrapper again keeps it.
    if (camera != m_ownCamera.get()) m_ownCamera.reset();
}

// Only looks, whereas asking the VTK renderer for its camera would create one.
bool xRendererInterface::IsActiveCameraCreated() const {
    return m_renderer->IsActiveCameraCreated();
}

bool xRendererInterface::HasViewProp(vtkProp* prop) const {
    return m_renderer->HasViewProp(prop);
}

// Goes by way of the view point, which is overwritten too.
void xRendererInterface::WorldToDisplay() {
    m_renderer->WorldToView();
    m_renderer->ViewToDisplay();
}

void xRendererInterface::DisplayToWorld() {
    m_renderer->DisplayToView();
    m_renderer->ViewToWorld();
}

// Uses the stored points for the conversion, so a point that a caller has set before is lost.
void xRendererInterface::ViewToWorld(double& x, double& y, double& z) {
    m_renderer->SetViewPoint(x, y, z);
    m_renderer->ViewToWorld();
    const double* world = m_renderer->GetWorldPoint();
    x = world[0], y = world[1], z = world[2];
}

void xRendererInterface::WorldToView(double& x, double& y, double& z) {
    // A fourth value of 1 makes this a position, which the camera's own position affects, and not
    // a direction.
    m_renderer->SetWorldPoint(x, y, z, 1);
    m_renderer->WorldToView();
    const double* view = m_renderer->GetViewPoint();
    x = view[0], y = view[1], z = view[2];
}

void xRendererInterface::TransformPoints(vtkPoints* in, vtkPoints* out, int from, int to) {
    const bool toWorld = to == World && (from == Display || from == Viewport);
    const bool fromWorld = from == World && (to == Display || to == Viewport);
    const bool flat = (from == Display && to == Viewport) || (from == Viewport && to == Display);
    // Checked before the loop, so `out` is untouched when this throws. Equal systems, such as
    // World to World, are refused as well.
    if (!toWorld && !fromWorld && !flat) throw std::runtime_error("Unsupported coordinate system transformation");
    for (vtkIdType i = 0; i < in->GetNumberOfPoints(); ++i) {
        double p[3];
        // Each point is copied before its result is written, so `in` and `out` may be the same
        // object.
        in->GetPoint(i, p);
        if (fromWorld) {
            SetWorldPoint(p[0], p[1], p[2], 1);
            WorldToDisplay();
        } else if (from == Display) {
            // The third value is the depth, from 0 at the near plane to 1 at the far plane. It
            // decides how far from the camera the world point lies.
            SetDisplayPoint(p[0], p[1], p[2]);
            toWorld ? DisplayToWorld() : DisplayToView();
        } else {
            SetViewPoint(p[0], p[1], p[2]);
            toWorld ? ViewToWorld() : ViewToDisplay();
        }
        const double* result = toWorld ? GetWorldPoint() : to == Viewport && flat ? GetViewPoint() : GetDisplayPoint();
        // Only world results keep their third value; points on the screen get 0.
        out->SetPoint(i, result[0], result[1], toWorld ? result[2] : 0);
    }
}

// The whole window, while GetSize is about this layer's part of it.
int* xRendererInterface::GetRenderWindowSize() {
    vtkRenderWindow* window = GetVtkRenderWindow();
    return window ? window->GetSize() : nullptr;
}

int xRendererInterface::GetWindowDPI() {
    vtkRenderWindow* window = GetVtkRenderWindow();
    return window ? window->GetDPI() : -1;
}

// Actors, volumes and other props go into one list of the renderer, which holds a reference to
// each. Adding a prop twice has no further effect, and HasViewProp finds it whichever way it was
// added.
void xRendererInterface::AddActor(vtkProp* prop) {
    m_renderer->AddActor(prop);
}
void xRendererInterface::RemoveActor(vtkProp* prop) {
    m_renderer->RemoveActor(prop);
}
void xRendererInterface::AddActor2D(vtkProp* prop) {
    m_renderer->AddActor2D(prop);
}
void xRendererInterface::RemoveActor2D(vtkProp* prop) {
    m_renderer->RemoveActor2D(prop);
}
void xRendererInterface::AddVolume(vtkProp* volume) {
    m_renderer->AddVolume(volume);
}
void xRendererInterface::RemoveVolume(vtkProp* volume) {
    m_renderer->RemoveVolume(volume);
}
void xRendererInterface::AddViewProp(vtkProp* prop) {
    m_renderer->AddViewProp(prop);
}
void xRendererInterface::RemoveViewProp(vtkProp* prop) {
    m_renderer->RemoveViewProp(prop);
}
void xRendererInterface::RemoveAllViewProps() {
    m_renderer->RemoveAllViewProps();
}
// The renderer's own list, not a copy: adding or removing props while walking through it disturbs
// the walk.
vtkPropCollection* xRendererInterface::GetViewProps() {
    return m_renderer->GetViewProps();
}
// VTK fills this collection anew from the props at each call, so changing it doesn't change what
// is drawn, and a nested call resets a running walk.
vtkActorCollection* xRendererInterface::GetActors() {
    return m_renderer->GetActors();
}
vtkActor2DCollection* xRendererInterface::GetActors2D() {
    return m_renderer->GetActors2D();
}
vtkVolumeCollection* xRendererInterface::GetVolumes() {
    return m_renderer->GetVolumes();
}
void xRendererInterface::SetWorldPoint(double x, double y, double z, double w) {
    m_renderer->SetWorldPoint(x, y, z, w);
}
void xRendererInterface::SetDisplayPoint(double x, double y, double z) {
    m_renderer->SetDisplayPoint(x, y, z);
}
void xRendererInterface::SetViewPoint(double x, double y, double z) {
    m_renderer->SetViewPoint(x, y, z);
}
// Four values, the last being w; the display and view points have three.
double* xRendererInterface::GetWorldPoint() {
    return m_renderer->GetWorldPoint();
}
double* xRendererInterface::GetDisplayPoint() {
    return m_renderer->GetDisplayPoint();
}
double* xRendererInterface::GetViewPoint() {
    return m_renderer->GetViewPoint();
}
void xRendererInterface::WorldToView() {
    m_renderer->WorldToView();
}
void xRendererInterface::ViewToWorld() {
    m_renderer->ViewToWorld();
}
void xRendererInterface::ViewToDisplay() {
    m_renderer->ViewToDisplay();
}
void xRendererInterface::DisplayToView() {
    m_renderer->DisplayToView();
}
// The middle of the layer is 0 in view coordinates and 0.5 in normalised viewport ones.
void xRendererInterface::ViewToNormalizedViewport(double& x, double& y, double& z) {
    m_renderer->ViewToNormalizedViewport(x, y, z);
}
void xRendererInterface::NormalizedViewportToView(double& x, double& y, double& z) {
    m_renderer->NormalizedViewportToView(x, y, z);
}
void xRendererInterface::NormalizedViewportToViewport(double& x, double& y) {
    m_renderer->NormalizedViewportToViewport(x, y);
}
void xRendererInterface::ViewportToNormalizedViewport(double& x, double& y) {
    m_renderer->ViewportToNormalizedViewport(x, y);
}
void xRendererInterface::ViewportToNormalizedDisplay(double& x, double& y) {
    m_renderer->ViewportToNormalizedDisplay(x, y);
}
void xRendererInterface::NormalizedDisplayToViewport(double& x, double& y) {
    m_renderer->NormalizedDisplayToViewport(x, y);
}
// Needs the size of the window, so the layer must belong to one to get pixels.
void xRendererInterface::NormalizedDisplayToDisplay(double& x, double& y) {
    m_renderer->NormalizedDisplayToDisplay(x, y);
}
void xRendererInterface::DisplayToNormalizedDisplay(double& x, double& y) {
    m_renderer->DisplayToNormalizedDisplay(x, y);
}
void xRendererInterface::DisplayToLocalDisplay(double& x, double& y) {
    m_renderer->DisplayToLocalDisplay(x, y);
}
void xRendererInterface::SetBackground(double r, double g, double b) {
    m_renderer->SetBackground(r, g, b);
}
// The upper colour of a gradient, with the first background at the bottom. It shows only while the
// gradient is on.
void xRendererInterface::SetBackground2(double r, double g, double b) {
    m_renderer->SetBackground2(r, g, b);
}
void xRendererInterface::SetGradientBackground(bool gradient) {
    m_renderer->SetGradientBackground(gradient);
}
double* xRendererInterface::GetBackground() {
    return m_renderer->GetBackground();
}
double* xRendererInterface::GetBackground2() {
    return m_renderer->GetBackground2();
}
void xRendererInterface::SetEnvironmentTexture(vtkTexture* texture) {
    m_renderer->SetEnvironmentTexture(texture);
}
vtkTexture* xRendererInterface::GetEnvironmentTexture() {
    return m_renderer->GetEnvironmentTexture();
}
void xRendererInterface::SetUseFXAA(bool use) {
    m_renderer->SetUseFXAA(use);
}
// Takes effect only while FXAA is switched on.
void xRendererInterface::SetFXAAOptions(vtkFXAAOptions* options) {
    m_renderer->SetFXAAOptions(options);
}
// Draws translucent surfaces in the right order pixel by pixel, without sorting them. The number
// of peels and the occlusion ratio below limit the work: a ratio of 0 goes on until nothing
// changes or the peels run out.
void xRendererInterface::SetUseDepthPeeling(bool use) {
    m_renderer->SetUseDepthPeeling(use);
}
void xRendererInterface::SetMaximumNumberOfPeels(int peels) {
    m_renderer->SetMaximumNumberOfPeels(peels);
}
void xRendererInterface::SetOcclusionRatio(double ratio) {
    m_renderer->SetOcclusionRatio(ratio);
}
// Up to date only once the layer has been rendered in its window.
int* xRendererInterface::GetSize() {
    return m_renderer->GetSize();
}
int* xRendererInterface::GetOrigin() {
    return m_renderer->GetOrigin();
}
double* xRendererInterface::GetCenter() {
    return m_renderer->GetCenter();
}
double* xRendererInterface::GetAspect() {
    return m_renderer->GetAspect();
}
// Refreshes what GetAspect returns.
void xRendererInterface::ComputeAspect() {
    m_renderer->ComputeAspect();
}
double xRendererInterface::GetTiledAspectRatio() {
    return m_renderer->GetTiledAspectRatio();
}
double* xRendererInterface::GetViewport() {
    return m_renderer->GetViewport();
}
// Fractions of the window from its lower left corner: 0.5, 0, 1, 1 is the right half.
void xRendererInterface::SetViewport(double x0, double y0, double x1, double y1) {
    m_renderer->SetViewport(x0, y0, x1, y1);
}
void xRendererInterface::ResetCamera() {
    m_renderer->ResetCamera();
}
// Six values: smallest and largest x, then y, then z.
void xRendererInterface::ResetCamera(const double* bounds) {
    m_renderer->ResetCamera(bounds);
}
// Needed after the camera or the objects have moved, or parts outside the old range are cut off.
void xRendererInterface::ResetCameraClippingRange() {
    m_renderer->ResetCameraClippingRange();
}
void xRendererInterface::ResetCameraClippingRange(const double* bounds) {
    m_renderer->ResetCameraClippingRange(bounds);
}
// With nothing visible, the smallest values come out above the largest, so check before using
// them.
void xRendererInterface::ComputeVisiblePropBounds(double* bounds) {
    m_renderer->ComputeVisiblePropBounds(bounds);
}
// Reads from the depth buffer of the window; 1 where nothing is drawn. With SetDisplayPoint and
// DisplayToWorld it leads to the world point under a pixel.
double xRendererInterface::GetZ(int x, int y) {
    return m_renderer->GetZ(x, y);
}
// Higher layers are drawn over lower ones, and the window must be set to have enough of them.
void xRendererInterface::SetLayer(int layer) {
    m_renderer->SetLayer(layer);
}
void xRendererInterface::InteractiveOff() {
    m_renderer->InteractiveOff();
}
void xRendererInterface::EraseOn() {
    m_renderer->EraseOn();
}
// Drops the observers of everybody, not just the caller's.
void xRendererInterface::RemoveAllObservers() {
    m_renderer->RemoveAllObservers();
}
// VTK adds a light of its own at the next rendering if none is left and automatic creation is on.
void xRendererInterface::RemoveAllLights() {
    m_renderer->RemoveAllLights();
}
void xRendererInterface::UpdateLightsGeometryToFollowCamera() {
    m_renderer->UpdateLightsGeometryToFollowCamera();
}
void xRendererInterface::Modified() {
    m_renderer->Modified();
}
unsigned long xRendererInterface::GetMTime() {
    return m_renderer->GetMTime();
}
void xRendererInterface::Render() {
    m_renderer->Render();
}
