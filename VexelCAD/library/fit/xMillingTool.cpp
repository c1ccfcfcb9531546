#include "VexelCAD/library/fit/xMillingTool.h"

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <atomic>
#include <cmath>
#include <optional>
#include <set>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/interpolate.h"

using ml::vec3d;
using ml::vec3f;

namespace {

struct contact {
    vec3d point, normal;
};

/// Places on the surface about a step apart, with normals that turn evenly across its edges.
std::vector<contact> Spread(xPolyData* mesh, double step) {
    const xPolyDataPtr surface = MakePolyData();
    surface->ShallowCopy(mesh);
    surface->ComputeNormals(false);
    const auto points = surface->Points();
    const auto* const normals = reinterpret_cast<const vec3f*>(surface->GetPointNormalsPointer());
    std::vector<contact> contacts;
    std::set<std::array<int, 3>> taken;
    for (const auto& [a, b, c] : surface->Triangles()) {
        const vec3d p(points[a]), q(points[b]), r(points[c]);
        const double longest = std::max({length(q - p), length(r - q), length(p - r)});
        const int parts = std::max(1, static_cast<int>(std::ceil(longest / step)));
        for (int i = 0; i <= parts; ++i)
            for (int k = 0; i + k <= parts; ++k) {
                const double u = static_cast<double>(i) / parts, v = static_cast<double>(k) / parts, w = 1 - u - v;
                const vec3d at = p * w + q * u + r * v;
                const auto cell = [&](int axis) { return static_cast<int>(std::floor(at[axis] / (0.7 * step))); };
                if (!taken.insert({cell(0), cell(1), cell(2)}).second) continue;
                const vec3d up = vec3d(normals[a]) * w + vec3d(normals[b]) * u + vec3d(normals[c]) * v;
                if (length(up) > 1e-6) contacts.push_back({at, normalized(up)});
            }
    }
    return contacts;
}

/// The tool with its tip at the origin: a cylinder with a round rim, twice as long as its radius.
struct shape {
    double radius, rim;
    vec3d axis;

    /// Where the tip is when the tool touches a place from within.
    vec3d tip(const contact& c) const {
        vec3d across = c.normal - axis * dot(c.normal, axis);
        const double sideways = length(across);
        across = sideways > 1e-6 ? across / sideways : vec3d();
        return c.point - across * (radius - rim) - c.normal * rim - axis * rim;
    }
    double distance(const vec3d& p) const {
        const double height = dot(p, axis), away = length(p - axis * height);
        const double x = away - (radius - rim), y = std::abs(height - radius) - (radius - rim);
        return (x > 0 && y > 0 ? std::sqrt(x * x + y * y) : std::max(x, y)) - rim;
    }
    /// Tells quickly that a place isn't nearer than a distance. It may miss some.
    bool is_beyond(const vec3d& p, double distance) const {
        const double reach = distance + radius, height = dot(p, axis), along = std::abs(height - radius);
        if (reach <= 0 || along >= reach) return true;
        const double away2 = length2(p) - height * height;
        return (rim == radius ? away2 + along * along : away2) >= reach * reach;
    }
    /// The shortest way for the tool to reach a place; zero when it does.
    vec3d reach(const vec3d& p) const {
        const double beyond = distance(p);
        if (beyond <= 0) return {};
        const double height = dot(p, axis) - radius;
        const vec3d across = p - axis * dot(p, axis);
        const double away = length(across), x = std::max(away - (radius - rim), 0.),
                     y = std::max(std::abs(height) - (radius - rim), 0.);
        const vec3d side = away > 1e-9 ? across / away : vec3d();
        return (side * x + axis * std::copysign(y, height)) * (beyond / std::hypot(x, y));
    }
};

/// How a tool stands in the material around a surface.
class placer {
public:
    placer(const shape& tool, vtkImageData* around, double offset)
        : m_tool(tool),
          m_grid(around),
          m_values(static_cast<const float*>(around->GetScalarPointer())),
          m_offset(offset) {
        const auto add = [&](const vec3d& way) {
            // Above, the tool stands where its shaft comes from.
            if (dot(way, tool.axis) > 0.5 * length(way)) return;
            m_outline.push_back(-tool.tip({{}, normalized(way)}));
        };
        for (int x = -2; x <= 2; ++x)
            for (int y = -2; y <= 2; ++y)
                for (int z = -2; z <= 2; ++z)
                    if (std::max({std::abs(x), std::abs(y), std::abs(z)}) == 2) add(vec3d(x, y, z));
    }

