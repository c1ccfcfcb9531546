/*
 * Turns a CT into closed bone surfaces by marking voxels. Prepare resamples the images, and
 * Segmentation marks what lies between the thresholds; Part or Edit then shares this out between
 * bone and other matter with a Flood that starts at the seeds. TakePieces gathers connected voxels
 * of one mark, and MakeSurface meshes one such piece. The marks are the state that all these steps
 * share and change, so their order matters: a voxel that was gathered once can't be gathered
 * again.
 */
#include "VexelCAD/library/grafts/SegmentBone.h"

#include <vtkImageData.h>
#include <vtkImageReslice.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3d;
using ml::vec3f;

namespace {

using Voxels = std::vector<int>;
// Nothing lies outside the thresholds. Bright lies between them and belongs to nobody yet, which
// makes it the only mark that a flood may change. Bone and Other are the two sides, and Taken has
// been visited by TakePieces, also when its piece was too small to keep.
enum Mark : unsigned char { Nothing, Bright, Bone, Other, Taken };

/// With a dark rim, so that surfaces are closed where the images end, and with no more voxels than the memory holds.
vtkSmartPointer<vtkImageData> Prepare(vtkImageData* ct) {
    constexpr double Most = 6e7;
    constexpr int Dark = -32768;
    const ml::voxel::grid g(ct);
    // The edge of a cube voxel with which the volume would hold just the allowed number. As no
    // axis gets finer than this, the count stays within it, apart from the rim. For 800 x 800 x
    // 600 voxels of 0.2 mm it is about 0.37 mm, so all three axes are coarsened.
    const double side = std::cbrt(static_cast<double>(g.count()) * g.spacing.x * g.spacing.y * g.spacing.z / Most);
    double spacing[3], origin[3];
    int extent[6];
    for (int k = 0; k < 3; ++k) {
        spacing[k] = std::max(g.spacing[k], side);
        origin[k] = g.origin[k];
        // One layer before the first voxel and at least one after the last lie outside the CT and
        // get the dark background. With 100 voxels at unchanged spacing the indices run from -1 to
        // 101, and 100 and 101 are dark. The walks over neighbours don't check bounds and rely on
        // this rim.
        extent[2 * k] = -1;
        extent[2 * k + 1] = static_cast<int>((g.size[k] - 1) * g.spacing[k] / spacing[k]) + 2;
    }
    vtkNew<vtkImageReslice> reslice;
    reslice->SetInputData(ct);
    reslice->SetInterpolationModeToLinear();
    reslice->SetOutputScalarType(VTK_SHORT);
    reslice->SetBackgroundLevel(Dark);
    reslice->SetOutputSpacing(spacing);
    reslice->SetOutputOrigin(origin);
    reslice->SetOutputExtent(extent);
    reslice->Update();
    // The smart pointer keeps the output alive when the filter goes at the end of the function.
    vtkSmartPointer<vtkImageData> image = reslice->GetOutput();
    double first[3];
    image->GetPoint(0, first);
    // Indices are shifted to begin at 0, as the index arithmetic on the grid expects. The origin
    // moves to the first voxel in return, so the image stays in place; that point has to be read
    // before the extent changes.
    image->SetExtent(0, extent[1] + 1, 0, extent[3] + 1, 0, extent[5] + 1);
    image->SetOrigin(first);
    return image;
}

class Segmentation {
public:
    // The values, the window and the job aren't copied, so the image and both of these must
    // outlive the object.
    Segmentation(vtkImageData* image, const BoneWindow& window, Job& job)
        : m_grid(image),
          m_values(static_cast<const short*>(image->GetScalarPointer())),
          m_window(window),
          m_job(job),
          m_marks(static_cast<std::size_t>(m_grid.count())),
          m_steps{1,
                  -1,
                  m_grid.size[0],
                  -m_grid.size[0],
                  m_grid.size[0] * m_grid.size[1],
                  -m_grid.size[0] * m_grid.size[1]} {
        ml::alg::parallel_for(m_grid.count(), [&](long i) {
            m_marks[i] =
                m_values[i] >= window.BoneThresholdLower && m_values[i] <= window.BoneThresholdUpper ? Bright : Nothing;
        });
    }

