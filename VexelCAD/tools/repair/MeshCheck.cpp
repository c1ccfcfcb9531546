/*
 * Finds flaws in a triangle mesh and mends chosen kinds of them. CheckMesh collects the ids of
 * flawed triangles and points, which hold just for the mesh as it was checked. RepairMesh works on
 * a copy in rounds: it turns inverted triangles, fills small holes, smooths spikes, and has
 * Replace cut out and close what is still bad. It checks again after such changes, because ids and
 * flaws may differ by then. The caller's mesh gets the result if the chosen flaws became fewer and
 * others didn't grow too much.
 */
#include "VexelCAD/tools/repair/MeshCheck.h"

#include <QObject>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>
#include <unordered_map>
#include <unordered_set>

#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "VexelCAD/tools/cutting/FillRims.h"

using ml::vec3d;

namespace {

constexpr double SmallHole = 1.5;                      ///< mm around
// About 169 degrees, so the two triangles lie almost folded onto each other.
constexpr double Crease = 2.95;                        ///< radians between the normals of neighbours
// A quarter of a full turn, 90 degrees. The corner of a cube, with three right angles around it,
// is just at this limit; anything sharper is a spike.
constexpr double Spike = 0.25 * 2 * std::numbers::pi;  ///< what the triangles around a point leave out

void MakeUnique(std::vector<int>& ids) {
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
}

// Not normalized: its length is twice the area, which callers use as a weight, and zero for a
// triangle without area.
vec3d Normal(xPolyData* mesh, int triangle) {
    const auto points = mesh->Points();
    const ml::triangle_ids& t = mesh->Triangles()[triangle];
    const vec3d a(points[t[0]]);
    return cross(vec3d(points[t[1]]) - a, vec3d(points[t[2]]) - a);
}

// Neighbours that face the same way run along their common edge in opposite directions. (1,2,3)
// and (2,1,4) do; (1,2,3) and (1,2,4) both go from 1 to 2, so one of them is turned over.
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
    // -1 is not reached yet, 0 faces like the seed, 1 the other way.
    std::vector<signed char> side(triangles.size(), -1);
    std::vector<int> inverted;
    for (std::size_t seed = 0; seed < triangles.size(); ++seed) {
        if (side[seed] >= 0) continue;
        side[seed] = 0;
        std::vector<int> piece{static_cast<int>(seed)};
        double areas[2]{};
        // The list grows while it is walked, so this goes by index; push_back would invalidate
        // iterators.
        for (std::size_t i = 0; i < piece.size(); ++i) {
            const int t = piece[i];
            areas[side[t]] += length(Normal(mesh, t));
            for (const int next : (*across)[t])
                if (next >= 0 && side[next] < 0) {
                    side[next] = static_cast<signed char>(RunAlike(triangles[t], triangles[next]) ? !side[t] : side[t]);
                    piece.push_back(next);
                }
        }
        // Decides by area, not by count. In a piece that faces one way throughout, areas[1] is 0,
        // so side 1 is the smaller and nothing is reported. The same holds for a tie, where the
        // seed's side wins.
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
            // Skips borders, where next is negative, and pairs already seen from the other
            // triangle. Triangles that are turned over against each other have opposite normals
            // even on flat ground, so they are left to FindInverted.
            if (next <= t || RunAlike(mesh->Triangles()[t], mesh->Triangles()[next])) continue;
            const vec3d a = Normal(mesh, t), b = Normal(mesh, next);
            // Multiplied out instead of divided by the lengths, so a triangle without area
            // compares 0 with 0 and doesn't count.
            if (dot(a, b) < std::cos(Crease) * length(a) * length(b)) creased.insert(creased.end(), {t, next});
        }
    MakeUnique(creased);
    return creased;
}

