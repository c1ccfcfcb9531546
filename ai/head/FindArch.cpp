/*
 * Looks for the curve of an arch in the likely teeth and, where they yield none, in the ridge of
 * the jaw bone. Spots takes the largest group of likely voxels, Ridge trims bone to its crest, and
 * Volume tells whether enough is left. Polar then gathers the spots by their angle around a centre
 * and fits smooth functions to the means. FindCourse accepts the first curve of a believable
 * length, and FindArch sets points along it.
 */
#include "ai/head/FindArch.h"

#include <Eigen/Dense>
#include <algorithm>
#include <numbers>

#include "ai/head/Clumps.h"
#include "ai/head/Lines.h"

namespace ai {
namespace {

struct Spot {
    ml::vec3d at;
    double weight;
};

/// The largest clump of what is likely. Gaps between teeth don't part it.
std::vector<Spot> Spots(const TissueMap& map, Tissue tissue, double gap) {
    const Grid& grid = map.grid;
    constexpr int likely = 77;  // 30 %
    std::vector<std::uint8_t> near(grid.Count());
    // In voxels, and at least one. A gap of 3 at a spacing of 1.2 gives 2: spots at x = 10 and x =
    // 15 then grow to 12 and 13 and hang together.
    const int reach = std::max(1, int(gap / grid.spacing));
    for (std::size_t i = 0; i < near.size(); ++i) {
        if (map.At(tissue, i) < likely) continue;
        const auto [x, y, z] = grid.Voxel(i);
        for (int k = std::max(0, z - reach); k <= std::min(grid.size[2] - 1, z + reach); ++k)
            for (int j = std::max(0, y - reach); j <= std::min(grid.size[1] - 1, y + reach); ++j)
                std::fill(&near[grid.At(std::max(0, x - reach), j, k)],
                          &near[grid.At(std::min(grid.size[0] - 1, x + reach), j, k)] + 1, 1);
    }
    const std::vector<Clump> clumps = TakeClumps(grid, near);
    std::vector<Spot> spots;
    if (clumps.empty()) return spots;
    // The clump also holds the voxels that were only added to bridge gaps; these are dropped
    // again.
    for (const std::uint32_t voxel : clumps[0].voxels)
        if (map.At(tissue, voxel) >= likely) spots.push_back({grid.Place(voxel), map.At(tissue, voxel) / 255.});
    return spots;
}

/// Of a jaw without teeth only the ridge, where they were, has the course of the arch.
std::vector<Spot> Ridge(std::vector<Spot> bone, Jaw jaw) {
    // Turns z around for the upper jaw, whose crest points down, so that the crest is the highest
    // place in either.
    const double up = jaw == Jaw::Lower ? 1 : -1;
    // The ramus and the skull reach further; in front there's nothing but the jaw.
    double front = 1e9;
    for (const Spot& spot : bone) front = std::min(front, spot.at.y);
    double crest = -1e9;
    // The crest is measured only in the front 12 mm, where higher bone further back can't raise
    // it.
    for (const Spot& spot : bone)
        if (spot.at.y < front + 12) crest = std::max(crest, up * spot.at.z);
    // With the front at y = 20 and the crest at z = 50, a lower jaw keeps y up to 65 and z from 40
    // to 53; an upper jaw keeps z from 47 to 56.
    std::erase_if(bone, [&](const Spot& spot) {
        return spot.at.y > front + 45 || up * spot.at.z > crest + 3 ||
               up * spot.at.z < crest - (jaw == Jaw::Upper ? 6 : 10);
    });
    return bone;
}

// In mm3, with each voxel counted by its likelihood: two at .5 are worth one at 1.
double Volume(const std::vector<Spot>& spots, const Grid& grid) {
    double sum = 0;
    for (const Spot& spot : spots) sum += spot.weight;
    return sum * grid.spacing * grid.spacing * grid.spacing;
}

/// Around a centre behind the arch, its distance and height are smooth functions of the angle. Each piece of the arch
/// counts the same, however large its teeth are.
class Polar {
public:
    // Needs at least one spot, as the centre is read from them; FindCourse's test of the volume
    // sees to that.
    Polar(const std::vector<Spot>& spots, Jaw jaw) {
        std::vector<double> depth;
        double left = -1e9, right = 1e9;
        for (const Spot& spot : spots) {
            depth.push_back(spot.at.y);
            left = std::max(left, spot.at.x), right = std::min(right, spot.at.x);
        }
        // The centre lies at the depth that 95 % of the spots don't exceed, so a few strays at the
        // back hardly move it.
        const auto back = depth.begin() + std::ptrdiff_t(double(depth.size()) * .95);
        std::ranges::nth_element(depth, back);
        m_centre = {(left + right) / 2, *back, 0};
        constexpr int pieces = 36;
        std::array<Piece, pieces> all{};
        std::array<double, pieces> outside{};
        const auto each = [&](auto&& body) {
            for (const Spot& spot : spots) {
                const ml::vec3d off = spot.at - m_centre;
                // y grows to the back, so it is negated to give the front positive angles. Spots
                // behind the centre come out negative and are skipped. Exactly pi would be piece
                // 36, hence the minimum.
                const double angle = std::atan2(-off.y, off.x);  // 0 at the left end, pi at the right
                const int piece = std::min(pieces - 1, int(angle / std::numbers::pi * pieces));
                if (angle >= 0) body(piece, angle, std::hypot(off.x, off.y), spot);
            }
        };
        // The outer edge has to be known for all pieces before the next pass can measure from it.
        // Faint spots don't count here, or a stray would push it outwards.
        each([&](int piece, double, double radius, const Spot& spot) {
            if (spot.weight > .5) outside[piece] = std::max(outside[piece], radius);
        });
        // What lies further inside an upper jaw is the palate.
        const double widest = jaw == Jaw::Upper ? 9 : 100;
        each([&](int piece, double angle, double radius, const Spot& spot) {
            // With the edge at 30 mm, an upper jaw keeps what lies beyond 21.
            if (radius > outside[piece] - widest) all[piece].Add(angle, radius, spot.at.z, spot.weight);
        });
        for (const Piece& piece : all)
            if (piece.weight > 5) m_pieces.push_back(piece.Mean());
    }

