#include "testing/phantom/head.h"

#include <tbb/parallel_for.h>

#include "testing/phantom/scan.h"
#include "testing/phantom/surface.h"
#include "testing/phantom/tissue.h"

namespace phantom {
namespace {

constexpr int kBlock = 8;

/// Calls `fill(tissue, at, index)` for every voxel, block by block on all cores.
template <class Fill>
void ForEachVoxel(const Anatomy& head, const Grid& grid, const Fill& fill) {
    const std::array<int, 3> blocks{(grid.size[0] + kBlock - 1) / kBlock, (grid.size[1] + kBlock - 1) / kBlock,
                                    (grid.size[2] + kBlock - 1) / kBlock};
    const Point s = grid.spacing;
    const double lean = 1 + std::abs(std::sin(grid.tilt * M_PI / 180));
    const double reach = Length({s[0], s[1] * lean, s[2]}) * kBlock / 2 * lean;
    tbb::parallel_for(0, blocks[0] * blocks[1] * blocks[2], [&](int n) {
        const int x = n % blocks[0] * kBlock, y = n / blocks[0] % blocks[1] * kBlock,
                  z = n / blocks[0] / blocks[1] * kBlock;
        const double half = (kBlock - 1) / 2.0;
        const Tissue tissue(head, grid.At(x + half, y + half, z + half), reach);
        for (int k = z; k < std::min(z + kBlock, grid.size[2]); ++k)
            for (int j = y; j < std::min(y + kBlock, grid.size[1]); ++j)
                for (int i = x; i < std::min(x + kBlock, grid.size[0]); ++i)
                    fill(tissue, grid.At(i, j, k), (static_cast<std::size_t>(k) * grid.size[1] + j) * grid.size[0] + i);
    });
}

}  // namespace

Point Grid::At(double i, double j, double k) const {
    const double x = (i - (size[0] - 1) / 2.0) * spacing[0], y = (j - (size[1] - 1) / 2.0) * spacing[1];
    const double z = (k - (size[2] - 1) / 2.0) * spacing[2];
    if (tilt == 0) return {centre[0] + x, centre[1] + y, centre[2] + z};
    const double angle = tilt * M_PI / 180;
    return {centre[0] + x, centre[1] + y * std::cos(angle), centre[2] + z - y * std::sin(angle)};
}

Head::Head(const HeadOptions& options) : m_anatomy(std::make_unique<Anatomy>(options)) {}
Head::~Head() = default;
Head::Head(Head&&) noexcept = default;
Head& Head::operator=(Head&&) noexcept = default;

const Truth& Head::Truth() const& {
    return m_anatomy->Truth();
}

Volume Head::Volume(const Grid& grid, const Scanner& scanner) const {
    phantom::Volume volume{grid, {}};
    volume.voxels.resize(static_cast<std::size_t>(grid.size[0]) * grid.size[1] * grid.size[2]);
    const double voxel = std::cbrt(grid.spacing[0] * grid.spacing[1] * grid.spacing[2]);
    const Artefacts artefacts(*m_anatomy, scanner);
    ForEachVoxel(*m_anatomy, grid, [&](const Tissue& tissue, Vec p, std::size_t n) {
        double value = tissue.IsEmpty() ? -1000 : tissue.Hounsfield(p, voxel);
        if (!artefacts.None()) value += artefacts.At(p, n);
        volume.voxels[n] = static_cast<std::int16_t>(std::lround(std::clamp(value, -1024.0, 8000.0)));
    });
    return volume;
}

Volume Head::Volume(std::array<int, 3> size, double spacing) const {
    Grid grid;
    grid.size = size;
    grid.spacing = {spacing, spacing, spacing};
    return Volume(grid);
}

std::vector<std::uint8_t> Head::Labels(const Grid& grid) const {
    std::vector<std::uint8_t> labels(static_cast<std::size_t>(grid.size[0]) * grid.size[1] * grid.size[2]);
    ForEachVoxel(*m_anatomy, grid, [&](const Tissue& tissue, Vec p, std::size_t n) { labels[n] = tissue.LabelAt(p); });
    return labels;
}

Mesh Head::Scan(const ScanOptions& options) const {
    return MakeScan(*m_anatomy, options);
}

Mesh Head::Tooth(int fdi, int triangles) const {
    const ToothShape* tooth = m_anatomy->Find(fdi);
    return tooth ? ToothSurface(*tooth, triangles) : Mesh{};
}

Mesh Head::Bone(Jaw jaw, int triangles) const {
    const Anatomy& head = *m_anatomy;
    Field field;
    if (jaw == Jaw::Lower)
        field.low = {-64, -12, -50}, field.high = {64, 100, 48};
    else
        field.low = {-74, -14, 4}, field.high = {74, 100, 62};
    field.near = [&](Vec centre, double reach) -> Distance {
        return [&head, jaw, near = head.Near(centre, reach + 1)](Vec p) {
            double d = jaw == Jaw::Lower ? head.LowerBone(p)
                                         : std::max({head.UpperBone(p), -head.Sinus(p), p.z - 60, p.y - 98});
            for (const ToothShape* tooth : near) d = std::max(d, .25 - tooth->Distance(p));
            return d;
        };
    };
    return Surface(field, triangles);
}

Mesh Head::Face(int triangles) const {
    Field field{{-90, -45, -70}, {90, 72, 125}, {}, {}};
    field.near = [this](Vec, double) { return [this](Vec p) { return m_anatomy->Skin(p); }; };
    Mesh mesh = Surface(field, triangles);
    RemoveIf(mesh, [](Vec p) { return p.y > 70 || p.z < -68 || p.z > 123; });
    return mesh;
}

}  // namespace phantom
