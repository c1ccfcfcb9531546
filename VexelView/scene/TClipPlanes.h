#pragma once

#include "VexelView/scene/TControl3D.h"

/// Limits what the 3-D view renders to a box.
class TClipPlanes : public TControl3D {
    Q_OBJECT

public:
    explicit TClipPlanes(PlannerHost& host);

    /// The box becomes the whole volume.
    void Reset(int full) override;
    void SetEnabled(bool on) override;
    void SetSelected(bool) override {}
    void UpdateStatusInfo(Object3DMode mode) override;
};
