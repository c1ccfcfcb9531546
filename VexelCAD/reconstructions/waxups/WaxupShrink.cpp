/*
 * Protects the wax between neighbouring crowns from being cut back, and afterwards works out which
 * volume the cut removed. KeepJoints finds the slice that two neighbours share, models it as a
 * short tube of varying radius, and lowers the keep values of nearby points on both teeth. It
 * writes them to the design's shrinkAreas, so it has to run before the wax is cut back by them.
 * TakeReduction compares finished bodies with their uncut crowns, so it needs the result of that
 * cut.
 */
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"

#include <array>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/frame.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"

using namespace CrownWorkflow;

namespace {

/// How thick the wax is that joins two teeth, all around.
class joint {
public:
    /// Both hold the same slice of it.
    joint(xPolyData& first, xPolyData& second, const ml::vec3f& up) : m_frame({}, {1, 0, 0}, {0, 0, 1}) {
        // Points of the first tooth that lie within 0.03 of the second count as the shared slice.
        // With fewer than eight of them m_isThere stays false, and From has no meaning.
        constexpr float Same = 0.03f;
        std::vector<ml::vec3f> outline;
        ml::vec3d middle;
        for (const ml::vec3f& p : first.Points())
            if (second.polygon_tree()->closest(p, Same * Same)) {
                outline.push_back(p);
                middle += ml::vec3d(p);
            }
        constexpr std::size_t Few = 8;
        if (outline.size() < Few) return;
        // The part along up is taken out of the way between the centres, so the slice stands
        // upright even if one tooth sits higher.
        const ml::vec3d way = ml::vec3d(second.GetPointsCenter()) - ml::vec3d(first.GetPointsCenter());
        m_frame = bridges::frame(middle / static_cast<double>(outline.size()),
                                 ml::vec3f(way - ml::vec3d(up) * dot(way, ml::vec3d(up))), up);
        for (const ml::vec3f& p : outline) {
            const ml::vec3d at = m_frame.In(p);
            // Each of the 16 sectors around the middle keeps its farthest point. The rounding
            // centres a sector on its direction, so one at 90 degrees has side 20 and falls into
            // sector 4.
            double& reach = m_reach[static_cast<std::size_t>(std::lround(Side(at))) % Sides];
            reach = std::max(reach, std::hypot(at.x, at.y));
        }
        // A sector that no point fell into takes the larger reach of its two neighbours. Reading
        // from a copy keeps a filled gap from filling the next one in turn.
        const auto known = m_reach;
        for (std::size_t i = 0; i < Sides; ++i)
            if (known[i] == 0) m_reach[i] = std::max(known[(i + 1) % Sides], known[(i + Sides - 1) % Sides]);
        m_length = {LengthIn(first, -1), LengthIn(second, 1)};
        m_isThere = true;
    }
    bool IsThere() const { return m_isThere; }

    /// How far a place is from it; below 0 it lies within.
    double From(const ml::vec3f& p) const {
        // The reach is blended between the two nearest sectors: side 20.25 takes three quarters of
        // sector 4 and one quarter of sector 5.
        const ml::vec3d at = m_frame.In(p);
        const double side = Side(at), part = side - std::floor(side);
        const auto i = static_cast<std::size_t>(side) % Sides;
        const double aside = std::hypot(at.x, at.y) - m_reach[i] * (1 - part) - m_reach[(i + 1) % Sides] * part;
        const double along = std::abs(at.z) - m_length[at.z > 0];
        // Beyond both the side and the end, the distance goes to the rim: 3 aside and 4 along give
        // 5. Otherwise the larger value counts, so -1 and -0.5 give -0.5.
        return aside > 0 && along > 0 ? std::hypot(aside, along) : std::max(aside, along);
    }

private:
    static constexpr std::size_t Sides = 16;
    // The added 1 keeps the result between 8 and 24, so it can be cast to an unsigned index and
    // wrapped by the modulo.
    static double Side(const ml::vec3d& at) { return (std::atan2(at.y, at.x) / (2 * std::numbers::pi) + 1) * Sides; }

