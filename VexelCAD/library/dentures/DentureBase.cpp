/*
 * Builds the plate through MakeSurgicalGuide() and grows gum on it in a grid of signed distances.
 * AddGum() measures the base, the teeth, the same teeth moved down and the jaw on one grid, so
 * that one index means the same place in each volume. It joins them voxel by voxel, a minimum
 * uniting bodies and a maximum intersecting them, as values below 0 are inside. The surface at 0
 * then becomes the mesh. Failures while measuring gather in Distances::state, which has to be
 * checked before voxels are read.
 */
#include "VexelCAD/library/dentures/DentureBase.h"

#include <vtkImageData.h>
#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3d;
using ml::vec3f;
using xVolumeLibrary::Inside;

namespace dentures {

namespace {

constexpr double Spacing = 0.3;   ///< of the voxels in which the gum grows
constexpr float Rounding = 4;     ///< the radius of the hollows between gum and base
constexpr float TopSlope = 0.5f;  ///< by which the gum falls away from the necks

/// Signed distances to meshes, all on one grid.
class Distances {
public:
    // The volume of the first mesh lays down the grid that To() copies for the others. The count
    // of samples follows from the longest side with a margin at both ends: 70 mm gives 78 / 0.3,
    // about 260. The margins leave room for the surface that AddGum() moves outwards by Rounding.
    Distances(xPolyData* first, const double* bounds, float reach, Job& job) : m_job(job) {
        double longest = 0;
        for (int k = 0; k < 3; ++k) longest = std::max(longest, bounds[2 * k + 1] - bounds[2 * k] + 2. * Rounding);
        const std::array<float, 6> margins{Rounding, Rounding, Rounding, Rounding, Rounding, Rounding};
        Keep(xVolumeLibrary::MeshVolumeOffset(first, m_grid, reach, true, margins.data(),
                                              static_cast<int>(longest / Spacing), {}, job, bounds));
    }

    vtkImageData* First() { return m_grid; }
    vtkSmartPointer<vtkImageData> To(xPolyData* mesh, float reach) {
        auto volume = vtkSmartPointer<vtkImageData>::New();
        // After a failure the volume comes back without voxels, so callers look at `state` before
        // they ask for its scalars.
        if (!state) return volume;
        xVolumeLibrary::CopyVolume(m_grid, volume, false);
        Keep(xVolumeLibrary::MeshVolumeOffset(volume, nullptr, mesh, reach, true, {}, m_job));
        return volume;
    }

    Status state;

private:
    // Writes failures only, so a later success can't hide one. As To() measures nothing more after
    // a failure, the first error is the one that stays.
    void Keep(const Result<xVolumeLibrary::VolumeCap>& made) {
        if (!made) state = tl::unexpected(made.error());
    }
    Job& m_job;
    vtkNew<vtkImageData> m_grid;
};

// Holds for volumes of floats only, and the pointer is good only as long as the volume keeps its
// scalars.
float* Voxels(vtkImageData* volume) {
    return static_cast<float*>(volume->GetScalarPointer());
}

double LengthOf(const double* bounds) {
    return std::max({bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]});
}

/// Tells how high places are above the necks beside them. Between two teeth it goes over from one to the other.
class Necks {
public:
    explicit Necks(std::span<const Tooth> teeth) {
        for (const Tooth& tooth : teeth)
            if (!tooth.neck.empty())
                m_lines.push_back({tooth.neck, ml::rtree::points(tooth.neck), vec3f(normalized(tooth.up))});
    }
    // Takes the closest neck point of each tooth within 8 mm and averages the heights over them,
    // measured along each tooth's own way up. The weight falls with the fourth power of the
    // distance: necks 1 mm and 2 mm away weigh about 0.98 and 0.06. The 0.01 keeps it finite on
    // the neck itself.
    float Above(const vec3f& p) const {
        constexpr float Far = 8;
        float sum = 0, weights = 0;
        for (const Line& line : m_lines) {
            const auto near = line.tree.closest(p, Far * Far);
            if (near.id < 0) continue;
            const float weight = 1 / ((near.distance2 + 0.01f) * (near.distance2 + 0.01f));
            sum += weight * dot(p - line.points[near.id], line.up);
            weights += weight;
        }
        return weights > 0 ? sum / weights : Nowhere;
    }
    // Stands for places without a neck in reach. Being far above 0, it makes every maximum that it
    // enters count as outside.
    static constexpr float Nowhere = 100;

private:
    struct Line {
        Curve points;
        ml::rtree::points tree;
        vec3f up;
    };
    std::vector<Line> m_lines;
};

/// Each tooth of the list, whose points follow each other in the mesh, by its own height.
void MoveDown(xPolyData& mesh, std::span<const Tooth> teeth) {
    auto point = mesh.Points().begin();
    for (const Tooth& tooth : teeth) {
        const vec3f up(normalized(tooth.up));
        const auto height = [&up](const vec3f& p) { return dot(p, up); };
        const auto own = tooth.body->Points();
        // The lowest height less the highest is negative, so the tooth goes down by its whole
        // extent: one that reaches from 2 to 10 moves by -8, and its top comes to 2, where its
        // lower end was. Each body needs at least one point for this.
        const vec3f way = up * (height(std::ranges::min(own, {}, height)) - height(std::ranges::max(own, {}, height)));
        for (std::size_t i = 0; i < own.size(); ++i) *point++ += way;
    }
    mesh.PointsModified();
}

}  // namespace

