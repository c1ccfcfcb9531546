/*
 * Finds a scan in the CT without any marks, from coarse to fine. The volume is reduced to a grid
 * of brightness slopes, on which a thinned surface is tried in many turns and at many places. The
 * best guesses climb to better ones in small steps, and the best of those are fitted to the voxels
 * by Approach. The surface has to be centred on the origin for the search; FindSurface does that
 * and puts the offset back into the result.
 */
#include <QCoreApplication>
#include <algorithm>
#include <atomic>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/scans/SurfaceSteps.h"

using ml::vec3d;
using ml::vec3f;

namespace scanfit {

namespace {

constexpr double Sure = 0.15;  // mm that a scan may stay away from its own teeth

/// Where and how steeply the brightness of hard tissue falls, on a grid so coarse that teeth attract from afar.
class Slopes {
public:
    explicit Slopes(const TRawData& volume) : m_first(volume.Convert3D_mm({}).v) {
        const auto dims = volume.GetRawDims();
        const auto spacing = volume.GetRawSpacing();
        // 500 voxels of 0.3 mm are 150 mm and make 93 cells. Fewer than three would leave no cell
        // with a neighbour on both sides.
        for (int a = 0; a < 3; ++a) m_size[a] = std::max(3, int(dims[a] * spacing[a] / Cell));
        const auto at = [&](int x, int y, int z) {
            return x + std::size_t(m_size[0]) * (y + std::size_t(m_size[1]) * z);
        };
        std::vector<float> bright(std::size_t(m_size[0]) * m_size[1] * m_size[2]);
        ml::alg::parallel_for(
            m_size[2],
            [&](long z) {
                // The voxels of one cell along an axis, the end excluded. At 0.3 mm a cell is 5.33
                // voxels wide, so cell 0 takes voxels 0 to 4 and cell 1 takes 5 to 9. Voxels
                // larger than a cell still give it one.
                const auto range = [&](int axis, long cell) {
                    const double per = Cell / spacing[axis];
                    return std::pair(int(cell * per),
                                     std::min(dims[axis], std::max(int(cell * per) + 1, int((cell + 1) * per))));
                };
                const auto [z0, z1] = range(2, z);
                for (int y = 0; y < m_size[1]; ++y) {
                    const auto [y0, y1] = range(1, y);
                    for (int x = 0; x < m_size[0]; ++x) {
                        const auto [x0, x1] = range(0, x);
                        double sum = 0;
                        for (int k = z0; k < z1; ++k)
                            for (int j = y0; j < y1; ++j)
                                for (int i = x0; i < x1; ++i) sum += volume.GetPixelValue(i, j, k);
                        // In a volume thinner than three cells some may lie past its end; they
                        // hold no voxel and become 0.
                        const int count = (x1 - x0) * (y1 - y0) * (z1 - z0);
                        bright[at(x, y, int(z))] = float(sum / std::max(1, count));
                    }
                }
            },
            1);
        // Only what is harder than flesh counts, and metal no more than enamel.
        std::vector<float> sorted = bright;
        // nth_element reorders what it works on, which is why it gets a copy and not the grid.
        const auto part = [&](double share) {
            const auto place = sorted.begin() + std::ptrdiff_t(share * double(sorted.size() - 1));
            std::nth_element(sorted.begin(), place, sorted.end());
            return *place;
        };
        // Only the brightest 15 percent of the cells rise above 0. The distance of at least 1
        // keeps the division sound in a volume of even brightness.
        const float low = part(0.85), high = std::max(low + 1, part(0.998));
        // With low 300 and high 2300, a cell of 1300 becomes 0.5 and one of 5000 becomes 1.
        for (float& value : bright) value = std::clamp((value - low) / (high - low), 0.f, 1.f);
        m_slopes.resize(bright.size());
        // The outermost cells are left out, as they lack a neighbour on one side.
        for (int z = 1; z < m_size[2] - 1; ++z)
            for (int y = 1; y < m_size[1] - 1; ++y)
                for (int x = 1; x < m_size[0] - 1; ++x)
                    m_slopes[at(x, y, z)] = {bright[at(x + 1, y, z)] - bright[at(x - 1, y, z)],
                                             bright[at(x, y + 1, z)] - bright[at(x, y - 1, z)],
                                             bright[at(x, y, z + 1)] - bright[at(x, y, z - 1)]};
    }