/// Triangles that pass through others. Looks at a few thousand at a time, so that a cancel takes effect.
std::vector<int> FindCrossing(xPolyData* mesh, Job& job) {
    // The tree narrows the search to triangles whose boxes overlap; these are then tested exactly.
    // After a cancel the result covers just the portions done so far.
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
                // Each pair is tested once, from its lower id, but marks both triangles. Several
                // threads may therefore write the same entry, which needs the atomic store. The
                // entries are chars because atomic_ref can't refer to the packed bits of a vector
                // of bool.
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

/// What the triangles around a point leave out of a full turn.
double OpenAngle(xPolyData* mesh, std::span<const int> around, int p) {
    const auto points = mesh->Points();
    // Six equilateral triangles leave 0, three right angles leave 90 degrees, and a saddle goes
    // below 0. The triangles in around must contain p.
    double open = 2 * std::numbers::pi;
    for (const int t : around) {
        const ml::triangle_ids& ids = mesh->Triangles()[t];
        const int k = ids[0] == p ? 0 : ids[1] == p ? 1 : 2;
        const vec3d a = vec3d(points[ids[(k + 1) % 3]]) - vec3d(points[p]),
                    b = vec3d(points[ids[(k + 2) % 3]]) - vec3d(points[p]);
        // Unlike acos, atan2 of these two needs no unit vectors and gives 0 for an edge without
        // length.
        open -= std::atan2(length(cross(a, b)), dot(a, b));
    }
    return open;
}

std::vector<char> MarkBorder(xPolyData* mesh, const ml::topology::id_lists& rims) {
    std::vector<char> border(mesh->GetNumberOfPoints(), 0);
    for (const int p : rims.ids) border[p] = 1;
    return border;
}

std::vector<int> FindSpikes(xPolyData* mesh, const std::vector<char>& border) {
    const auto around = mesh->point_poly_connectivity();
    std::vector<int> spikes;
    // Border points leave out a large angle by nature, and a point without triangles would leave
    // out the full turn, so neither is tested.
    for (int p = 0; p < static_cast<int>(border.size()); ++p)
        if (!border[p] && !(*around)[p].empty() && OpenAngle(mesh, (*around)[p], p) > Spike) spikes.push_back(p);
    return spikes;
}

/// Draws spikes back towards what is around them. Most need nothing more.
void SmoothSpikes(xPolyData* mesh, std::vector<int> spikes) {
    constexpr int Cycles = 15;
    // Only positions change below, so the neighbourhoods and the border stay valid for all cycles.
    const auto around = mesh->point_poly_connectivity();
    const auto neighbours = mesh->point_point_connectivity();
    const std::vector<char> border = MarkBorder(mesh, FindRims(mesh));
    const auto points = mesh->Points();
    for (int cycle = 0; cycle < Cycles && !spikes.empty(); ++cycle) {
        std::vector<int> near(spikes);
        // Moving a spike changes the angles at its neighbours, so these are tested again as well
        // and join the next cycle if they have become spikes.
        for (const int p : spikes) near.insert(near.end(), (*neighbours)[p].begin(), (*neighbours)[p].end());
        for (int pass = 0; pass < 2; ++pass) {
            // New positions are gathered first and written after the loop, so that within a pass
            // no spike sees another one already moved.
            std::vector<ml::vec3f> moved;
            for (const int p : spikes) {
                vec3d way;
                double weights = 0;
                for (const int q : (*neighbours)[p]) {
                    const vec3d edge = vec3d(points[q]) - vec3d(points[p]);
                    way += edge * length(edge);
                    weights += length(edge);
                }
                // Goes half the way to the mean of the neighbours, in which long edges weigh more.
                // With neighbours at -1 and 3 mm on a line, way is -1 + 9 = 8 and weights are 4,
                // so the point moves by 1 mm. Where all edges have no length it stays.
                moved.push_back(points[p] + ml::vec3f(weights > 0 ? way * (0.5 / weights) : vec3d()));
            }
            for (std::size_t i = 0; i < spikes.size(); ++i) points[spikes[i]] = moved[i];
        }
        MakeUnique(near);
        std::erase_if(near, [&](int p) { return border[p] || OpenAngle(mesh, (*around)[p], p) <= Spike; });
        spikes = std::move(near);
    }
    mesh->PointsModified();
}

/// A loose shred has an outline, too, but that is no hole in anything.
bool IsShred(xPolyData* mesh, std::span<const int> rim, double around) {
    const auto neighbours = mesh->point_point_connectivity();
    const auto points = mesh->Points();
    // Walks over the surface from one point of the rim. Two points of a rim are at most half its
    // length apart, so a place beyond 0.75 of it shows that more hangs on the rim than a shred:
    // for a rim of 1.2 mm, anything farther than 0.9.
    std::vector<int> reached{rim[0]};
    std::unordered_set<int> seen{rim[0]};
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const int next : (*neighbours)[reached[i]]) {
            if (!seen.insert(next).second) continue;
            if (distance(points[next], points[rim[0]]) > 0.75 * around) return false;
            reached.push_back(next);
        }
    return true;
}

