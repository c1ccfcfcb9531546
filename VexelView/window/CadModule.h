#pragma once

#include "VexelView/scene/ViewTypes.h"

/// The seam to the CAD module. While it is loaded its views stand in for the planner's, and undo and the steps of the
/// work are its own.
class CadModule {
public:
    virtual ~CadModule() = default;

    /// The step of the work changes, before its page is shown: loads or unloads what the step needs.
    virtual void EnterStep(TLayoutType step) = 0;
    virtual bool IsLoaded() const = 0;
    /// Next (1) or previous (-1). False when the planner's own steps go on from here.
    virtual bool GoOn(int direction) = 0;
    /// Asks what becomes of work that the plan hasn't got yet, before its page or the window closes. False when the
    /// user would rather go on with it.
    virtual bool MayLeave() = 0;
    virtual void Undo() = 0;
    virtual void Redo() = 0;
    /// Fits everything into its views again.
    virtual void ResetView() = 0;
    /// The toolbar's switches: dragging changes the contrast of slices; objects have their names beside them.
    virtual void SetContrastMode(bool on) = 0;
    virtual void SetInfoVisibility(bool visible) = 0;
    /// Lets the user pick the arrangement of its views.
    virtual void ChooseLayout() = 0;
};
