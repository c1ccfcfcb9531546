/*
 * Passes calls on to a vtkCamera and keeps no camera state of its own. What it adds is ownership:
 * it either creates a camera and releases it at the end, or borrows one and leaves it alone.
 * Changes made through a borrowed camera are therefore seen by everybody who uses it.
 */
#include "VexelCAD/document/drawing/xCameraInterface.h"

#include <vtkCommand.h>
#include <vtkOpenGLCamera.h>

// New hands over one reference, which the destructor gives back.
xCameraInterface::xCameraInterface() : m_camera(vtkOpenGLCamera::New()), m_owned(true) {}

// Takes no reference, so the camera has to outlive this object. It must not be null, since calls
// go straight through to it.
xCameraInterface::xCameraInterface(vtkCamera* camera) : m_camera(camera), m_owned(false) {}

xCameraInterface::~xCameraInterface() {
    // Gives up one reference; the camera lives on if somebody else, such as a renderer, still
    // holds one.
    if (m_owned) m_camera->Delete();
}

void xCameraInterface::AddObserver(unsigned long event, vtkCommand* command) {
    m_camera->AddObserver(event, command);
}
// Removes the command from every event it was added for.
void xCameraInterface::RemoveObserver(vtkCommand* command) {
    m_camera->RemoveObserver(command);
}
void xCameraInterface::RemoveAllObservers() {
    // On a borrowed camera this also removes observers that others have added.
    m_camera->RemoveAllObservers();
}
void xCameraInterface::Modified() {
    m_camera->Modified();
}
// Points into the camera's own storage; use the overload with `out` to keep the values.
double* xCameraInterface::GetViewUp() {
    return m_camera->GetViewUp();
}
void xCameraInterface::GetViewUp(double* out) {
    m_camera->GetViewUp(out);
}
void xCameraInterface::SetViewUp(double x, double y, double z) {
    m_camera->SetViewUp(x, y, z);
}
double* xCameraInterface::GetFocalPoint() {
    return m_camera->GetFocalPoint();
}
void xCameraInterface::GetFocalPoint(double* out) {
    m_camera->GetFocalPoint(out);
}
void xCameraInterface::SetFocalPoint(double x, double y, double z) {
    m_camera->SetFocalPoint(x, y, z);
}
double* xCameraInterface::GetPosition() {
    return m_camera->GetPosition();
}
void xCameraInterface::GetPosition(double* out) {
    m_camera->GetPosition(out);
}
void xCameraInterface::SetPosition(double x, double y, double z) {
    m_camera->SetPosition(x, y, z);
}
// Points from the focal point towards the camera, against the direction of projection.
double* xCameraInterface::GetViewPlaneNormal() {
    return m_camera->GetViewPlaneNormal();
}
void xCameraInterface::GetViewPlaneNormal(double* out) {
    m_camera->GetViewPlaneNormal(out);
}
double* xCameraInterface::GetDirectionOfProjection() {
    return m_camera->GetDirectionOfProjection();
}
void xCameraInterface::GetDirectionOfProjection(double* out) {
    m_camera->GetDirectionOfProjection(out);
}
double xCameraInterface::GetDistance() const {
    return m_camera->GetDistance();
}
// Moves the focal point along the direction of projection; the position stays.
void xCameraInterface::SetDistance(double distance) {
    m_camera->SetDistance(distance);
}
double xCameraInterface::GetViewAngle() const {
    return m_camera->GetViewAngle();
}
// Has an effect only in perspective; in parallel projection the parallel scale sets the size.
void xCameraInterface::SetViewAngle(double degrees) {
    m_camera->SetViewAngle(degrees);
}
double xCameraInterface::GetParallelScale() const {
    return m_camera->GetParallelScale();
}
// Half the height of the view in world units: 10 shows 20 units from bottom to top.
void xCameraInterface::SetParallelScale(double scale) {
    m_camera->SetParallelScale(scale);
}
bool xCameraInterface::GetParallelProjection() const {
    return m_camera->GetParallelProjection();
}
void xCameraInterface::SetParallelProjection(bool parallel) {
    m_camera->SetParallelProjection(parallel);
}
double* xCameraInterface::GetClippingRange() {
    return m_camera->GetClippingRange();
}
void xCameraInterface::SetClippingRange(double nearest, double farthest) {
    m_camera->SetClippingRange(nearest, farthest);
}
void xCameraInterface::SetWindowCenter(double x, double y) {
    m_camera->SetWindowCenter(x, y);
}
void xCameraInterface::Roll(double degrees) {
    m_camera->Roll(degrees);
}
// Turns the position around the focal point, about the view-up vector.
void xCameraInterface::Azimuth(double degrees) {
    m_camera->Azimuth(degrees);
}
// Leaves the view-up vector as it is. Near the poles it becomes parallel to the view direction, so
// call OrthogonalizeViewUp between steps.
void xCameraInterface::Elevation(double degrees) {
    m_camera->Elevation(degrees);
}
// Divides the parallel scale or, in perspective, the view angle: a factor of 2 turns a scale of 10
// into 5.
void xCameraInterface::Zoom(double factor) {
    m_camera->Zoom(factor);
}
// Divides the distance to the focal point, which does not change sizes in parallel projection.
void xCameraInterface::Dolly(double factor) {
    m_camera->Dolly(factor);
}
void xCameraInterface::OrthogonalizeViewUp() {
    m_camera->OrthogonalizeViewUp();
}
void xCameraInterface::ViewingRaysModified() {
    m_camera->ViewingRaysModified();
}
vtkMatrix4x4* xCameraInterface::GetViewTransformMatrix() {
    return m_camera->GetViewTransformMatrix();
}
vtkMatrix4x4* xCameraInterface::GetModelViewTransformMatrix() {
    return m_camera->GetModelViewTransformMatrix();
}
// The aspect is width by height. nearZ and farZ are the depths that the clipping planes map to,
// not distances. The matrix belongs to the camera.
vtkMatrix4x4* xCameraInterface::GetCompositeProjectionTransformMatrix(double aspect, double nearZ, double farZ) {
    return m_camera->GetCompositeProjectionTransformMatrix(aspect, nearZ, farZ);
}