    /// From the middle to where the tooth begins.
    double LengthIn(xPolyData& tooth, int side) const {
        // Walks into the tooth from 0.3 in steps of 0.2 until its section is at least half as
        // large again as the one near the slice, or the length reaches about 4. It needs m_frame,
        // so the constructor calls it last.
        constexpr double Start = 0.1, Step = 0.2, Most = 4, Wider = 1.5;
        const double own = bridges::SectionArea(&tooth, m_frame.origin + m_frame.z * (side * Start), m_frame.z);
        double length = Start + Step;
        while (length < Most &&
               bridges::SectionArea(&tooth, m_frame.origin + m_frame.z * (side * length), m_frame.z) < Wider * own)
            length += Step;
        return length;
    }

    bridges::frame m_frame;
    std::array<double, Sides> m_reach{};
    std::array<double, 2> m_length{};
    bool m_isThere = false;
};

}  // namespace

Status WaxupWorkflow::KeepJoints(CrownDesign& design, Job& job) {
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 1; i < row.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        xPolyData *const first = design.Mesh(Crown, row[i - 1]), *const second = design.Mesh(Crown, row[i]);
        if (!first || !second) continue;
        const joint wax(*first, *second, ml::normalized(design.DirectionOf(row[i - 1]) + design.DirectionOf(row[i])));
        if (!wax.IsThere()) continue;
        for (const int tooth : {row[i - 1], row[i]}) {
            const auto points = design.Mesh(ShrinkBase, tooth)->Points();
            std::vector<float>& keep = design.shrinkAreas[tooth].keep;
            // Has one value for each point of the ShrinkBase mesh, in the same order. What was
            // painted before stays, as values are only ever lowered; a tooth between two joints
            // gets the smaller value of both.
            if (keep.empty()) keep.assign(points.size(), 1);
            // Painted areas end in a wall, where these begin and end their slope.
            constexpr double Begin = 0.15, End = 0.35, Slope = 1;
            for (std::size_t k = 0; k < keep.size(); ++k) {
                const double way = wax.From(points[k]);
                // Within the joint the value is negative. Outside it rises from 0.15: a point 0.5
                // away gets 0.25, one 1 away 0.35, and from 4.25 on a fresh entry stays at 1.
                const double own = way < 0 ? way : Begin + way * (End - Begin) / Slope;
                keep[k] = std::min(keep[k], static_cast<float>(own));
            }
        }
    }
    return {};
}

Status WaxupWorkflow::TakeReduction(CrownDesign& design, Job& job) {
    const auto take = [&](int body, xPolyData* left) -> Result<xPolyDataPtr> {
        std::vector<xPolyDataPtr> crowns;
        // These are bare pointers into the meshes that crowns owns, so crowns has to outlive the
        // union.
        std::vector<xPolyData*> all;
        for (const int tooth : design.TeethOf(body)) {
            auto whole = CloseWhole(design, tooth, 0, job);
            if (!whole) return whole;
            all.push_back(crowns.emplace_back(std::move(*whole)).get());
        }
        auto whole = UniteAll(all, job);
        constexpr double Nothing = 1, Crumb = 0.1;  // mm3, and a share of the largest piece
        // A difference below 1 mm³ gives a null mesh, which is no error: the loop below then
        // stores nothing. A failed union goes through map unchanged.
        if (!whole || (*whole)->ComputeVolume() - left->ComputeVolume() < Nothing)
            return whole.map([](auto&&) { return xPolyDataPtr(); });
        const std::string step = QObject::tr("Shrink Reduction").toStdString();
        return SolidChain(std::move(*whole), 2, job).Subtract(step, left).DropSmall(step, Crumb).Take();
    };
    for (const int body : design.Restored()) {
        xPolyData* const left = design.Mesh(Finished, body);
        if (!left) continue;
        auto taken = take(body, left);
        // Asked before the error is looked at, or a cancelled job would be told as a remark on the
        // teeth.
        if (job.IsCancelled()) return Cancelled();
        if (!taken)
            Remark(design, design.TeethOf(body), taken.error().text);
        else if (*taken)
            design.Set(Reduction, body, std::move(*taken));
    }
    return {};
}
