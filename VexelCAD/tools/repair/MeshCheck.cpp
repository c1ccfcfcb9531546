#include "VexelCAD/tools/repair/MeshCheck.h"

#include <QObject>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/tools/cutting/FillRims.h"

using ml::vec3d;

namespace {

constexpr double SmallHole = 1.5;                      ///< mm around
constexpr double Crease = 2.95;                        ///< radians between the normals of neighbours
constexpr double Spike = 0.25 * 2 * std::numbers::pi;  ///< what the triangles around a point leave out

void MakeUnique(std::vector<int>& ids) {
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
}

vec3d Normal(xPolyData* mesh, int triangle) {
    const auto points = mesh->Points();
    const ml::triangle_ids& t = mesh->Triangles()[triangle];
    const vec3d a(points[t[0]]);
    return cross(vec3d(points[t[1]]) - a, vec3d(points[t[2]]) - a);
}

bool RunAlike(const ml::triangle_ids& t, const ml::triangle_ids& other) {
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k)
            if (t[i] == other[k] && t[(i + 1) % 3] == other[(k + 1) % 3]) return true;
    return false;
}

/// In each connected piece the triangles that face the other way than most of its surface.
std::vector<int> FindInverted(xPolyData* mesh) {
    const auto across = mesh->polygon_half_edges();
    const auto triangles = mesh->Triangles();
    std::vector<signed char> side(triangles.size(), -1);
    std::vector<int> inverted;
    for (std::size_t seed = 0; seed < triangles.size(); ++seed) {
        if (side[seed] >= 0) continue;
        side[seed] = 0;
        std::vector<int> piece{static_cast<int>(seed)};
        double areas[2]{};
        for (std::size_t i = 0; i < piece.size(); ++i) {
            const int t = piece[i];
            areas[side[t]] += length(Normal(mesh, t));
            for (const int next : (*across)[t])
                if (next >= 0 && side[next] < 0) {
                    side[next] = static_cast<signed char>(RunAlike(triangles[t], triangles[next]) ? !side[t] : side[t]);
                    piece.push_back(next);
                }
        }
        const int smaller = areas[1] <= areas[0];
        for (const int t : piece)
            if (side[t] == smaller) inverted.push_back(t);
    }
    std::ranges::sort(inverted);
    return inverted;
}

std::vector<int> FindCreased(xPolyData* mesh) {
    const auto across = mesh->polygon_half_edges();
    std::vector<int> creased;
    for (int t = 0; t < static_cast<int>(mesh->Triangles().size()); ++t)
        for (const int next : (*across)[t]) {
            if (next <= t || RunAlike(mesh->Triangles()[t], mesh->Triangles()[next])) continue;
            const vec3d a = Normal(mesh, t), b = Normal(mesh, next);
            if (dot(a, b) < std::cos(Crease) * length(a) * length(b)) creased.insert(creased.end(), {t, next});
        }
    MakeUnique(creased);
    return creased;
}

/// Triangles that pass through others. Looks at a few thousand at a time, so that a cancel takes effect.
std::vector<int> FindCrossing(xPolyData* mesh, Job& job) {
    const auto tree = mesh->polygon_tree();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<char> crosses(triangles.size(), 0);
    constexpr long Portion = 1 << 15;
    for (long begin = 0; begin < std::ssize(triangles) && !job.IsCancelled(); begin += Portion)
        ml::alg::parallel_for(
            std::min(Portion, std::ssize(triangles) - begin),
            [&](long i) {
                const auto t = static_cast<int>(begin + i);
                ml::box3f box;
                for (const long long p : triangles[t]) box.add(points[p]);
                for (const int other : tree->overlapping(box))
                    if (other > t && ml::csg::triangles_cross(points, triangles[t], triangles[other]))
                        for (const int crossing : {t, other})
                            std::atomic_ref(crosses[crossing]).store(1, std::memory_order_relaxed);
            },
            64);
    std::vector<int> found;
    for (std::size_t t = 0; t < crosses.size(); ++t)
        if (crosses[t]) found.push_back(static_cast<int>(t));
    return found;
}