    /// Gives what is bright to the nearest seeds, on ways through it that are long where it is thin. False when none
    /// marks bone.
    bool Part(const std::vector<BoneSeed>& seeds) {
        Flood flood(*this);
        bool found = false;
        for (const BoneSeed& seed : seeds)
            EachIn(seed, seed.radius, [&](int i) {
                if (m_marks[i] != Bright) return;
                // All seeds start at cost 0. Where two of them overlap, the one added first keeps
                // the voxel, since the second no longer finds it bright.
                flood.Add(i, seed.bone ? Bone : Other, 0);
                found = found || seed.bone;
            });
        flood.Run();
        return found;
    }

    /// Keeps a bone as it is, except for what is bright near seeds of the other kind.
    void Edit(vtkImageData* image, xPolyData& bone, const std::vector<BoneSeed>& seeds, float reach) {
        std::vector<unsigned char> inside(m_marks.size());
        xVolumeLibrary::VolumeSignLUT(image, &bone, inside.data());
        // After this no voxel is bright, so the flood below can't go beyond what the seeds open
        // again.
        ml::alg::parallel_for(m_grid.count(), [&](long i) {
            if (m_marks[i] == Bright) m_marks[i] = inside[i] ? Bone : Other;
        });
        Voxels open;
        for (const BoneSeed& seed : seeds)
            EachIn(seed, std::max(reach, seed.radius), [&](int i) {
                const auto now = static_cast<Mark>(m_marks[i]);
                // A seed opens only what it could change: one for bone opens other matter, one for
                // other matter opens bone, and a free one opens both. An opened voxel is bright
                // and fails this test for the next seed, so it gets into the list once.
                if (seed.bone == BoneSeed::Free ? now != Bone && now != Other : now != (seed.bone ? Other : Bone))
                    return;
                m_marks[i] = Bright;
                open.push_back(i);
            });
        // The depths are measured here, over all that isn't Nothing. The borders between bone and
        // other matter therefore don't count as thin places.
        Flood flood(*this);
        for (const BoneSeed& seed : seeds)
            if (seed.bone != BoneSeed::Free)
                EachIn(seed, seed.radius, [&](int i) {
                    if (m_marks[i] == Bright) flood.Add(i, seed.bone ? Bone : Other, 0);
                });
        // The untouched surroundings flow back into the opened region from its edge. They pay the
        // usual cost of the voxel they enter, while seeds start at 0 and so have a lead. The marks
        // don't change until Run, so only settled neighbours are seen here.
        for (const int i : open)
            for (const int step : m_steps)
                if (const auto beside = static_cast<Mark>(m_marks[i + step]); beside == Bone || beside == Other)
                    flood.Add(i, beside, flood.GetCost(i));
        flood.Run();
    }

    /// Those that hang together, the largest first, without specks.
    std::vector<Voxels> TakePieces(Mark mark, int most) {
        // With voxels of 0.3 mm, which are 0.027 mm³ each, 5 mm³ means that pieces under 186
        // voxels are dropped.
        const double smallest = m_window.AutomaticProcessing ? 80 : 5;  // mm³
        const double size = m_grid.spacing.x * m_grid.spacing.y * m_grid.spacing.z;
        std::vector<Voxels> pieces;
        for (int i = 0; i < static_cast<int>(m_grid.count()) && !m_job.IsCancelled(); ++i) {
            if (m_marks[i] != mark) continue;
            // The piece is also the queue of the search. Voxels are marked as taken when they are
            // appended, not when they are visited, or they would get in several times.
            Voxels piece{i};
            m_marks[i] = Taken;
            for (std::size_t k = 0; k < piece.size(); ++k)
                for (const int step : m_steps)
                    if (const int next = piece[k] + step; m_marks[next] == mark) {
                        m_marks[next] = Taken;
                        piece.push_back(next);
                    }
            if (static_cast<double>(piece.size()) * size < smallest) continue;
            pieces.push_back(std::move(piece));
            // Sorting after each find lets the smallest be dropped at once, so no more than the
            // wanted number is held in memory. Among equal sizes the one found first stays ahead.
            std::ranges::stable_sort(pieces, std::greater(), &Voxels::size);
            if (static_cast<int>(pieces.size()) > most) pieces.pop_back();
        }
        return pieces;
    }