    /// Empty when the pieces lie on no smooth line.
    Line Course() const {
        // Eight pieces of 5 degrees each; the fit of degree 4 alone has five unknowns.
        if (m_pieces.size() < 8) return {};
        // The height may only rise or fall steadily with the angle, which allows for a tilted head
        // but not for waves.
        const Eigen::VectorXd radius = Fit(&Piece::radius, 4), height = Fit(&Piece::height, 1);
        double usual = 0;
        for (const Piece& piece : m_pieces) usual += piece.weight / double(m_pieces.size());
        // The rim of a gap isn't the middle of a tooth.
        for (const Piece& piece : m_pieces)
            if (piece.weight > usual / 2 && std::abs(At(radius, piece.angle) - piece.radius) > 6) return {};
        Line line;
        constexpr int steps = 200;
        // The pieces are in order of rising angle, so the last is at the patient's right, where
        // the line has to begin. It ends at the outermost pieces, since the fit means nothing
        // beyond them.
        const double from = m_pieces.back().angle, to = m_pieces.front().angle;
        for (int i = 0; i <= steps; ++i) {
            const double angle = from + (to - from) * i / steps, r = At(radius, angle);
            line.push_back({m_centre.x + r * std::cos(angle), m_centre.y - r * std::sin(angle), At(height, angle)});
        }
        return line;
    }

private:
    struct Piece {
        double angle = 0, radius = 0, height = 0, weight = 0;
        void Add(double a, double r, double h, double w) {
            // Holds weighted sums until Mean divides them; Mean needs a weight above 0.
            angle += w * a, radius += w * r, height += w * h, weight += w;
        }
        Piece Mean() const { return {angle / weight, radius / weight, height / weight, weight}; }
    };

    Eigen::VectorXd Fit(double Piece::*value, int degree) const {
        Eigen::MatrixXd powers(m_pieces.size(), degree + 1);
        Eigen::VectorXd values(m_pieces.size());
        for (std::size_t i = 0; i < m_pieces.size(); ++i) {
            values[i] = m_pieces[i].*value;
            // Powers are taken of the angle from straight ahead, at most about 1.6 either way,
            // which keeps them small and the solution steady. At has to subtract the same pi / 2.
            for (int n = 0; n <= degree; ++n) powers(i, n) = std::pow(m_pieces[i].angle - std::numbers::pi / 2, n);
        }
        return powers.colPivHouseholderQr().solve(values);
    }
    static double At(const Eigen::VectorXd& fit, double angle) {
        double value = 0;
        // Horner's scheme, from the highest power down: (c2 * a + c1) * a + c0.
        for (Eigen::Index n = fit.size(); n-- > 0;) value = value * (angle - std::numbers::pi / 2) + fit[n];
        return value;
    }

    ml::vec3d m_centre;
    std::vector<Piece> m_pieces;
};

}  // namespace

Result<Line> FindCourse(const TissueMap& map, Jaw jaw, double gap) {
    const bool upper = jaw == Jaw::Upper;
    // Metal hides teeth, and some patients have none.
    const auto ways = {
        +[](const TissueMap& m, bool u, double g) { return Spots(m, u ? Tissue::UpperTeeth : Tissue::LowerTeeth, g); },
        +[](const TissueMap& m, bool u, double g) {
            return Ridge(Spots(m, u ? Tissue::UpperJaw : Tissue::LowerJaw, g), u ? Jaw::Upper : Jaw::Lower);
        }};
    for (const auto way : ways) {
        const std::vector<Spot> spots = way(map, upper, gap);
        constexpr double least = 500;  // mm3: some teeth
        if (Volume(spots, map.grid) < least) continue;
        Line course = Polar(spots, jaw).Course();
        const double length = Length(course);
        // Any other length sends the search on to the ridge, or to the failure below if that was
        // the ridge already.
        if (length > 50 && length < 170) return course;
    }
    return Fail(Failure::Kind::NoResult, "No dental arch was found in the CT.");
}

Result<Line> FindArch(const TissueMap& map, Jaw jaw) {
    // map touches only a course that was found; a failure is passed on as it is.
    return FindCourse(map, jaw).map([](const Line& course) { return Evenly(course, 7); });
}

}  // namespace ai