    /// How much darker it gets along the normal.
    float Fall(const vec3f& mm, const vec3f& normal) const {
        const vec3f cell = (mm - m_first) * float(1 / Cell);
        const int x = int(cell.x), y = int(cell.y), z = int(cell.z);
        // Points beyond the volume add nothing, so a scan may reach out of it without being ruled
        // out.
        if (x < 0 || y < 0 || z < 0 || x >= m_size[0] || y >= m_size[1] || z >= m_size[2]) return 0;
        // The slope points to where it gets brighter. With a normal that points out of the tooth
        // the product is negative, so the sign is turned to make a good match count upwards.
        return -dot(m_slopes[x + std::size_t(m_size[0]) * (y + std::size_t(m_size[1]) * z)], normal);
    }
    vec3d Middle() const { return vec3d(m_first) + vec3d(m_size[0], m_size[1], m_size[2]) * (Cell / 2); }
    vec3d Extent() const { return vec3d(m_size[0], m_size[1], m_size[2]) * Cell; }

private:
    static constexpr double Cell = 1.6;  // mm

    vec3f m_first;
    std::array<int, 3> m_size{};
    std::vector<vec3f> m_slopes;
};

// Matrices are stored by rows with the shift in 3, 7 and 11. Adding there moves the result after
// all turning.
Matrix Shifted(Matrix m, const vec3d& by) {
    m[3] += by.x, m[7] += by.y, m[11] += by.z;
    return m;
}

// Scores compare only within one stage: TryEverywhere sums over the points of the rough sketch,
// Climb takes the mean over the fine one.
struct Guess {
    Matrix Place{};
    double Score = 0;
};

// Leaves them sorted with the best in front, so back() is the weakest one kept.
void KeepBest(std::vector<Guess>& guesses, std::size_t count) {
    count = std::min(count, guesses.size());
    std::partial_sort(guesses.begin(), guesses.begin() + std::ptrdiff_t(count), guesses.end(),
                      [](const Guess& a, const Guess& b) { return a.Score > b.Score; });
    guesses.resize(count);
}

/// A surface thinned out to what a quick look needs.
struct Sketch {
    std::vector<vec3f> Points, Normals;

