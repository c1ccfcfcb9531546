#pragma once

#include "VexelView/scene/TCoordinateSystem.h"

/// The cross of the two steps that prepare a panoramic curve.
class TWizardControl : public TCoordinateSystem {
    Q_OBJECT

public:
    explicit TWizardControl(PlannerHost& host) : TCoordinateSystem(host) { SetType(_WIZARD_CONTROL_OBJECT); }

    /// Adds the windows of these steps; other layouts leave the owners alone.
    void LayoutChanged() override;
    void UpdateStatusInfo(Object3DMode) override {}
};