    Result<xPolyDataPtr> MakeSurface(const Voxels& piece) const {
        constexpr float Limit = 1000;  // less makes terraces of thick slices
        int low[3]{m_grid.size[0], m_grid.size[1], m_grid.size[2]}, high[3]{};
        for (const int i : piece)
            for (int k = 0; k < 3; ++k) {
                const int at = Place(i, k);
                low[k] = std::min(low[k], at), high[k] = std::max(high[k], at);
            }
        vtkNew<vtkImageData> body;
        // The box has one more layer on each side, so the surface can close around the piece. A
        // piece from 10 to 19 gets 12 voxels, and index 10 of the image becomes 1 in the box. The
        // rim of the image makes sure that the layer before it exists.
        body->SetDimensions(high[0] - low[0] + 3, high[1] - low[1] + 3, high[2] - low[2] + 3);
        body->SetSpacing(m_grid.spacing.data());
        body->SetOrigin(vec3d(m_grid.at(low[0] - 1, low[1] - 1, low[2] - 1)).data());
        body->AllocateScalars(VTK_FLOAT, 1);
        auto* const values = static_cast<float*>(body->GetScalarPointer());
        const ml::voxel::grid own(body);
        const auto inBody = [&](int i) {
            return static_cast<int>(
                own.index(Place(i, 0) - low[0] + 1, Place(i, 1) - low[1] + 1, Place(i, 2) - low[2] + 1));
        };
        // Beside the bone the surface runs where the CT has the threshold, elsewhere between the voxels.
        ml::alg::parallel_for(own.count(), [&](long i) {
            const long x = i % own.size[0], y = i / own.size[0] % own.size[1], z = i / own.size[0] / own.size[1];
            const float value = m_values[m_grid.index(
                static_cast<int>(x) + low[0] - 1, static_cast<int>(y) + low[1] - 1, static_cast<int>(z) + low[2] - 1)];
            // Other matter at or above the lower threshold gets the full negative value, or the
            // surface would take it in. With a threshold of 300, a voxel of 250 gives -50, one of
            // -900 is limited to -1000, and one of 700 outside the piece gives -1000 too.
            values[i] = value < m_window.BoneThresholdLower
                            ? std::clamp(value - m_window.BoneThresholdLower, -Limit, -1.f)
                            : -Limit;
        });
        // Filled in a plain loop, since neighbouring bits share a byte and threads would overwrite
        // each other's.
        std::vector<bool> inside(own.count());
        for (const int i : piece) {
            const int at = inBody(i);
            inside[at] = true;
            // At least 1, so that a voxel exactly on the threshold is still inside. A voxel of 350
            // beside one of 250 gives 50 and -50 at a threshold of 300, which puts the surface
            // midway.
            values[at] = std::clamp(m_values[i] - m_window.BoneThresholdLower, 1.f, Limit);
        }
        if (m_window.BoneFilling) {
            // This has to come first: it adds to the body, and the walls it closes can shut off
            // hollows that Fill then finds.
            if (m_window.AutomaticProcessing) FillSpongy(own, inside, low, values);
            Fill(own, inside, values, Limit);
        }
        xPolyDataPtr surface = MakePolyData();
        if (const Status made = xVolumeLibrary::MeshVolumeReconstruct(surface.get(), body, 0, true, nullptr, true,
                                                                      xVolumeLibrary::Inside::Above, m_job);
            !made)
            return tl::unexpected(made.error());
        return surface;
    }

private:
    /// Spreads marks through what is bright.
    class Flood {
    public:
        explicit Flood(Segmentation& own) : m_own(own), m_depths(own.Depths()) {}