    Sketch(const Surface& surface, std::size_t count) {
        // Rounded down, so somewhat more than count may remain: 6000 points with count 800 give
        // every 7th, which is 858.
        const std::size_t each = std::max<std::size_t>(1, surface.Points.size() / count);
        for (std::size_t i = 0; i < surface.Points.size(); i += each) {
            Points.emplace_back(surface.Points[i]);
            Normals.emplace_back(surface.Normals[i]);
        }
    }
    double Score(const Slopes& slopes, const Matrix& place) const {
        double sum = 0;
        for (std::size_t i = 0; i < Points.size(); ++i)
            sum += slopes.Fall(ml::registration::MovePoint(place, Points[i]),
                               ml::registration::MoveNormal(place, Normals[i]));
        return sum / double(Points.size());
    }
};

/// The best places of a turned sketch, wherever in the volume.
std::vector<Guess> TryEverywhere(const Sketch& sketch, const Slopes& slopes, const Matrix& turn) {
    // Turning the points once here leaves only an addition for each place tried in the inner loop.
    Sketch turned = sketch;
    for (vec3f& p : turned.Points) p = ml::registration::MovePoint(turn, p);
    for (vec3f& n : turned.Normals) n = ml::registration::MoveNormal(turn, n);
    // Two cells of the grid; Climb makes up for what lies between.
    constexpr double step = 3.2;
    std::vector<Guess> found;
    double worst = 0;
    // The scan's middle is sought in the inner 60 percent of each axis, for 160 mm within 48 mm of
    // the centre.
    const vec3d reach = slopes.Extent() * 0.3;
    for (double z = -reach.z; z <= reach.z; z += step) {
        for (double y = -reach.y; y <= reach.y; y += step) {
            for (double x = -reach.x; x <= reach.x; x += step) {
                const vec3d at = slopes.Middle() + vec3d(x, y, z);
                const vec3f shift(at);
                float sum = 0;
                for (std::size_t i = 0; i < turned.Points.size(); ++i)
                    sum += slopes.Fall(turned.Points[i] + shift, turned.Normals[i]);
                // The bar is 0 at first, so places where brightness doesn't fall along the normals
                // are never kept.
                if (sum <= worst) continue;
                found.push_back({Shifted(turn, at), double(sum)});
                // Three places stay for each turn. The fourth pushes out the weakest, and from
                // then on a place has to beat the last of the three.
                if (found.size() < 4) continue;
                KeepBest(found, 3);
                worst = found.back().Score;
            }
        }
    }
    return found;
}

/// Small steps and turns uphill.
void Climb(Guess& guess, const Sketch& sketch, const Slopes& slopes) {
    // The score from the rough sketch is a sum on another scale and can't be compared with those
    // below.
    guess.Score = sketch.Score(slopes, guess.Place);
    // Five sizes from 2 to about 0.31, used as mm for shifts and times 2.5 as degrees for turns,
    // so 5 down to about 0.76 degrees.
    for (double step = 2; step > 0.3; step /= 1.6) {
        for (int round = 0; round < 4; ++round) {
            const double before = guess.Score;
            for (int axis = 0; axis < 6; ++axis) {
                for (const double way : {step, -step}) {
                    vec3d along;
                    along[std::size_t(axis % 3)] = 1;
                    // The origin's image is the scan's middle, as the surface is centred. Turns
                    // are made about it; about the volume's own origin they would swing the scan
                    // away.
                    const vec3d here(guess.Place[3], guess.Place[7], guess.Place[11]);
                    const Matrix place =
                        axis < 3 ? Shifted(guess.Place, along * way)
                                 : Shifted(Then(Turn(along, 2.5 * way), Shifted(guess.Place, here * -1.)), here);
                    const double score = sketch.Score(slopes, place);
                    // A gain is taken at once, and the next try starts from there.
                    if (score > guess.Score) guess = {place, score};
                }
            }
            // No axis helped at this size, so another round would repeat the same tries.
            if (guess.Score == before) break;
        }
    }
}

/// Turns that lay the surface flat, which jaws are, either way up.
std::vector<Matrix> Turns(const Surface& surface) {
    // The direction in which it is thinnest, by the power method on what the others leave.
    double spread[3][3]{}, trace = 0;
    for (const vec3d& p : surface.Points) {
        for (std::size_t i = 0; i < 3; ++i)
            for (std::size_t j = 0; j < 3; ++j) spread[i][j] += p[i] * p[j];
        trace += length2(p);
    }
    vec3d thin(0.3, 0.5, 0.8);
    for (int i = 0; i < 200; ++i) {
        // Multiplying by trace minus spread makes the least spread the largest factor: spreads of
        // 10, 6 and 1 add up to 17 and give 7, 11 and 16. Repeating it turns the vector towards
        // the thinnest direction.
        vec3d next = thin * trace;
        for (std::size_t r = 0; r < 3; ++r)
            for (std::size_t c = 0; c < 3; ++c) next[r] -= spread[r][c] * thin[c];
        thin = normalized(next);
    }
    std::vector<Matrix> turns;
    // The thin direction has no sign, so which side is up stays open and both are tried.
    for (const vec3d& up : {vec3d(0, 0, 1), vec3d(0, 0, -1)}) {
        vec3d about = cross(thin, up);
        const double angle = std::atan2(length(about), dot(thin, up)) * 180 / M_PI;
        // Thin already lies along z and the cross product gives no axis. The angle is 0 or 180
        // then, and any axis across z will do.
        if (length(about) < 1e-9) about = {1, 0, 0};
        const Matrix flat = Turn(about, angle);
        // 36 yaws with 3 nods for both sides make 216 turns. The surface is laid flat first, then
        // turned about z, then tipped about x.
        for (int yaw = 0; yaw < 360; yaw += 10)
            for (const double nod : {-14., 0., 14.})
                turns.push_back(Then(Turn({1, 0, 0}, nod), Then(Turn({0, 0, 1}, yaw), flat)));
    }
    return turns;
}

/// The surface lies around the origin.
std::optional<Fit> Search(const Surface& surface, const Slopes& slopes, const TRawData& volume, Job& job) {
    const std::vector<Matrix> turns = Turns(surface);
    const Sketch rough(surface, 200), fine(surface, 800);
    // One slot for each turn, so the parallel work needs no lock.
    std::vector<std::vector<Guess>> each(turns.size());
    std::atomic<int> done = 0;
    const auto all = [&](std::size_t count, auto work) {
        ml::alg::parallel_for(
            long(count),
            [&](long i) {
                // After a cancel the remaining items are passed over, which leaves results
                // incomplete; FindSurface checks for it before it uses them.
                if (!job.IsCancelled()) work(std::size_t(i));
            },
            1);
    };
    all(turns.size(), [&](std::size_t i) {
        each[i] = TryEverywhere(rough, slopes, turns[i]);
        // This stage fills the first 80 percent of the progress. The counter is atomic because the
        // work runs in parallel.
        job.Report(0.8 * ++done / double(turns.size()));
    });
    std::vector<Guess> guesses;
    for (const std::vector<Guess>& some : each) guesses.insert(guesses.end(), some.begin(), some.end());
    KeepBest(guesses, 64);
    all(guesses.size(), [&](std::size_t i) { Climb(guesses[i], fine, slopes); });
    KeepBest(guesses, 16);
    std::vector<std::optional<Fit>> fits(guesses.size());
    all(guesses.size(), [&](std::size_t i) {
        // Side 1 takes the normals as pointing outwards; FindSurface turns them for its second
        // try. The wide reach of 3 mm catches what the coarse grid left, the second pass settles
        // it.
        fits[i] = Approach(surface, volume, guesses[i].Place, 1, 3);
        if (fits[i]) fits[i] = Approach(surface, volume, fits[i]->Move, 1, 1);
    });
    // Weighs how much of the surface fits against how closely. A share of 0.6 at 0.1 mm gives 3, a
    // share of 0.3 at 0.05 mm gives 2. The 0.1 keeps a tiny residual on few points from winning.
    const auto worth = [](const std::optional<Fit>& fit) { return fit ? fit->Share / (0.1 + fit->Residual) : 0; };
    const auto best =
        std::max_element(fits.begin(), fits.end(), [&](const auto& a, const auto& b) { return worth(a) < worth(b); });
    // Even the best must lie within Sure, since something always comes out on top.
    return best == fits.end() || !*best || (*best)->Residual > Sure ? std::nullopt : *best;
}

}  // namespace

Result<Fit> FindSurface(const ItemMesh& mesh, const TRawData& volume, Job& job) {
    Surface surface = Around(mesh, {}, 0);
    vec3d middle;
    for (const vec3d& p : surface.Points) middle += p / double(surface.Points.size());
    // Turns measures the spread about the origin and Climb turns about it, so both need the
    // surface centred.
    for (vec3d& p : surface.Points) p -= middle;
    const Slopes slopes(volume);
    std::optional<Fit> found = Search(surface, slopes, volume, job);
    if (!found && !job.IsCancelled()) {  // the triangles may be inside out
        for (vec3d& n : surface.Normals) n *= -1;
        found = Search(surface, slopes, volume, job);
    }
    // Asked before the missing result, so that a cancel isn't told as a scan that wasn't found.
    if (job.IsCancelled()) return Cancelled();
    if (!found) {
        return Fail(Failure::Kind::NoResult,
                    QCoreApplication::translate("ScanFit", "The scan wasn't found in the CT. Mark points on both.")
                        .toStdString());
    }
    // The move found is for the centred surface. A turn by 0 degrees is the identity; shifted by
    // minus the middle, it centres the mesh's own points before that move.
    return Fit{Then(found->Move, Shifted(Turn({1, 0, 0}, 0), middle * -1.)), found->Residual, found->Share, 0,
               found->Misshape};
}

}  // namespace scanfit