/// Takes in what the chosen triangles enclose, which would stay as loose pieces. For each triangle it then tells the
/// part of the surface that it belongs to when the chosen ones are gone.
std::vector<int> AddEnclosed(xPolyData* mesh, std::vector<char>& chosen) {
    const auto across = mesh->polygon_half_edges();
    // Two divisions of the mesh: piece holds together whatever is joined, part also breaks where
    // chosen triangles meet others.
    std::vector<int> piece(chosen.size()), part(chosen.size());
    const int pieces = ml::graph::find_connected_components(piece, [&](int t, auto&& push) {
        for (const int next : (*across)[t])
            if (next >= 0) push(next);
    });
    const int parts = ml::graph::find_connected_components(part, [&](int t, auto&& push) {
        for (const int next : (*across)[t])
            if (next >= 0 && chosen[next] == chosen[t]) push(next);
    });
    std::vector<long> size(parts, 0);
    for (const int id : part) ++size[id];
    std::vector<int> largest(pieces, -1);
    std::vector<char> enclosed(parts, 0);
    for (std::size_t t = 0; t < chosen.size(); ++t) {
        if (chosen[t]) continue;
        int& most = largest[piece[t]];
        if (most < 0 || size[part[t]] > size[most]) most = part[t];
        for (const int next : (*across)[static_cast<int>(t)])
            if (next >= 0 && chosen[next] && size[part[next]] >= size[part[t]]) enclosed[part[t]] = 1;
    }
    // The largest free part of each piece stays in any case, so a piece with free triangles isn't
    // taken whole.
    for (std::size_t t = 0; t < chosen.size(); ++t)
        if (!chosen[t] && enclosed[part[t]] && part[t] != largest[piece[t]]) chosen[t] = 1;
    // These are the parts from before the enclosed ones were taken in. The ids of triangles that
    // stay free are still right.
    return part;
}

/// What runs around a region, in the direction of its triangles. Empty when that isn't one plain loop.
std::vector<int> Outline(std::span<const ml::triangle_ids> all, const std::vector<int>& region) {
    const auto key = [](long long a, long long b) { return a << 32 | b; };
    std::unordered_set<long long> edges;
    for (const int t : region)
        for (int k = 0; k < 3; ++k) {
            const long long a = all[t][k], b = all[t][(k + 1) % 3];
            // An edge inside the region occurs in both directions and cancels itself, which leaves
            // the outline. Of (1,2,3) and (2,1,4) the edges 2-3, 3-1, 1-4 and 4-2 remain, one
            // loop.
            if (!edges.erase(key(b, a))) edges.insert(key(a, b));
        }
    std::unordered_map<int, int> next;
    // A second edge that leaves the same point means that the outline touches itself there.
    for (const long long edge : edges)
        if (!next.emplace(static_cast<int>(edge >> 32), static_cast<int>(edge & 0xffffffff)).second) return {};
    std::vector<int> loop;
    if (next.empty()) return loop;
    for (int p = next.begin()->first; loop.size() < next.size();) {
        loop.push_back(p);
        const auto step = next.find(p);
        if (step == next.end()) return {};
        p = step->second;
        // Back at the start too early means that there are further loops, as around a ring. The
        // size below then differs and the result is empty.
        if (p == loop.front()) break;
    }
    return loop.size() == next.size() ? loop : std::vector<int>();
}

