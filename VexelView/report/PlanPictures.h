#pragma once

#include <array>

#include "VexelView/report/ReportCanvas.h"
#include "VexelView/views/ViewPlane.h"

class TCPRCurve;
class TImplant;
class TMainForm;

/// The volume along a plane around its origin, with the bodies that the plan places there. `size` in mm.
ReportPicture CutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size);

/// How an implant is cut: upright pictures with its axis in their middle.
struct ImplantPlanes {
    ViewPlane Across;         ///< from tongue or palate to cheek
    ViewPlane Along;          ///< along the arch
    ViewPlane Level;          ///< across the axis
    bool MesialLeft = false;  ///< in Along
};
ImplantPlanes PlanesOf(const TImplant& implant, const TCPRCurve& curve);

/// The panorama of the curve with implants, their numbers and nerves.
ReportPicture PanoramaPicture(const TMainForm& form, const TCPRCurve& curve);

/// The plan in 3-D, as the user sees it now, from standard sides. The window looks as before when this returns.
struct PlanViews {
    QImage Frontal, Occlusal, Left, Right;
    std::vector<QPointF> Places;  ///< of the implants in Occlusal, from 0 to 1
};
PlanViews ViewsOfPlan(TMainForm& form, const std::vector<TImplant*>& implants, int jawSide);
