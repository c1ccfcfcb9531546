#include "VexelView/pages/ToothPlace.h"

#include <algorithm>
#include <array>
#include <vector>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/ViewPlane.h"

using namespace views;

namespace {

// Millimetres, from the midline back.
constexpr double kUpperWidths[] = {8.6, 6.6, 7.6, 7.1, 6.6, 10.4, 9.8, 8.6};
constexpr double kLowerWidths[] = {5.4, 5.9, 6.9, 7.0, 7.1, 11.4, 10.8, 10.0};

constexpr int kBone = 220;     // what is denser isn't soft tissue
constexpr int kStreak = 900;   // brighter than the streaks that metal throws into soft tissue
constexpr int kMetal = 2000;   // or enamel, beside which bone is as dense
constexpr int kTooth = 1700;   // its dentine, a filling or a crown
constexpr double kStep = 0.4;  // mm between samples

/// The jaw around a panoramic curve, in millimetres along it, across it and up out of the bone.
class Ridge {
public:
    Ridge(const TRawData& volume, const TCPRCurve& curve, bool upper)
        : m_volume(volume), m_points(curve.GetSpline()->Points()), m_up{{0, 0, upper ? -1. : 1.}} {
        m_along.push_back(0);
        for (std::size_t i = 1; i < m_points.size(); ++i)
            m_along.push_back(m_along.back() + Length(m_points[i] - m_points[i - 1]) * volume.GetDataSpacing());
    }

    double Length_mm() const { return m_along.back(); }

    /// Halfway between the places on both sides that lie a little behind the front of the arch.
    double Midline() const {
        const auto [first, last] = AroundMidline(m_points, 12 / m_volume.GetDataSpacing());
        return (m_along[first] + m_along[last]) / 2;
    }

    /// `across` grows towards the cheek.
    VolumePoint At(double along, double across, double up) const {
        const std::size_t i = Index(along);
        const VolumeVector tangent = m_points[std::min(i + 3, m_points.size() - 1)] - m_points[i > 3 ? i - 3 : 0];
        const double unit = 1 / m_volume.GetDataSpacing();
        return m_points[i] + Unit(Cross(tangent, {{0, 0, 1}})) * (across * unit) + m_up * (up * unit);
    }
    bool IsBone(double along, double across, double up) const {
        const int least = std::abs(up) < kReach && m_hasMetal[HeightIndex(up)] ? kStreak : kBone;
        return m_volume.GetRawIntensityValue(At(along, across, up)).value_or(-1000) > least;
    }

    /// Finds the heights at which metal near a place makes soft tissue look like bone.
    void LookForMetal(double along) {
        for (std::size_t i = 0; i < m_hasMetal.size(); ++i) {
            const double up = double(i) * kStep - kReach;
            int found = 0;
            for (double off = -15; off <= 15; ++off)
                for (double across = -6; across <= 6; ++across)
                    found += m_volume.GetRawIntensityValue(At(along + off, across, up)).value_or(-1000) > kMetal;
            m_hasMetal[i] = found > 2;
        }
    }

    /// Bone, or the marrow between its sides, which is no denser than soft tissue.
    bool IsWithinBone(double along, double across, double up) const {
        constexpr double reach = 9, air = -250;
        if (IsBone(along, across, up)) return true;
        const int here = m_volume.GetRawIntensityValue(At(along, across, up)).value_or(-1000);
        const auto isClosed = [&](double step) {
            for (double off = step; std::abs(off) < reach; off += step)
                if (IsBone(along, across + off, up)) return true;
            return false;
        };
        return here > air && isClosed(kStep) && isClosed(-kStep);
    }

    /// A curve drawn through the teeth of the other jaw would lead into that one. Then free space follows towards this
    /// jaw, and thick bone behind it: the search starts in that space and stays on this side of it.
    void StartInMouth(double along) {
        constexpr double reach = 35, step = 2 * kStep, thick = 8;
        std::vector<int> dense;
        for (double up = 0; up > -reach; up -= step) {
            dense.push_back(0);
            for (double off = -4; off <= 4; off += 2)
                for (double across = -3; across <= 3; ++across) dense.back() += IsWithinBone(along + off, across, up);
        }
        const int most = *std::max_element(dense.begin(), dense.end());
        const auto isFree = [&](int count) { return count <= most / 3; };
        const auto isJaw = [&](int count) { return count > most / 2; };
        const auto free = std::find_if(dense.begin(), dense.end(), isFree);
        const auto jaw = std::find_if(free, dense.end(), isJaw);
        const auto end = std::find_if(jaw, dense.end(), isFree);
        if ((end - jaw) * step < thick) return;
        m_start = -step * ((free - dense.begin()) + (jaw - dense.begin())) / 2;
        m_limit = m_start;
    }