        // Cost falls with the square of the depth: 64 at depth 1, 19 at 2, 10 at 3 and 4 from 8
        // on. Floods thus run quickly through thick bone and meet at thin bridges. The depth must
        // not be 0, so this may be asked only for voxels that aren't Nothing.
        int GetCost(int voxel) const { return Plain + Thin / (m_depths[voxel] * m_depths[voxel]); }
        void Add(int voxel, Mark mark, int cost) {
            // The buckets form a ring, one for each cost from 0 to 64. In turn 10 a cost of 64
            // goes to bucket 74 % 65 = 9, the last to come round, so no step is handled too early.
            // Cost 0 means the current turn and is meant for before Run.
            m_ahead[(m_turn + cost) % m_ahead.size()].push_back({voxel, mark});
            ++m_left;
        }
        void Run() {
            for (; m_left > 0 && !m_own.m_job.IsCancelled(); ++m_turn) {
                // The bucket is emptied as it is taken, because it is used again 65 turns later.
                const std::vector<Step> now = std::exchange(m_ahead[m_turn % m_ahead.size()], {});
                m_left -= std::ssize(now);
                for (const auto& [voxel, mark] : now) {
                    // A voxel can wait in several buckets, once for each neighbour that reached
                    // it. The cheapest way arrives first and marks it; the later ones end here.
                    if (m_own.m_marks[voxel] != Bright) continue;
                    m_own.m_marks[voxel] = mark;
                    for (const int step : m_own.m_steps)
                        if (const int next = voxel + step; m_own.m_marks[next] == Bright)
                            Add(next, mark, GetCost(next));
                }
            }
        }

    private:
        struct Step {
            int voxel;
            Mark mark;
        };
        static constexpr int Plain = 4, Thin = 60;
        Segmentation& m_own;
        const std::vector<unsigned char> m_depths;
        std::array<std::vector<Step>, Plain + Thin + 1> m_ahead;  // by how far they are, in turns
        std::size_t m_turn = 0;
        // Counts waiting steps, also those that will turn out to be too late. Empty buckets are
        // passed over until it reaches 0.
        long m_left = 0;
    };

    int Place(int i, int axis) const {
        return axis == 0   ? i % m_grid.size[0]
               : axis == 1 ? i / m_grid.size[0] % m_grid.size[1]
                           : i / m_grid.size[0] / m_grid.size[1];
    }

    /// How many steps each bright voxel is from the nearest other one, up to 255.
    std::vector<unsigned char> Depths() const {
        std::vector<unsigned char> depths(m_marks.size());
        Voxels front;
        // A search in breadth from the edge inwards, so the first depth a voxel gets is its
        // smallest. Neighbours are looked up only for marked voxels, which the rim never holds.
        for (int i = 0; i < static_cast<int>(m_marks.size()); ++i)
            if (m_marks[i] != Nothing &&
                std::ranges::any_of(m_steps, [&](int step) { return m_marks[i + step] == Nothing; }))
                depths[i] = 1, front.push_back(i);
        for (std::size_t k = 0; k < front.size(); ++k)
            for (const int step : m_steps) {
                const int next = front[k] + step;
                if (m_marks[next] == Nothing || depths[next]) continue;
                // Without the limit a depth of 256 would become 0 in a byte, which means "not
                // reached" here and can't be divided by.
                depths[next] = static_cast<unsigned char>(std::min(depths[front[k]] + 1, 255));
                front.push_back(next);
            }
        return depths;
    }

    template <class Visit>
    void EachIn(const BoneSeed& seed, float radius, Visit&& visit) const {
        int low[3], high[3];
        for (int k = 0; k < 3; ++k) {
            const double at = (seed.place[k] - m_grid.origin[k]) / m_grid.spacing[k],
                         reach = radius / m_grid.spacing[k];
            // The box is cut to the image, and a seed far outside leaves it empty, so nothing is
            // visited. The distance test below then takes the ball out of the box.
            low[k] = std::max(0, static_cast<int>(std::lround(at - reach)));
            high[k] = std::min(m_grid.size[k] - 1, static_cast<int>(std::lround(at + reach)));
        }
        for (int z = low[2]; z <= high[2]; ++z)
            for (int y = low[1]; y <= high[1]; ++y)
                for (int x = low[0]; x <= high[0]; ++x)
                    if (length(m_grid.at(x, y, z) - seed.place) <= radius)
                        visit(static_cast<int>(m_grid.index(x, y, z)));
    }

