#pragma once

#include "VexelView/items/TImplant.h"

/// What undo keeps of a pin: everything it is built from.
struct TPin::State : Object3DState {
    ItemPose Pose;
    double Rotation = 0;
    int Transparency = 100;
    Plan Pin;
};

struct TImplant::ImplantState : TPin::State {
    ImplantPlan Implant;
};