Result<xPolyDataPtr> MakeBase(xPolyData* jaw, std::span<const Curve> outlines, const TDentureParams& shape, Job& job) {
    std::vector<GuideArea> areas;
    for (const Curve& outline : outlines) {
        GuideArea& area = areas.emplace_back(GuideArea{vtkSmartPointer<vtkPoints>::New()});
        for (const vec3f& p : outline) area.Outline->InsertNextPoint(p.data());
    }
    GuideRecipe recipe;
    recipe.Shape.Offset = shape.Offset;
    recipe.Shape.MaxThickness = shape.Thickness;
    recipe.Shape.PerimeterThickness = shape.PerimeterThickness;
    recipe.Shape.BorderSmoothness = 10;
    recipe.Shape.Margins.fill(4);
    // The longest side of the largest single outline counts, not that of all pieces together.
    double size = 0;
    for (const GuideArea& area : areas) size = std::max(size, LengthOf(area.Outline->GetBounds()));
    constexpr double Finest = 0.2;
    // Only ever lowers the number of samples, to one for each 0.2 mm: an outline 60 mm long gets
    // about 300 at most.
    recipe.Shape.Samples = std::min(recipe.Shape.Samples, static_cast<int>(size / Finest));
    return MakeSurgicalGuide(jaw, areas, recipe, job);
}