std::vector<int> FindSpikes(xPolyData* mesh, const ml::topology::id_lists& rims) {
    const auto around = mesh->point_poly_connectivity();
    const auto points = mesh->Points();
    std::vector<char> border(points.size(), 0);
    for (const int p : rims.ids) border[p] = 1;
    std::vector<int> spikes;
    for (int p = 0; p < static_cast<int>(points.size()); ++p) {
        if (border[p] || (*around)[p].empty()) continue;
        double open = 2 * std::numbers::pi;
        for (const int t : (*around)[p]) {
            const ml::triangle_ids& ids = mesh->Triangles()[t];
            const int k = ids[0] == p ? 0 : ids[1] == p ? 1 : 2;
            const vec3d a = vec3d(points[ids[(k + 1) % 3]]) - vec3d(points[p]),
                        b = vec3d(points[ids[(k + 2) % 3]]) - vec3d(points[p]);
            open -= std::atan2(length(cross(a, b)), dot(a, b));
        }
        if (open > Spike) spikes.push_back(p);
    }
    return spikes;
}

/// Takes out regions of triangles and closes the holes. Regions at the border, and those that are whole pieces, stay.
Status Replace(xPolyData* mesh, const std::vector<int>& triangles, double scale, Job& job) {
    const auto around = mesh->point_poly_connectivity();
    const auto all = mesh->Triangles();
    std::vector<char> border(mesh->GetNumberOfPoints(), 0), marked(border), chosen(all.size(), 0);
    for (const int p : FindRims(mesh).ids) border[p] = 1;
    for (const int t : triangles) chosen[t] = 1;
    std::vector<char> left(all.size(), 1);
    for (const int seed : triangles) {
        if (chosen[seed] != 1) continue;
        chosen[seed] = 2;
        std::vector<int> region{seed};
        bool removable = true, joined = false;
        for (std::size_t i = 0; i < region.size(); ++i)
            for (const long long p : all[region[i]]) {
                removable = removable && !border[p];
                for (const int t : (*around)[static_cast<int>(p)]) {
                    joined = joined || chosen[t] == 0;
                    if (chosen[t] == 1) {
                        chosen[t] = 2;
                        region.push_back(t);
                    }
                }
            }
        if (!removable || !joined) continue;
        for (const int t : region) {
            left[t] = 0;
            for (const long long p : all[t]) marked[p] = 1;
        }
    }
    if (std::ranges::find(left, 0) == left.end()) return {};
    std::vector<ml::triangle_ids> kept;
    for (std::size_t t = 0; t < left.size(); ++t)
        if (left[t]) kept.push_back(all[t]);
    mesh->SetPolys(ml::vtk::memory::make_polys(kept));
    return FillRims(mesh, std::move(marked), TFillMode::Curved, scale, job);
}

/// A repair may leave a few new flaws beside those it mended, but no triangles that are joined or turned wrongly.
bool IsWorse(const MeshCheck& now, const MeshCheck& before) {
    constexpr std::size_t Few = 10;
    const auto grew = [&](std::vector<int> MeshCheck::*flaws, std::size_t allowed) {
        return (now.*flaws).size() > (before.*flaws).size() + allowed;
    };
    return grew(&MeshCheck::nonManifoldPolys, 0) || grew(&MeshCheck::invertedPolys, 0) ||
           grew(&MeshCheck::intersectingPolys, Few) || grew(&MeshCheck::creasedPolys, Few) ||
           grew(&MeshCheck::curvaturePoints, Few) || grew(&MeshCheck::smallHolePoints, Few);
}

}  // namespace

std::size_t CountIssues(const MeshCheck& check, const MeshIssues& issues) {
    return (issues.selfIntersections ? check.intersectingPolys.size() : 0) +
           (issues.creased ? check.creasedPolys.size() : 0) + (issues.curvature ? check.curvaturePoints.size() : 0) +
           (issues.smallHoles ? check.smallHolePoints.size() : 0) + (issues.inverted ? check.invertedPolys.size() : 0);
}