    /// Makes the marrow between the struts of spongy bone a part of it: whatever has bone on nearly all sides, and
    /// isn't air.
    void FillSpongy(const ml::voxel::grid& own, std::vector<bool>& inside, const int* low, float* values) const {
        constexpr double Side = 1;  // mm, of the cells in which it is looked for
        constexpr int Reach = 5;    // cells
        constexpr short Air = -300;
        const auto cell = [&](long at, int axis) {
            // Shifted by the reach, so that a look of five cells in any direction stays within the
            // grid. With a spacing of 0.3 mm, voxel 12 lies at 3.6 mm and falls into cell 3 + 5 =
            // 8. Where slices are thicker than a cell, each slice is a cell, or empty layers would
            // lie between them.
            return static_cast<int>(static_cast<double>(at) * own.spacing[axis] / std::max(Side, own.spacing[axis])) +
                   Reach;
        };
        const ml::voxel::grid cells(
            {cell(own.size[0], 0) + Reach + 1, cell(own.size[1], 1) + Reach + 1, cell(own.size[2], 2) + Reach + 1}, {},
            {1, 1, 1});
        const auto cellOf = [&](long i) {
            return cells.index(cell(i % own.size[0], 0), cell(i / own.size[0] % own.size[1], 1),
                               cell(i / own.size[0] / own.size[1], 2));
        };
        std::vector<unsigned char> solid(cells.count()), within = solid;
        for (long i = 0; i < own.count(); ++i)
            if (inside[i]) solid[cellOf(i)] = 1;
        const auto isClosed = [&](long at) {
            // Looks along the 26 directions to neighbouring cells; the middle one has a step of 0
            // and is passed over. One direction without bone within five cells is enough to count
            // as open.
            for (int side = 0; side < 27; ++side) {
                const long step = cells.index(side % 3 - 1, side / 3 % 3 - 1, side / 9 - 1);
                int way = 1;
                while (step != 0 && way <= Reach && !solid[at + way * step]) ++way;
                if (way > Reach) return false;
            }
            return true;
        };
        ml::alg::parallel_for(
            cells.size[2] - 2L * Reach,
            [&](long layer) {
                for (int y = Reach; y < cells.size[1] - Reach; ++y)
                    for (int x = Reach; x < cells.size[0] - Reach; ++x) {
                        const long at = cells.index(x, y, static_cast<int>(layer) + Reach);
                        // Each layer writes only its own bytes and reads only the solid cells,
                        // which no longer change, so the layers can run in parallel.
                        within[at] = isClosed(at);
                    }
            },
            1);
        for (long i = 0; i < own.count(); ++i) {
            if (inside[i] || !within[cellOf(i)]) continue;
            const long x = i % own.size[0], y = i / own.size[0] % own.size[1], z = i / own.size[0] / own.size[1];
            const short value = m_values[m_grid.index(
                static_cast<int>(x) + low[0] - 1, static_cast<int>(y) + low[1] - 1, static_cast<int>(z) + low[2] - 1)];
            // A value between the thresholds that isn't in the piece belongs to another one, which
            // must not be swallowed.
            const bool isOtherBone = value >= m_window.BoneThresholdLower && value <= m_window.BoneThresholdUpper;
            if (value < Air || isOtherBone) continue;
            inside[i] = true;
            // The value was negative as for all voxels outside, and turning the sign puts it
            // inside by the same amount: -50 becomes 50. No surface is left between it and the
            // bone around it.
            values[i] = -values[i];
        }
    }

