#pragma once

#include "VexelView/core/Coordinates.h"

class TImplant;

/// How an implant leans, as it is read off the screen: along the arch, and towards the cheek. Degrees, 0 when it stands
/// straight out of the jaw.
struct ImplantAngles {
    double MesioDistal = 0;
    double BuccoLingual = 0;
};

/// Out of the jaw, along the panoramic curve there, and across it to the outside. Without a curve the patient's axes.
struct JawFrame {
    VolumeVector Out, Along, Across;
    static JawFrame At(const TImplant& implant);
};

ImplantAngles GetAngles(const TImplant& implant);
/// Turns the implant about its platform. Angles up to 80 degrees.
void SetAngles(TImplant& implant, const ImplantAngles& angles);
/// Turns the implant about its platform until its prosthetic axis has the direction of the other's. One step of undo.
void SetImplantParallelAction(TImplant& implant, const TImplant& other);
/// Degrees between two implants, from 0 to 180.
double Get3DAngle(const TImplant& a, const TImplant& b);