/// Takes out regions of triangles with what they enclose, and closes the surface again. At the border only the points
/// of the region's outline stay. Loose shreds go; a region that parts the surface stays.
Status Replace(xPolyData* mesh, const std::vector<int>& triangles, double scale, Job& job) {
    constexpr std::size_t Shred = 50;  // of the mesh
    const auto around = mesh->point_poly_connectivity();
    const auto all = mesh->Triangles();
    const std::vector<char> border = MarkBorder(mesh, FindRims(mesh));
    // In chosen, 0 stays, 1 waits and 2 has been taken into a region. left says which triangles
    // remain in the end, marked which points lie at holes to be filled.
    std::vector<char> marked(border.size(), 0), chosen(all.size(), 0), left(all.size(), 1);
    for (const int t : triangles) chosen[t] = 1;
    const std::vector<int> part = AddEnclosed(mesh, chosen);
    std::vector<std::vector<int>> outlines;
    bool fills = false;
    for (int seed = 0; seed < static_cast<int>(all.size()); ++seed) {
        if (chosen[seed] != 1) continue;
        chosen[seed] = 2;
        std::vector<int> region{seed};
        bool atBorder = false, parts = false;
        int beside = -1;
        for (std::size_t i = 0; i < region.size(); ++i)
            for (const long long p : all[region[i]]) {
                atBorder = atBorder || border[p];
                // Grows over common points, not just edges, so two regions don't share a point and
                // each can be closed by itself.
                for (const int t : (*around)[static_cast<int>(p)]) {
                    if (chosen[t] == 0) {
                        // Free neighbours from two different parts mean that the region holds
                        // these together.
                        parts = parts || (beside >= 0 && beside != part[t]);
                        beside = part[t];
                    } else if (chosen[t] == 1) {
                        chosen[t] = 2;
                        region.push_back(t);
                    }
                }
            }
        // A region without free neighbours is a whole loose piece; it is left alone if it has more
        // than a fiftieth of the triangles, so more than 200 of 10000. Other regions are left
        // alone when they part the surface away from a border.
        if (beside < 0 ? region.size() * Shred > all.size() : parts && !atBorder) continue;
        // Taking triangles away at a border opens into the rim that is already there, so no
        // separate hole remains to be filled. The region's own outline is filled instead; where
        // that isn't one loop, the region stays.
        if (beside >= 0 && atBorder) {
            std::vector<int> outline = Outline(all, region);
            if (outline.empty()) continue;
            outlines.push_back(std::move(outline));
        } else if (beside >= 0) {
            fills = true;
            for (const int t : region)
                for (const long long p : all[t]) marked[p] = 1;
        }
        for (const int t : region) left[t] = 0;
    }
    std::vector<ml::triangle_ids> kept;
    for (std::size_t t = 0; t < left.size(); ++t)
        if (left[t]) kept.push_back(all[t]);
    if (kept.size() == all.size()) return {};
    const xPolyDataPtr open = MakePolyData();
    // Hands over the points in full, also those no longer used, because outlines and marked go by
    // the old ids.
    ml::holes::write_mesh(std::vector(mesh->Points().begin(), mesh->Points().end()), kept, open.get());
    if (!outlines.empty()) {
        const auto connected = open->point_poly_connectivity();
        const ml::holes::surface surface{open->Points(), open->Triangles(), *connected, {}};
        std::vector<ml::holes::filling> fillings;
        for (const std::vector<int>& outline : outlines) {
            auto filling = ml::holes::fill_rim(surface, outline, {.refine = false}, job);
            if (!filling) return tl::unexpected(filling.error());
            fillings.push_back(std::move(*filling));
        }
        const ml::holes::merged whole = ml::holes::merge(surface, fillings);
        ml::holes::write_mesh(whole.points, whole.triangles, open.get());
        // Points that came with the fillings are not marked.
        marked.resize(whole.points.size(), 0);
    }
    if (fills)
        if (const Status filled = FillRims(open.get(), std::move(marked), TFillMode::Curved, scale, job); !filled)
            return filled;
    // The mesh is first touched here, so a failure above leaves it as it was.
    mesh->ShallowCopy(open.get());
    return {};
}

/// A repair may leave a few new flaws beside those it mended, but no triangles that are joined or turned wrongly.
bool IsWorse(const MeshCheck& now, const MeshCheck& before) {
    constexpr std::size_t Few = 10;
    // Looks at kinds of flaws that weren't asked for, too. With 3 creased triangles before, 13 are
    // accepted and 14 are worse; one more inverted triangle is already too many.
    const auto grew = [&](std::vector<int> MeshCheck::*flaws, std::size_t allowed) {
        return (now.*flaws).size() > (before.*flaws).size() + allowed;
    };
    return grew(&MeshCheck::nonManifoldPolys, 0) || grew(&MeshCheck::invertedPolys, 0) ||
           grew(&MeshCheck::intersectingPolys, Few) || grew(&MeshCheck::creasedPolys, Few) ||
           grew(&MeshCheck::curvaturePoints, Few) || grew(&MeshCheck::smallHolePoints, Few);
}

}  // namespace