Result<xPolyDataPtr> AddGum(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                            Job& job) {
    std::vector<vtkPolyData*> bodies;
    double bounds[6];
    base->GetBounds(bounds);
    for (const Tooth& tooth : teeth) {
        bodies.push_back(tooth.body);
        for (const vec3f& p : tooth.neck)
            for (int k = 0; k < 3; ++k) {
                // Necks may stand outside the box of the base, and the gum has to find room in the
                // grid up to them.
                bounds[2 * k] = std::min<double>(bounds[2 * k], p[k]);
                bounds[2 * k + 1] = std::max<double>(bounds[2 * k + 1], p[k]);
            }
    }
    if (bodies.empty()) return Fail(Failure::Kind::BadInput, "There are no teeth that the gum could reach.");
    const xPolyDataPtr all = MakePolyData(), below = MakePolyData();
    ml::vtk::poly::concat(bodies, all.get(), false);
    // Gum also belongs where a long root would be, however far from the jaw the tooth stands.
    below->DeepCopy(all.get());
    MoveDown(*below, teeth);

    Distances distances(base, bounds, 1, job);
    const auto toTeeth = distances.To(all.get(), shape.GingivaThickness);
    const auto toRoots = distances.To(below.get(), shape.GingivaThickness);
    // The level used later on is Offset, so the distances have to reach beyond it; 1 mm is to
    // spare.
    const auto toJaw = distances.To(jaw, shape.Offset + 1);
    if (!distances.state) return tl::unexpected(distances.state.error());
    const ml::voxel::grid grid(distances.First());
    const float *const plate = Voxels(distances.First()), *const tooth = Voxels(toTeeth), *const root = Voxels(toRoots),
                       *const ground = Voxels(toJaw);

    const Necks necks(teeth);
    // Searching the necks is left out where both the tooth and its lowered copy are
    // GingivaThickness or more away. The last pass gives 0 or more there anyway, so no gum can
    // arise.
    std::vector<float> above(static_cast<std::size_t>(grid.count()), Necks::Nowhere);
    ml::alg::parallel_for(grid.count(), [&](long i) {
        if (std::min(tooth[i], root[i]) < shape.GingivaThickness) above[i] = necks.Above(grid.at(i));
    });
    // The plate and the teeth's lower ends, with a thin cover, hold the gum: it spans the hollows between them.
    vtkNew<vtkImageData> gum;
    xVolumeLibrary::CopyVolume(distances.First(), gum, false);
    float* const grown = Voxels(gum);
    ml::alg::parallel_for(grid.count(), [&](long i) {
        // Unites the plate with what is both within GingivaExtension of a tooth and below its
        // neck. With an extension of 0.2, a place 0.1 from the tooth and 1 under the neck gets
        // max(-0.1, -1) = -0.1 and is inside; 1 above the neck it gets 1 and is outside.
        grown[i] = std::min(plate[i], std::max(tooth[i] - shape.GingivaExtension, above[i]));
    });
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(gum, 0, surface.get(), Inside::Below);
    // Going out by Rounding and back by as much closes hollows: a gap between two parallel walls
    // stays filled if it is narrower than 8 mm. `surface` is used again for the outer surface,
    // from which `back` is measured.
    const auto outwards = distances.To(surface.get(), Rounding);
    if (!distances.state) return tl::unexpected(distances.state.error());
    xVolumeLibrary::MeshReconstruct(outwards, Rounding, surface.get(), Inside::Below);
    const auto back = distances.To(surface.get(), Rounding);
    if (!distances.state) return tl::unexpected(distances.state.error());

    const float* const spanned = Voxels(back);
    std::vector<float> fresh(static_cast<std::size_t>(grid.count()));
    // Keeps gum at least Offset away from the jaw: nearer than that, or within the jaw, Offset -
    // ground is above 0 and so outside.
    const auto clear = [&](long i) { grown[i] = std::max(grown[i], shape.Offset - ground[i]); };
    ml::alg::parallel_for(grid.count(), [&](long i) {
        // Away from the tooth the top of the gum sinks by half the distance: 2 mm beyond
        // GingivaExtension it lies 1 mm below the height of the neck.
        const float top = above[i] + TopSlope * std::max(0.f, tooth[i] - shape.GingivaExtension);
        // Gum has to meet all three limits: within the closed hollows, near a tooth or its lowered
        // copy, and below the top. `spanned` is measured from the outer surface, so -4.5 there
        // becomes -0.5, inside, and -3.5 becomes 0.5, outside.
        const float own = std::max({spanned[i] + Rounding, std::min(tooth[i], root[i]) - shape.GingivaThickness, top});
        grown[i] = std::min(plate[i], own);
        // Marks where the gum's value decides, also just outside of it. Voxels ruled by the plate
        // keep 0, and clear() leaves them alone.
        fresh[i] = own < plate[i] ? 1.f : 0.f;
        if (fresh[i] > 0) clear(i);
    });
    // A smoothness of 1.5 gives 3 passes, and below 0.25 there are none. Smoothing can bring gum
    // back towards the jaw, so the distance to that is enforced once more afterwards.
    if (const int passes = static_cast<int>(std::lround(2 * shape.GingivaSmoothness)); passes > 0) {
        xVolumeLibrary::SmoothVolume(gum, passes, fresh.data());
        ml::alg::parallel_for(grid.count(), [&](long i) {
            if (fresh[i] > 0) clear(i);
        });
    }
    xPolyDataPtr made = MakePolyData();
    if (const Status built =
            xVolumeLibrary::MeshVolumeReconstruct(made.get(), gum, 0, false, nullptr, false, Inside::Below, job);
        !built)
        return tl::unexpected(built.error());
    return made;
}

}  // namespace dentures
