// Where the plan knows the canals of the lower jaw.
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "foundation/settings/xIni.h"

double TItem3DCollection::Midline() const {
    const TCPRCurve* const curve = FindCurrentCPR(*this);
    const TRawData& volume = *Host().Volume();
    if (!curve || curve->GetSplinePointCount() < 2) return volume.Get3DDims()[0] / 2;
    const std::vector<VolumePoint>& arch = curve->GetSpline()->Points();
    const auto [right, left] = AroundMidline(arch, volume.ConvertScalar_mm_3D({12}).units);
    return (arch[right].v[0] + arch[left].v[0]) / 2;
}

/// Pins lie across, so it is the panoramic curve that tells their jaw. One far below an upper curve stayed from a plan
/// of the lower jaw.
static bool IsUpperPin(const TPin& pin, const TItem3DCollection& plan) {
    if (!plan.Host().IsMaxillaOrientation()) return false;
    const TCPRCurve* const curve = FindCurrentCPR(plan);
    if (!curve || curve->GetSplinePointCount() < 2) return true;
    const double below = curve->GetSpline()->Points().front().v[2] - pin.GetOrigin().v[2];
    return below < plan.Host().Volume()->ConvertScalar_mm_3D({10}).units;
}

KnownCanal TItem3DCollection::FindKnownCanal(const TPin& pin) const {
    const bool isPin = pin.GetType() == _PIN_OBJECT;
    if (isPin ? IsUpperPin(pin, *this) : pin.Pose().Axis.v[2] < 0) return KnownCanal::Confirmed;
    if (ReadIntegerSetting("Implant", "Enable_Nerve_Warning", 1) != 1) return KnownCanal::None;
    const double middle = Midline(), near = Host().Volume()->ConvertScalar_mm_3D({2}).units;
    // In front the canal ends below the premolars, so its trace has to reach the first molar, if not the tooth.
    const int tooth = TTeethUtil::ToFdi(pin.GetName()) % 10;
    const double ahead = near + Host().Volume()->ConvertScalar_mm_3D({8. * std::max(0, 6 - tooth)}).units;
    const double back = std::max(pin.GetRotateOrigin(TurnAbout::Top).v[1], pin.GetRotateOrigin(TurnAbout::Bottom).v[1]);
    KnownCanal known = KnownCanal::None;
    for (const TNerve* const nerve : Live<TNerve>()) {
        // Further objects can be anything.
        if (nerve->GetSubType() != _LEFT_NERVE_OBJECT && nerve->GetSubType() != _RIGHT_NERVE_OBJECT) continue;
        if (!nerve->IsVisible() || !nerve->WarningTube()) continue;
        const auto& line = nerve->GetSpline()->Points();
        if ((line[line.size() / 2].v[0] < middle) != (pin.GetOrigin().v[0] < middle)) continue;
        const auto [front, end] = std::ranges::minmax_element(line, {}, [](const VolumePoint& p) { return p.v[1]; });
        if (back > end->v[1] + near || back < front->v[1] - ahead) continue;
        if (!nerve->IsProposed()) return KnownCanal::Confirmed;
        known = KnownCanal::Proposed;
    }
    return known;
}