    /// Teeth that bite leave no free space to the other jaw, only a place where less of them meets.
    void StopAtBite(double along) {
        constexpr double below = 10, cusps = 3;
        const auto dense = [&](double up) {
            int count = 0;
            for (double off = -5; off <= 5; ++off)
                for (double across = -6; across <= 6; ++across) count += IsWithinBone(along + off, across, up);
            return count;
        };
        int most = 0;
        for (double up = m_start - below; up <= m_start; up += 2 * kStep) most = std::max(most, dense(up));
        if (dense(m_start) <= most / 4) return;
        double up = m_start;
        while (up < m_limit && dense(up) > most / 4) up += kStep;
        int least = most;
        for (const double end = std::min(m_limit, up + cusps); up < end; up += kStep) {
            const int here = dense(up);
            if (here < least) least = here, m_limit = up;
        }
    }

    /// Whether a tooth's crown ends at the top.
    bool HasTooth(double along, double width, double across, double top) const {
        int dense = 0;
        for (double down = 0; down < 5; down += kStep) dense += CountDenser(kTooth, along, width, across, top - down);
        return dense >= 10;
    }

    /// Where the bone begins that holds a tooth: a little below its enamel.
    double BoneOfTooth(double along, double width, double across, double top) const {
        constexpr double crown = 14, clear = 2;
        double neck = top;
        for (double up = top; up > top - crown && up > neck - clear; up -= kStep)
            if (CountDenser(kMetal, along, width, across, up) > 1) neck = up;
        return neck - clear;
    }

    /// Height at which the bone ends towards the mouth.
    std::optional<double> Top(double along, double across) const {
        constexpr double reach = 25, clear = 2;
        double up = m_start;
        while (up > m_start - reach && !IsWithinBone(along, across, up)) up -= kStep;
        if (up <= m_start - reach) return {};
        double top = up;
        for (; up < m_limit && up < top + clear; up += kStep)
            if (IsWithinBone(along, across, up)) top = up;
        return top;
    }

    /// Middle and height of the ridge: where it is at most 1.5 mm lower than at its highest.
    std::optional<std::pair<double, double>> Crest(double along) const {
        std::vector<std::pair<double, double>> tops;
        double highest = -1000;
        for (double across = -6; across <= 6; across += kStep) {
            if (const auto top = Top(along, across)) {
                tops.emplace_back(across, *top);
                highest = std::max(highest, *top);
            }
        }
        std::erase_if(tops, [&](const auto& top) { return top.second < highest - 1.5; });
        if (tops.empty()) return {};
        return std::pair((tops.front().first + tops.back().first) / 2, highest);
    }

    /// The bone's sides towards tongue and cheek at a height, near `across`.
    std::array<double, 2> Sides(double along, double across, double up) const {
        std::optional<double> inner;
        double outer = across;
        for (double at = across - 9; at <= across + 9; at += kStep) {
            if (!IsBone(along, at, up)) continue;
            if (!inner) inner = at;
            outer = at;
        }
        return {inner.value_or(across), outer};
    }

    /// How thick the bone is from its cheek's side inwards. Behind a thin wall may lie the sinus.
    double Depth(double along, double outer, double up) const {
        constexpr double noise = 1, most = 18;
        double solid = 0;
        for (double deep = 0; deep < most && deep - solid < noise; deep += kStep)
            if (IsWithinBone(along, outer - deep, up)) solid = deep;
        return solid;
    }

    /// The middle of the gap between the neighbours' crowns, or `along` when that isn't one tooth's.
    double GapMiddle(double along, double width) const {
        const auto crest = Crest(along);
        if (!crest) return along;
        const auto taken = [&](double at) {
            for (double across = -2; across <= 2; across += kStep * 2)
                if (IsBone(at, crest->first + across, crest->second + 3.5)) return true;
            return false;
        };
        double start = along;
        for (double off = 0; off < width / 2 && taken(start); off += kStep)
            start = !taken(along + off) ? along + off : along - off;
        if (taken(start)) return along;
        double from = start, to = start;
        while (start - from < 2 * width && !taken(from)) from -= kStep;
        while (to - start < 2 * width && !taken(to)) to += kStep;
        return to - from < 1.6 * width ? (from + to) / 2 : along;
    }

private:
    /// How much of a tooth's place at a height is denser than that.
    int CountDenser(int than, double along, double width, double across, double up) const {
        int dense = 0;
        for (double off = -width / 4; off <= width / 4; off += kStep)
            for (double side = -3; side <= 3; side += kStep)
                dense += m_volume.GetRawIntensityValue(At(along + off, across + side, up)).value_or(0) > than;
        return dense;
    }
    static constexpr double kReach = 40;  ///< mm above and below the curve
    static std::size_t HeightIndex(double up) { return std::size_t((up + kReach) / kStep + 0.5); }
    std::size_t Index(double along) const {
        const auto found = std::lower_bound(m_along.begin(), m_along.end(), along);
        return std::min<std::size_t>(found - m_along.begin(), m_along.size() - 1);
    }