    /// What the tool takes away beyond the surface; 0 where it has room. Above `most` nobody asks how much.
    double waste(const vec3d& tip, double most = 1e9) const {
        double sum = 0;
        for (const vec3d& p : m_outline) {
            const double out = ml::voxel::interpolate(m_grid, m_values, tip + p, Far) - m_offset - 0.02 * m_tool.radius;
            if (out > 0) sum += out * out;
            if (sum > most) break;
        }
        return sum;
    }
    /// Of all ways to reach the place one that wastes little. Nothing where the tool has room anyway.
    std::optional<vec3d> place(const contact& c) const {
        vec3d best = m_tool.tip(c);
        double least = waste(best);
        if (least < 1e-4 * m_tool.radius * m_tool.radius) return std::nullopt;
        for (double step = m_tool.radius / 2; step > m_tool.radius / 40; step /= 2)
            for (bool better = true; better;) {
                better = false;
                for (int way = 0; way < 6; ++way) {
                    vec3d next = best;
                    next[way / 2] += way % 2 ? step : -step;
                    next += m_tool.reach(c.point - next);  // so it rolls around the place
                    if (const double now = waste(next, 0.99 * least); now < 0.99 * least) {
                        least = now;
                        best = next;
                        better = true;
                    }
                }
            }
        return best;
    }

private:
    static constexpr double Far = 10;
    const shape& m_tool;
    ml::voxel::grid m_grid;
    const float* m_values;
    double m_offset;
    std::vector<vec3d> m_outline;  // places on the tool, from its tip
};

void Lower(float& value, float to) {
    const std::atomic_ref<float> shared(value);
    for (float now = shared.load(std::memory_order_relaxed);
         to < now && !shared.compare_exchange_weak(now, to, std::memory_order_relaxed);) {
    }
}

/// Lowers the voxels around a tool to their distance from it.
void Mill(const shape& tool, const vec3d& tip, const ml::voxel::grid& grid, float* values) {
    const vec3d middle = tip + tool.axis * tool.radius;
    const double reach = 1.5 * tool.radius;  // to the corners of a cylinder, and a little beyond a ball
    int low[3], high[3];
    for (int k = 0; k < 3; ++k) {
        const double at = middle[k] - grid.origin[k];
        low[k] = std::max(0, static_cast<int>(std::floor((at - reach) / grid.spacing[k])));
        high[k] = std::min(grid.size[k] - 1, static_cast<int>(std::ceil((at + reach) / grid.spacing[k])));
    }
    for (int z = low[2]; z <= high[2]; ++z)
        for (int y = low[1]; y <= high[1]; ++y)
            for (int x = low[0]; x <= high[0]; ++x) {
                float& value = values[grid.index(x, y, z)];
                const vec3d p = vec3d(grid.at(x, y, z)) - tip;
                if (tool.is_beyond(p, std::atomic_ref(value).load(std::memory_order_relaxed))) continue;
                Lower(value, static_cast<float>(tool.distance(p)));
            }
}

}  // namespace

Status xMillingTool::MakeRoom(vtkImageData* distances, vtkTransform* place, xPolyData* mesh, float offset, Job& job,
                              xPolyData* whole) const {
    if (!distances || distances->GetNumberOfPoints() == 0 || distances->GetScalarType() != VTK_FLOAT ||
        distances->GetNumberOfScalarComponents() != 1)
        return Fail(Failure::Kind::BadInput, "There is no volume of distances to mill.");
    if (!mesh || !mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no surface to mill along.");
    if (!(Diameter > 0) || !(Roundness >= 0 && Roundness <= 1) || !(length(Axis) > 0))
        return Fail(Failure::Kind::BadInput, "The milling tool has no valid shape.");

    const xPolyDataPtr surface = MakePolyData(), body = MakePolyData();  // in the volume's frame
    surface->DeepCopy(mesh);
    body->DeepCopy(whole ? whole : mesh);
    shape tool{Diameter / 2., Diameter / 2. * Roundness, normalized(Axis)};
    if (place) {
        surface->TransformPoints(place, true);
        body->TransformPoints(place, true);
        vtkNew<vtkTransform> back;
        back->SetMatrix(place->GetMatrix());
        back->Inverse();
        tool.axis = normalized(vec3d(back->TransformDoubleVector(tool.axis.data())));
    }
    const auto wide = static_cast<float>(2 * tool.radius + std::abs(offset));
    vtkNew<vtkImageData> around;
    const int samples = std::clamp(xVolumeLibrary::EstimateVolumeSamples(body.get(), tool.radius / 6), 40, 300);
    // Farther out than its radius a tool wastes so much that the exact distance doesn't matter.
    const auto filled = xVolumeLibrary::MeshVolumeOffset(body.get(), around, wide / 2, true, wide, samples, {}, job);
    if (!filled) return tl::unexpected(filled.error());

    const placer places(tool, around, offset);
    // What lies closer together than the voxels leaves no trace in them.
    const double* const voxel = distances->GetSpacing();
    const double step = std::max(tool.radius / 6, std::min({voxel[0], voxel[1], voxel[2], tool.radius / 2}));
    std::vector<contact> contacts = Spread(surface.get(), step);
    std::erase_if(contacts, [&](const contact& c) { return dot(c.normal, tool.axis) > 0.05; });
    vtkNew<vtkImageData> milled;
    milled->DeepCopy(distances);
    const ml::voxel::grid grid(milled);
    auto* const values = static_cast<float*>(milled->GetScalarPointer());
    ml::alg::parallel_for(
        static_cast<long>(contacts.size()),
        [&](long i) {
            if (job.IsCancelled()) return;
            contact& c = contacts[i];
            c.point += c.normal * static_cast<double>(offset);
            if (const auto tip = places.place(c)) Mill(tool, *tip, grid, values);
        },
        8);
    if (job.IsCancelled()) return Cancelled();
    distances->ShallowCopy(milled);
    return {};
}
