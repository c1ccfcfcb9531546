/*
 * Models wax over chosen teeth as a signed distance, then either meshes its surface or measures
 * how much of it remains around preparations. Both ways build the same `Wax`, whose constructor
 * gathers the teeth and a box around them. The mesh samples the distance inside that box; the
 * volume counts grid points in it that lie in wax but not in a stump, its gap or the gum.
 */
#include <tbb/blocked_range.h>
#include <tbb/parallel_reduce.h>

#include "testing/phantom/scan.h"
#include "testing/phantom/surface.h"

namespace phantom {
namespace {

constexpr double kBelow = .4;  // how far wax goes down over a margin
constexpr double kBar = 1.5;   // radius of what joins neighbours
constexpr double kBand = 3.5;  // and of pink wax

/// Wax over some teeth, as a signed distance.
class Wax {
public:
    Wax(const Anatomy& head, const std::vector<int>& teeth, bool gum = false) : m_head(head), m_gum(gum) {
        // Numbers without a place are skipped, so `m_teeth` can be shorter than the list but keeps
        // its order, on which the joining of neighbours depends.
        for (const int fdi : teeth)
            if (const ToothShape* place = head.FindPlace(fdi)) m_teeth.push_back(place);
        // Starts inside out so that the first tooth sets both corners; without teeth it stays so,
        // and callers ask `IsEmpty` first.
        low = {1e3, 1e3, 1e3}, high = {-1e3, -1e3, -1e3};
        for (const ToothShape* tooth : m_teeth)
            for (const double z : {gum ? -kBand : 0., tooth->Height()}) {
                const Vec p = tooth->ToWorld({0, 0, z});
                // Width and depth are full measures, so .9 of the larger leaves room: a tooth 10
                // mm wide gets 9 mm to each side of its axis, not 5.
                const double r = std::max(tooth->Width(), tooth->Depth()) * .9;
                low = {std::min(low.x, p.x - r), std::min(low.y, p.y - r), std::min(low.z, p.z - r)};
                high = {std::max(high.x, p.x + r), std::max(high.y, p.y + r), std::max(high.z, p.z + r)};
            }
    }
    bool IsEmpty() const { return m_teeth.empty(); }

    /// `finished`: prepared teeth have it down to their margins only.
    double At(Vec p, bool finished = false) const {
        double d = 1e3;
        for (const ToothShape* tooth : m_teeth) {
            const bool ends = finished && m_head.Find(tooth->Fdi());
            d = std::min(d, OverMargin(*tooth, p, ends ? 0 : kBelow));
        }
        // Only teeth next to each other in the list are joined. A bar is left out when the crowns'
        // middles are 14 mm or more apart.
        for (std::size_t i = 1; i < m_teeth.size(); ++i) {
            const Vec a = Middle(*m_teeth[i - 1]), b = Middle(*m_teeth[i]);
            if (Length(b - a) < 14) d = SmoothMin(d, Capsule(p, a, b, kBar, kBar), .3);
            if (m_gum)
                d = SmoothMin(d, Capsule(p, m_teeth[i - 1]->ToWorld({}), m_teeth[i]->ToWorld({}), kBand, kBand), .3);
        }
        return d;
    }
    /// Whether it is where nothing shows a scanner, on the model.
    bool IsBelow(Vec p) const {
        return std::any_of(m_teeth.begin(), m_teeth.end(), [&](const ToothShape* tooth) {
            const Vec q = tooth->ToLocal(p);
            // Wax ends `kBelow` under the margin; the extra .02 catches points lying on that cut
            // face. With a margin at 1.6 the wax ends at 1.2 and all below 1.22 counts.
            return q.z < tooth->MarginHeight(q.x) - kBelow + .02 && std::hypot(q.x, q.y) < tooth->Width();
        });
    }

    Vec low, high;

private:
    static double OverMargin(const ToothShape& tooth, Vec p, double below) {
        const Vec q = tooth.ToLocal(p);
        // The larger distance gives the intersection of the natural tooth and the space above the
        // cut. At 1.0 with the cut at 1.2 the second term is .2, hence outside.
        return std::max(tooth.Natural(q), tooth.MarginHeight(q.x) - below - q.z);
    }
    static Vec Middle(const ToothShape& tooth) { return tooth.ToWorld({0, 0, tooth.Height() * .6}); }

    const Anatomy& m_head;
    const bool m_gum;
    std::vector<const ToothShape*> m_teeth;
};

/// Whether a prepared tooth, or the gap around it, is there.
bool IsTaken(const ToothShape& stump, const Line& margin, Vec p, double gap) {
    const double d = stump.Distance(p);
    if (d <= 0 || d > gap) return d <= 0;
    // Within the gap, places less than 1 mm from a point of the margin line still count as free,
    // so the gap closes towards the margin.
    return std::none_of(margin.begin(), margin.end(), [&](const Vec& m) { return Length(m - p) < 1; });
}

}  // namespace

Mesh Head::Waxup(const WaxupOptions& options) const {
    const Wax wax(*m_anatomy, options.teeth, options.gum);
    if (wax.IsEmpty()) return {};
    Field field{wax.low, wax.high, {}, {}};
    // Ignores the region asked for and gives the whole distance each time. It refers to the local
    // `wax`, so the field mustn't outlive this call.
    field.near = [&](Vec, double) -> Distance { return [&](Vec p) { return wax.At(p); }; };
    Mesh mesh = Surface(field, options.triangles);
    if (options.open) RemoveIf(mesh, [&](Vec p) { return wax.IsBelow(p); });
    return mesh;
}

double Head::WaxupVolume(const std::vector<int>& teeth, double gap) const {
    const Anatomy& head = *m_anatomy;
    const Wax wax(head, teeth);
    if (wax.IsEmpty()) return 0;
    constexpr double step = .1;
    const auto count = [&](double from, double to) { return static_cast<int>((to - from) / step) + 1; };
    const int nx = count(wax.low.x, wax.high.x), ny = count(wax.low.y, wax.high.y), nz = count(wax.low.z, wax.high.z);
    // The first number decides the jaw for all, so the list should stay within one jaw.
    const Jaw jaw = teeth.front() < 30 ? Jaw::Upper : Jaw::Lower;
    const auto isLeft = [&](Vec p) {
        // The wax test comes first, sparing most of the box the stump and gum distances.
        if (wax.At(p, true) >= 0) return false;
        for (const MarginTruth& margin : head.Truth().margins)
            if (IsTaken(*head.Find(margin.fdi), margin.line, p, gap)) return false;
        return head.Gum(jaw, p, head.Near(p, 3)) > 0;
    };
    const int inside = tbb::parallel_reduce(
        tbb::blocked_range<int>(0, nz), 0,
        [&](const tbb::blocked_range<int>& layers, int sum) {
            for (int k = layers.begin(); k < layers.end(); ++k)
                for (int j = 0; j < ny; ++j)
                    for (int i = 0; i < nx; ++i) sum += isLeft(wax.low + Vec(i * step, j * step, k * step));
            return sum;
        },
        std::plus<>());
    // Each point stands for a cube of .001 mm³, so 250000 points make 250 mm³.
    return inside * step * step * step;
}

}  // namespace phantom
