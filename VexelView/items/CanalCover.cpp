// Where the plan knows the canals of the lower jaw.
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/JawOfImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/settings/xIni.h"

/// Tells the sides of the jaw apart.
struct Sides {
    ArchAxes Axes;
    double Middle = 0;
    bool IsAfter(const VolumePoint& point) const { return point.v[Axes.Left] >= Middle; }
};

static Sides SidesOf(const TItem3DCollection& plan) {
    const TCPRCurve* const curve = FindCurrentCPR(plan);
    const TRawData& volume = *plan.Host().Volume();
    if (!curve || curve->GetSplinePointCount() < 2) return {{}, volume.Get3DDims()[0] / 2};
    const std::vector<VolumePoint>& arch = curve->GetSpline()->Points();
    const auto [right, left] = AroundMidline(arch, volume.ConvertScalar_mm_3D({12}).units);
    const ArchAxes axes = AxesOf(arch);
    return {axes, (arch[right].v[axes.Left] + arch[left].v[axes.Left]) / 2};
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

/// 1 when the arch runs to the patient's left, -1 to his right; 0 when nobody can tell. While he lies on his side in
/// the images, they tell it as they were read.
static int RunsTo(const std::vector<VolumePoint>& arch, const TRawData& volume) {
    const VolumeVector way = views::Unit(arch.back() - arch.front());
    const StudyPlace::Matrix& moved = StudyPlace::Of(volume).Plan();
    for (const VolumeVector& left : {VolumeVector{{1, 0, 0}}, VolumeVector{{moved[0], moved[4], moved[8]}}})
        if (const double along = views::Dot(way, left); std::abs(along) > 0.6) return along > 0 ? 1 : -1;
    return 0;
}

QStringList TItem3DCollection::FindMisplacedNerves() const {
    const TCPRCurve* const curve = FindCurrentCPR(*this);
    const bool isArch = curve && curve->GetSubType() == _CPR_DENTAL_OBJECT && curve->GetSplinePointCount() > 1;
    if (!isArch) return {};
    const TCurveSource& line = *curve->GetSpline();
    const TRawData& volume = *Host().Volume();
    const auto units = [&volume](double mm) { return volume.ConvertScalar_mm_3D({mm}).units; };
    const auto [first, last] = AroundMidline(line.Points(), units(12));
    const int middle = int(first + last) / 2, toLeft = RunsTo(line.Points(), volume);
    const double beyond = units(10);  // samples are one unit apart, and a canal may end at the chin
    QStringList lines;
    for (const TNerve* const nerve : Live<TNerve>()) {
        const bool left = nerve->GetSubType() == _LEFT_NERVE_OBJECT;
        if (!left && nerve->GetSubType() != _RIGHT_NERVE_OBJECT) continue;
        const bool wrong = std::ranges::any_of(nerve->Points(), [&](const VolumePoint& point) {
            const int towardsLeft = toLeft * (line.FindNearestPoint(point) - middle);
            return (left ? -towardsLeft : towardsLeft) > beyond;
        });
        if (!wrong) continue;
        lines << nerve->GetName()
              << (left ? tr("A point of this left nerve lies on the patient's right side.")
                       : tr("A point of this right nerve lies on the patient's left side."))
              << " ";
    }
    return lines;
}

KnownCanal TItem3DCollection::FindKnownCanal(const TPin& pin) const {
    const auto* const implant = dynamic_cast<const TImplant*>(&pin);
    if (implant ? StandsInUpperJaw(*implant) : IsUpperPin(pin, *this)) return KnownCanal::Confirmed;
    if (ReadIntegerSetting("Implant", "Enable_Nerve_Warning", 1) != 1) return KnownCanal::None;
    const Sides sides = SidesOf(*this);
    const auto backOf = [&sides](const VolumePoint& p) { return sides.Axes.BackOf(p); };
    const double near = Host().Volume()->ConvertScalar_mm_3D({2}).units;
    // In front the canal ends below the premolars, so its trace has to reach the first molar, if not the tooth.
    const int tooth = TTeethUtil::ToFdi(pin.GetName()) % 10;
    const double ahead = near + Host().Volume()->ConvertScalar_mm_3D({8. * std::max(0, 6 - tooth)}).units;
    const double back =
        std::max(backOf(pin.GetRotateOrigin(TurnAbout::Top)), backOf(pin.GetRotateOrigin(TurnAbout::Bottom)));
    KnownCanal known = KnownCanal::None;
    for (const TNerve* const nerve : Live<TNerve>()) {
        // Further objects can be anything.
        if (nerve->GetSubType() != _LEFT_NERVE_OBJECT && nerve->GetSubType() != _RIGHT_NERVE_OBJECT) continue;
        if (!nerve->IsVisible() || !nerve->WarningTube()) continue;
        const auto& line = nerve->GetSpline()->Points();
        if (sides.IsAfter(line[line.size() / 2]) != sides.IsAfter(pin.GetOrigin())) continue;
        const auto [front, end] = std::ranges::minmax_element(line, {}, backOf);
        if (back > backOf(*end) + near || back < backOf(*front) - ahead) continue;
        if (!nerve->IsProposed()) return KnownCanal::Confirmed;
        known = KnownCanal::Proposed;
    }
    return known;
}