// Adds up triangles and points alike, so the sum serves to compare two checks and isn't a number
// of places. Non-manifold triangles don't enter; IsWorse watches them.
std::size_t CountIssues(const MeshCheck& check, const MeshIssues& issues) {
    return (issues.selfIntersections ? check.intersectingPolys.size() : 0) +
           (issues.creased ? check.creasedPolys.size() : 0) + (issues.curvature ? check.curvaturePoints.size() : 0) +
           (issues.smallHoles ? check.smallHolePoints.size() : 0) + (issues.inverted ? check.invertedPolys.size() : 0);
}

MeshCheck CheckMesh(xPolyData* mesh, double scale, Job& job) {
    // After a cancel the later lists are empty or incomplete, so an empty list means no flaw only
    // when the job ran through.
    MeshCheck check;
    if (!mesh->HasPointsPolys()) return check;
    const auto rims = FindRims(mesh);
    const auto points = mesh->Points();
    for (int i = 0; i < rims.size(); ++i) {
        const auto rim = rims[i];
        double around = 0;
        for (std::size_t k = 0; k < rim.size(); ++k)
            around += length(points[rim[k]] - points[rim[(k + 1) % rim.size()]]);
        // The length includes the edge from the last point back to the first. Larger rims are
        // taken as real borders and not reported.
        if (around >= SmallHole * scale || IsShred(mesh, rim, around)) continue;
        ++check.smallHoleCount;
        check.smallHolePoints.insert(check.smallHolePoints.end(), rim.begin(), rim.end());
    }
    MakeUnique(check.smallHolePoints);
    if (job.IsCancelled()) return check;
    check.invertedPolys = FindInverted(mesh);
    check.nonManifoldPolys = xMeshLibrary::GetNonManifoldTriangles(mesh);
    check.creasedPolys = FindCreased(mesh);
    check.curvaturePoints = FindSpikes(mesh, MarkBorder(mesh, rims));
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
        // Each ring adds the triangles that share at least a point with those so far. With 0 rings
        // the list comes back as it was.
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
    // Kept as before, too, since the result is judged against this first check at the end.
    MeshCheck check = CheckMesh(work.get(), scale, job);
    const MeshCheck before = check;
    for (int round = 0; round < Rounds && CountIssues(check, issues) > 0; ++round) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(static_cast<double>(round) / Rounds);
        if (issues.inverted && !check.invertedPolys.empty()) {
            // Swapping two corners turns a triangle over. Point ids don't change, so the hole
            // points of the same check can still be used below.
            for (const int t : check.invertedPolys) std::swap(work->Triangles()[t][0], work->Triangles()[t][1]);
            work->PolysModified();
        }
        if (issues.smallHoles && !check.smallHolePoints.empty()) {
            std::vector<char> marked(work->GetNumberOfPoints(), 0);
            for (const int p : check.smallHolePoints) marked[p] = 1;
            if (const Status filled = SewAndFillRims(work.get(), std::move(marked), TFillMode::Flat, scale, job);
                !filled)
                return filled;
            // Sewing and filling change the mesh, so the old ids must not be used on it.
            check = CheckMesh(work.get(), scale, job);
        }
        if (issues.curvature && !check.curvaturePoints.empty()) {
            SmoothSpikes(work.get(), check.curvaturePoints);
            check = CheckMesh(work.get(), scale, job);
        }
        // Gathers what the gentler steps left. Spikes that smoothing didn't cure are replaced with
        // the triangles around them.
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
            // Other failures are passed over: Replace has left the mesh unchanged then, and the
            // next round tries again, later with more rings.
            if (!replaced && replaced.error().kind == Failure::Kind::Cancelled) return replaced;
        }
        check = CheckMesh(work.get(), scale, job);
    }
    const std::size_t asked = CountIssues(before, issues);
    // The number must really drop: from 20 flaws to 20 is refused, to 5 is accepted unless IsWorse
    // objects. With nothing to mend from the start, the call succeeds.
    if (asked > 0 && (CountIssues(check, issues) >= asked || IsWorse(check, before)))
        return Fail(Failure::Kind::NoResult, QObject::tr("Repair was unsuccessful. Reverting to the initial state. "
                                                         "Please try fixing only individual issues.")
                                                 .toStdString());
    mesh->ShallowCopy(work.get());
    return {};
}