    const TRawData& m_volume;
    const std::vector<VolumePoint>& m_points;
    VolumeVector m_up;
    std::vector<double> m_along;
    std::vector<char> m_hasMetal = std::vector<char>(HeightIndex(kReach) + 1);
    double m_start = 0, m_limit = 25;  ///< mm from the curve's height
};

bool IsTooth(int fdi) {
    return fdi > 10 && fdi < 49 && fdi % 10 >= 1 && fdi % 10 <= 8;
}
double Width(int fdi) {
    return (fdi < 30 ? kUpperWidths : kLowerWidths)[fdi % 10 - 1];
}

/// Where the middle of a tooth is due, by the usual widths.
double PlaceAlong(const Ridge& ridge, int fdi) {
    double away = Width(fdi) / 2;
    for (int nearer = fdi - 1; nearer % 10 > 0; --nearer) away += Width(nearer);
    // The curve runs from the patient's right to the left.
    return ridge.Midline() + (fdi / 10 == 1 || fdi / 10 == 4 ? -away : away);
}

}  // namespace

bool IsToothMissing(const TRawData& volume, const TCPRCurve& curve, int fdi) {
    if (!IsTooth(fdi) || !curve.GetSpline() || curve.GetSpline()->Count() < 8) return false;
    Ridge ridge(volume, curve, fdi < 30);
    const double along = PlaceAlong(ridge, fdi);
    if (along < 0 || along > ridge.Length_mm()) return false;
    ridge.LookForMetal(along);
    ridge.StartInMouth(along);
    ridge.StopAtBite(along);
    const auto crest = ridge.Crest(along);
    if (!crest) return false;
    return !ridge.HasTooth(along, Width(fdi), crest->first, crest->second);
}

std::optional<ToothPlace> ProposeToothPlace(const TRawData& volume, const TCPRCurve& curve, int fdi) {
    if (!IsTooth(fdi) || !curve.GetSpline() || curve.GetSpline()->Count() < 8) return {};
    Ridge ridge(volume, curve, fdi < 30);
    double along = PlaceAlong(ridge, fdi);
    if (along < 0 || along > ridge.Length_mm()) return {};
    ridge.LookForMetal(along);
    ridge.StartInMouth(along);
    ridge.StopAtBite(along);
    auto crest = ridge.Crest(along);
    if (!crest) return {};
    if (ridge.HasTooth(along, Width(fdi), crest->first, crest->second)) {
        crest->second = ridge.BoneOfTooth(along, Width(fdi), crest->first, crest->second);
    } else {
        along = ridge.GapMiddle(along, Width(fdi));
        crest = ridge.Crest(along);
        if (!crest) return {};
    }
    constexpr double depth = 8;
    const auto [across, height] = *crest;
    const auto [inner, outer] = ridge.Sides(along, across, height - depth);
    // An implant that leans more than this would cut the bone's side on its way.
    const double lean = std::clamp((inner + outer) / 2 - across, -depth * 0.4, depth * 0.4);
    const VolumePoint platform = ridge.At(along, across, height);
    return ToothPlace{platform, Unit(platform - ridge.At(along, across + lean, height - depth))};
}

std::optional<ToothPlace> ProposePinPlace(const TRawData& volume, const TCPRCurve& curve, double away) {
    if (!curve.GetSpline() || curve.GetSpline()->Count() < 8) return {};
    Ridge ridge(volume, curve, curve.GetMaxilla_0_Mandibla() == 1);
    const double along = ridge.Midline() + away;
    if (along < 0 || along > ridge.Length_mm()) return {};
    ridge.LookForMetal(along);
    ridge.StartInMouth(along);
    ridge.StopAtBite(along);
    const auto crest = ridge.Crest(along);
    if (!crest) return {};
    // Where a tooth stands, the pin passes below its root.
    const VolumePoint top = ridge.At(along, crest->first, crest->second - 1);
    const bool tooth = volume.GetRawIntensityValue(top).value_or(0) > kTooth;
    const double height = crest->second - (tooth ? 24 : 12);
    const double outer = ridge.Sides(along, crest->first, height)[1];
    const VolumePoint surface = ridge.At(along, outer, height);
    return ToothPlace{surface, Unit(surface - ridge.At(along, outer - 5, height)), ridge.Depth(along, outer, height)};
}