MeshCheck CheckMesh(xPolyData* mesh, double scale, Job& job) {
    MeshCheck check;
    if (!mesh->HasPointsPolys()) return check;
    const auto rims = FindRims(mesh);
    const auto points = mesh->Points();
    for (int i = 0; i < rims.size(); ++i) {
        const auto rim = rims[i];
        double around = 0;
        for (std::size_t k = 0; k < rim.size(); ++k)
            around += length(points[rim[k]] - points[rim[(k + 1) % rim.size()]]);
        if (around >= SmallHole * scale) continue;
        ++check.smallHoleCount;
        check.smallHolePoints.insert(check.smallHolePoints.end(), rim.begin(), rim.end());
    }
    MakeUnique(check.smallHolePoints);
    if (job.IsCancelled()) return check;
    check.invertedPolys = FindInverted(mesh);
    check.nonManifoldPolys = xMeshLibrary::GetNonManifoldTriangles(mesh);
    check.creasedPolys = FindCreased(mesh);
    check.curvaturePoints = FindSpikes(mesh, rims);
    if (job.IsCancelled()) return check;
    check.intersectingPolys = FindCrossing(mesh, job);
    return check;
}

std::vector<int> PolysAroundPoints(xPolyData* mesh, const std::vector<int>& points) {
    const auto around = mesh->point_poly_connectivity();
    std::vector<int> triangles;
    for (const int p : points) triangles.insert(triangles.end(), (*around)[p].begin(), (*around)[p].end());
    MakeUnique(triangles);
    return triangles;
}

std::vector<int> ExpandSelectedPolys(xPolyData* mesh, std::vector<int> triangles, int rings) {
    for (int ring = 0; ring < rings; ++ring) {
        std::vector<int> points;
        for (const int t : triangles)
            for (const long long p : mesh->Triangles()[t]) points.push_back(static_cast<int>(p));
        MakeUnique(points);
        triangles = PolysAroundPoints(mesh, points);
    }
    return triangles;
}

Status RepairMesh(xPolyData* mesh, const MeshIssues& issues, double scale, Job& job) {
    constexpr int Rounds = 6;
    const xPolyDataPtr work = MakePolyData();
    work->DeepCopy(mesh);
    MeshCheck check = CheckMesh(work.get(), scale, job);
    const MeshCheck before = check;
    for (int round = 0; round < Rounds && CountIssues(check, issues) > 0; ++round) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(static_cast<double>(round) / Rounds);
        if (issues.inverted && !check.invertedPolys.empty()) {
            for (const int t : check.invertedPolys) std::swap(work->Triangles()[t][0], work->Triangles()[t][1]);
            work->PolysModified();
        }
        if (issues.smallHoles && !check.smallHolePoints.empty()) {
            std::vector<char> marked(work->GetNumberOfPoints(), 0);
            for (const int p : check.smallHolePoints) marked[p] = 1;
            if (const Status filled = FillRims(work.get(), std::move(marked), TFillMode::Flat, scale, job); !filled)
                return filled;
            check = CheckMesh(work.get(), scale, job);
        }
        std::vector<int> bad;
        if (issues.selfIntersections) bad = check.intersectingPolys;
        if (issues.creased) bad.insert(bad.end(), check.creasedPolys.begin(), check.creasedPolys.end());
        if (issues.curvature) {
            const std::vector<int> spikes = PolysAroundPoints(work.get(), check.curvaturePoints);
            bad.insert(bad.end(), spikes.begin(), spikes.end());
        }
        if (!bad.empty()) {
            MakeUnique(bad);
            const Status replaced =
                Replace(work.get(), ExpandSelectedPolys(work.get(), std::move(bad), 1 + round / 2), scale, job);
            if (!replaced && replaced.error().kind == Failure::Kind::Cancelled) return replaced;
        }
        check = CheckMesh(work.get(), scale, job);
    }
    const std::size_t asked = CountIssues(before, issues);
    if (asked > 0 && (CountIssues(check, issues) >= asked || IsWorse(check, before)))
        return Fail(Failure::Kind::NoResult, QObject::tr("Repair was unsuccessful. Reverting to the initial state. "
                                                         "Please try fixing only individual issues.")
                                                 .toStdString());
    mesh->ShallowCopy(work.get());
    return {};
}
