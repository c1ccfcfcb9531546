/*
 * Converts between an implant's axis and two lean angles in a frame of the jaw, and turns implants
 * to given angles. GetAngles and SetAngles both take that frame from JawFrame::At, so they have to
 * agree on it. The parallel action and the angle between two implants need no jaw frame and
 * compare axes directly.
 */
#include "VexelView/items/ImplantAngles.h"

#include <QCoreApplication>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/ViewLetters.h"

using namespace views;

constexpr double Degree = M_PI / 180;

JawFrame JawFrame::At(const TImplant& implant) {
    JawFrame frame{{{0, 0, 1}}, {{1, 0, 0}}, {{0, -1, 0}}};
    const TObject3DCollection* const items = implant.Host().Items3D();
    const TCPRCurve* const curve = items ? FindCurrentCPR(*items) : nullptr;
    const bool upper = curve && curve->GetMaxilla_0_Mandibla() == 1;
    // Without a curve the implant's own axis decides: if its z is negative, Out becomes (0, 0,
    // -1), which keeps both angles within 90 degrees.
    if (upper || (!curve && implant.Pose().Axis.v[2] < 0)) frame.Out = -frame.Out;
    const TCurveSource* const spline = curve ? curve->GetSpline() : nullptr;
    const int nearest = spline ? spline->GetClosest(implant.GetOrigin()) : -1;
    if (nearest < 0) return frame;
    const VolumeVector tangent = spline->GetCrossImageVectors(nearest).Tangent;
    const VolumeVector along = tangent - frame.Out * Dot(tangent, frame.Out);
    if (Length(along) < 1e-3) return frame;
    frame.Along = Unit(along);
    frame.Across = Cross(frame.Out, frame.Along);
    // The cross product may point to either side of the arch. The flip makes positive
    // bucco-lingual angles lean to the cheek.
    if (Dot(frame.Across, TowardsCheek(curve, implant.GetOrigin())) < 0) frame.Across = -frame.Across;
    return frame;
}

ImplantAngles GetAngles(const TImplant& implant) {
    const JawFrame jaw = JawFrame::At(implant);
    const VolumeVector axis = implant.Pose().Axis;
    const double out = Dot(axis, jaw.Out);
    return {std::atan2(Dot(axis, jaw.Along), out) / Degree, std::atan2(Dot(axis, jaw.Across), out) / Degree};
}

void SetAngles(TImplant& implant, const ImplantAngles& angles) {
    const JawFrame jaw = JawFrame::At(implant);
    const auto lean = [](double degrees) { return std::tan(std::clamp(degrees, -80., 80.) * Degree); };
    // Tangents undo the atan2 of GetAngles, since each angle is measured in its own plane. 45 and
    // 45 give Out + Along + Across, a lean of 54.7 degrees in all.
    const VolumeVector axis =
        Unit(jaw.Out + jaw.Along * lean(angles.MesioDistal) + jaw.Across * lean(angles.BuccoLingual));
    implant.RotateNormal(implant.GetRotateOrigin(TurnAbout::Top) - axis * 10, TurnAbout::Top);
}

double Get3DAngle(const TImplant& a, const TImplant& b) {
    // Rounding can bring the product of equal axes just above 1, where acos gives NaN.
    return std::acos(std::clamp(Dot(a.Pose().Axis, b.Pose().Axis), -1., 1.)) / Degree;
}

void SetImplantParallelAction(TImplant& implant, const TImplant& other) {
    const VolumeVector from = Unit(implant.GetProstheticAxis()), to = Unit(other.GetProstheticAxis());
    const VolumeVector about = Cross(from, to);
    if (Length(about) < 1e-5) return;
    const PlanStep step(implant, QCoreApplication::translate("TImplant", "Set Implant Axis"));
    implant.RotateImplantFi(std::acos(std::clamp(Dot(from, to), -1., 1.)), about, TurnAbout::Top);
}
