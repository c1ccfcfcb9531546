#pragma once

#include <functional>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"

class vtkProp;

/// All views of the document at once. A target that no view matches does nothing.
class xScene {
public:
    virtual ~xScene() = default;

    virtual std::vector<xView*> GetViews() const = 0;
    /// The view of a mode; null when there is none.
    virtual xView* GetView(TViewMode mode) const = 0;
    /// The view that shows the actor, or null.
    virtual xView* FindView(vtkProp* actor) const = 0;
    /// Tells whether a view had it.
    virtual bool RemoveActor(vtkProp* actor) = 0;

    /// Lets every object, or the callback instead, add itself to the shown views, and draws them.
    virtual void SceneRepaint(bool resetCamera, const TViewTarget& target,
                              const std::function<void(xView*, TViewEvent)>& callback) = 0;
    /// Only draws; for changed colours and the like.
    virtual void SceneRefresh(const TViewTarget& target) = 0;
    virtual void SceneReset(double zoom, const TViewTarget& target) = 0;
    virtual void SceneReset(const double* bounds, const TViewTarget& target) = 0;
    virtual void SceneLock(bool lock, const TViewTarget& target) = 0;
    virtual void SetSceneRenderQuality(TRenderQuality quality, const TViewTarget& target) = 0;
    /// While off, the views neither draw nor change their arrangement.
    virtual void SetUpdateEnabled(bool enabled) = 0;
};
