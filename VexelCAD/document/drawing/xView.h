#pragma once

#include "VexelCAD/document/drawing/xRenderProperty.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"

class vtkPlane;
class vtkProp;
class xCameraInterface;
class xRendererInterface;
struct TCameraParams;

/// A view, as the objects in it see it. Callbacks void(xCameraInterface*) hear of every move of the camera, callbacks
/// void(vtkPlane*) of every move of the slice.
class xView : public xLambdaObserver {
public:
    virtual TViewMode GetViewMode() const = 0;
    /// Whether it is on the screen.
    virtual bool GetVisibility() const = 0;
    virtual double GetPixelRatio() const { return 1; }

    /// Null when the view hasn't that layer.
    virtual xRendererInterface* GetRenderer(TRenderingLayer layer) const = 0;
    /// The layer that holds the actor, or null.
    virtual xRendererInterface* FindRenderer(vtkProp* actor) const = 0;
    virtual xCameraInterface* GetCamera() const = 0;
    /// From the world to normalised coordinates of the scene layer; 16 values, row by row.
    virtual const double* GetCompositeProjectionTransformMatrix() const = 0;

    /// True when this call added the actor; one that is there already stays as it is. Sets the lighting of actors.
    virtual bool AddActor(vtkProp* actor, TRenderingLayer layer, TActorProperties properties, double diffuse,
                          bool glossy) const = 0;
    virtual bool AddActor2D(vtkProp* actor, TRenderingLayer layer) const = 0;
    virtual bool RemoveActor(vtkProp* actor) const = 0;

    /// The slice of a 2-D view; null in all others. It may be null there too, while there is nothing to slice.
    virtual vtkPlane* GetPlane() const { return nullptr; }
    virtual bool IsViewMode3D() const { return true; }
    /// How far apart neighbouring slices are; 0 without a volume.
    virtual double GetSliceSpacing() const { return 0; }

    virtual void UpdateCamera(const TCameraParams& params, bool animate, bool refresh) = 0;
};