    /// Everything that can't be reached from beside the body.
    static void Fill(const ml::voxel::grid& g, const std::vector<bool>& inside, float* values, float value) {
        std::vector<bool> reached(inside.size());
        // The search starts in a corner, which lies in the empty layer around the piece. That
        // layer is connected, so the search gets around the whole body.
        Voxels front{0};
        reached[0] = true;
        for (std::size_t k = 0; k < front.size(); ++k) {
            const int i = front[k], x = i % g.size[0], y = i / g.size[0] % g.size[1], z = i / g.size[0] / g.size[1];
            // The outermost layer is walked too, so here each step needs its check of the bounds;
            // without it a step in x would wrap into the next row.
            const auto go = [&](bool may, int next) {
                if (!may || inside[next] || reached[next]) return;
                reached[next] = true;
                front.push_back(next);
            };
            const int row = g.size[0], slice = g.size[0] * g.size[1];
            go(x > 0, i - 1), go(x + 1 < g.size[0], i + 1);
            go(y > 0, i - row), go(y + 1 < g.size[1], i + row);
            go(z > 0, i - slice), go(z + 1 < g.size[2], i + slice);
        }
        for (std::size_t i = 0; i < inside.size(); ++i)
            if (!inside[i] && !reached[i]) values[i] = value;
    }

    // Declared before the marks and the steps, because both are computed from it in the
    // constructor and members are set up in the order of their declaration.
    const ml::voxel::grid m_grid;
    const short* const m_values;
    const BoneWindow& m_window;
    Job& m_job;
    std::vector<unsigned char> m_marks;
    const std::array<int, 6> m_steps;  ///< to the neighbours; those in the rim are never bright
};

}  // namespace

Result<std::vector<xPolyDataPtr>> SegmentBone(vtkImageData* ct, const BoneWindow& window,
                                              const std::vector<BoneSeed>& seeds, Job& job) {
    if (!ct || ct->GetNumberOfPoints() == 0) return Fail(Failure::Kind::NotFound, "There is no CT.");
    const auto image = Prepare(ct);
    Segmentation segmentation(image, window, job);
    const int most = std::max(window.MaximalNumberOfObjects, 1);
    std::vector<Voxels> pieces;
    if (seeds.empty()) {
        pieces = segmentation.TakePieces(Bright, most);
    } else {
        const bool marked = segmentation.Part(seeds);
        // Failing to hit bone is an error only if a seed was meant to. With seeds for other matter
        // alone, the pieces are taken from what their flood left bright.
        if (!marked && std::ranges::any_of(seeds, [](const BoneSeed& seed) { return seed.bone != 0; }))
            return Fail(Failure::Kind::BadInput,
                        "The seeds for bone lie where there is none between these thresholds.");
        // With a marked bone its largest piece comes first in the result, even if other pieces are
        // larger. A maximum of 3 then gives this one and up to two of the rest.
        pieces = segmentation.TakePieces(marked ? Bone : Bright, marked ? 1 : most);
        if (marked && most > 1)
            for (Voxels& piece : segmentation.TakePieces(Other, most - 1)) pieces.push_back(std::move(piece));
    }
    // Asked before the check for no pieces: a cancelled search returns early with whatever it had,
    // and that must not pass for a result.
    if (job.IsCancelled()) return Cancelled();
    if (pieces.empty()) return Fail(Failure::Kind::NoResult, "No bone lies between these thresholds.");
    std::vector<xPolyDataPtr> bones;
    for (const Voxels& piece : pieces) {
        auto surface = segmentation.MakeSurface(piece);
        if (!surface) return tl::unexpected(surface.error());
        bones.push_back(std::move(*surface));
    }
    return bones;
}

Result<xPolyDataPtr> EditBone(vtkImageData* ct, const BoneWindow& window, xPolyData& bone,
                              const std::vector<BoneSeed>& seeds, float reach, Job& job) {
    if (!ct || ct->GetNumberOfPoints() == 0) return Fail(Failure::Kind::NotFound, "There is no CT.");
    const auto image = Prepare(ct);
    Segmentation segmentation(image, window, job);
    segmentation.Edit(image, bone, seeds, reach);
    // Only the largest piece is kept, so a part that the seeds cut off from the bone goes as well.
    const std::vector<Voxels> pieces = segmentation.TakePieces(Bone, 1);
    if (job.IsCancelled()) return Cancelled();
    if (pieces.empty()) return Fail(Failure::Kind::NoResult, "Nothing of the bone would be left.");
    return segmentation.MakeSurface(pieces.front());
}
