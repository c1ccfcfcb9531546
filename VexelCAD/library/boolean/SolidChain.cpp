/*
 * Runs boolean steps on one body and checks the outcome of each, and unites many bodies as a tree
 * of pairs. A step goes through Begin, which refuses to start after a failure, then builds its
 * result in a separate mesh; Finish puts that in place of the body only when it passes the checks.
 * The first failure stays in m_state until Take returns it. UniteAll doesn't use the chain: it
 * halves its list recursively and works on copies.
 */
#include "VexelCAD/library/boolean/SolidChain.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/mesh/LabelPieces.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

/// The pieces with at least a share of the largest one's volume. Hollows have a volume below 0.
xPolyDataPtr LargePieces(xPolyData* mesh, double share) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<int> labels;
    std::vector<double> volume(xMeshLibrary::LabelPieces(mesh, labels));
    // Measuring from a point of the mesh rather than the origin keeps the products small for a
    // body that lies far away. The sums are six times the volume, which doesn't matter as they are
    // only compared with each other.
    const ml::vec3d first(points[0]);
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& [a, b, c] = triangles[i];
        volume[labels[i]] +=
            dot(ml::vec3d(points[a]) - first, cross(ml::vec3d(points[b]) - first, ml::vec3d(points[c]) - first));
    }
    // With a share of 0.1, volumes of 100, 20, 5 and -3 give a limit of 10, so the first two stay.
    const double least = share * *std::max_element(volume.begin(), volume.end());
    std::vector<unsigned char> kept(triangles.size()), used(points.size());
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        kept[i] = volume[labels[i]] >= least;
        for (const long long id : triangles[i]) used[id] |= kept[i];
    }
    xPolyDataPtr pieces = MakePolyData();
    ml::vtk::poly::subset_polys(mesh, pieces.get(), ml::alg_r::mapping_from_mask(kept),
                                ml::alg_r::mapping_from_mask(used), true);
    ml::csg::inherit_fit(mesh, pieces.get());
    return pieces;
}

/// Where surfaces meet at a small angle, rounding may push the thinnest triangles through their neighbours.
bool HasTurnedSlivers(xPolyData* mesh, Job& job) {
    constexpr float Thin = 0.005f;  // mm
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<unsigned char> thin(triangles.size());
    bool any = false;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const ml::vec3f &a = points[triangles[i][0]], &b = points[triangles[i][1]], &c = points[triangles[i][2]];
        const float longest = std::max({distance(a, b), distance(b, c), distance(c, a)});
        // The cross product is as long as the longest side times the height on it, so this
        // compares the height: 10 mm long and 0.004 mm high gives 0.04 < 0.05.
        thin[i] = length(cross(b - a, c - a)) < Thin * longest;
        any |= thin[i] != 0;
    }
    return any && !xMeshLibrary::FindCrossingTriangles(points, triangles, *mesh->polygon_tree(), thin, job).empty();
}

xPolyDataPtr CopyOf(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(mesh);
    ml::csg::inherit_fit(mesh, copy.get());
    return copy;
}

}  // namespace

// A null body leaves an empty mesh, which the first step then reports as missing.
SolidChain::SolidChain(xPolyData* body, int steps, Job& job) : SolidChain(MakePolyData(), steps, job) {
    if (!body) return;
    m_body->DeepCopy(body);
    ml::csg::inherit_fit(body, m_body.get());
}

void SolidChain::Stop(Failure::Kind kind, const std::string& why) {
    m_state = kind == Failure::Kind::Cancelled ? Cancelled() : Fail(kind, m_step + ": " + why);
}

bool SolidChain::Begin(const std::string& step) {
    if (!m_state) return false;
    m_step = step;
    if (m_job.IsCancelled()) {
        m_state = Cancelled();
        return false;
    }
    if (!m_body || !m_body->HasPointsPolys()) {
        Stop(Failure::Kind::BadInput, "there is no body.");
        return false;
    }
    // Steps are counted as they start: the third of four reports 0.5. The cap is for chains with
    // more steps than announced.
    m_job.Report(std::min(1., static_cast<double>(m_done++) / m_steps));
    return true;
}

void SolidChain::Finish(xPolyDataPtr made, double least, double most) {
    if (m_job.IsCancelled()) {
        m_state = Cancelled();
        return;
    }
    if (!made || !made->HasPointsPolys()) return Stop(Failure::Kind::NoResult, "nothing is left of the body.");
    if (!xMeshLibrary::IsMeshClosed(made.get())) return Stop(Failure::Kind::NoResult, "the body doesn't stay closed.");
    const double volume = made->ComputeVolume(), slack = 0.01 + most * 1e-3;
    // NaN would pass both comparisons, hence the test for a finite volume.
    if (!std::isfinite(volume) || volume < least - slack || volume > most + slack)
        return Stop(Failure::Kind::NoResult, "the body comes out with a wrong volume.");
    m_body = std::move(made);
}

// Works on a copy, so that m_body stays as it was when the operation fails. With volumes of 1000
// and 200, a union must have 1000 to 1200 and a difference 800 to 1000, give or take the slack.
SolidChain& SolidChain::Combine(const std::string& step, xPolyData* other, TBoolean operation) {
    if (!Begin(step) || !other || !other->HasPointsPolys()) return *this;
    const double own = m_body->ComputeVolume(), theirs = std::abs(other->ComputeVolume());
    xPolyDataPtr made = CopyOf(m_body.get());
    if (const Status done = xMeshLibrary::Combine(made.get(), other, operation, m_job); !done)
        Stop(done.error().kind, done.error().text);
    else if (operation == BooleanUnion)
        Finish(std::move(made), own, own + theirs);
    else
        Finish(std::move(made), own - theirs, own);
    return *this;
}

SolidChain& SolidChain::DropSmall(const std::string& step, double share) {
    if (!Begin(step)) return *this;
    const double before = m_body->ComputeVolume();
    xPolyDataPtr made = LargePieces(m_body.get(), share);
    // A dropped hollow makes the volume grow: a block of 1000 with a closed cavity of 50 has 950
    // before and 1000 after, above the limit of about 950.1.
    if (made->ComputeVolume() > before * (1 + 1e-4) + 0.01)
        Stop(Failure::Kind::NoResult, "a hole doesn't reach the surface.");
    else
        Finish(std::move(made), 0, before);
    return *this;
}

Result<xPolyDataPtr> SolidChain::Take() {
    if (!m_state) return tl::unexpected(m_state.error());
    constexpr float Moved = 0.01f;  // flat faces have long triangles, whose corners would go far
    if (m_body && m_body->HasPointsPolys() && HasTurnedSlivers(m_body.get(), m_job)) {
        xPolyDataPtr smooth = MakePolyData();
        // A deep copy, as smoothing writes to the points. When it doesn't succeed, the body goes
        // out unsmoothed.
        smooth->DeepCopy(m_body.get());
        if (xMeshLibrary::SmoothFolds(smooth.get(), m_job, Moved)) m_body = std::move(smooth);
    }
    if (m_job.IsCancelled()) return Cancelled();
    m_job.Report(1);
    return std::move(m_body);
}

namespace {

using ml::vec3f;

struct piece {
    xPolyData* mesh;
    vec3f center;
};

/// Halves the pieces across their longest way, so that neighbours meet early and few triangles are met twice.
Result<xPolyDataPtr> Unite(std::span<piece> pieces, Job& job, std::atomic<int>& done, int all) {
    if (job.IsCancelled()) return Cancelled();
    // Even a single body is copied, because Combine below writes into the first mesh.
    if (pieces.size() == 1) return CopyOf(pieces[0].mesh);
    ml::box3f bounds;
    for (const piece& p : pieces) bounds.add(p.center);
    const vec3f size = bounds.max - bounds.min;
    const int axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const auto middle = pieces.begin() + static_cast<long>(pieces.size() / 2);
    // Splitting by count rather than by position ends the recursion even when all centers
    // coincide; five pieces give two and three. The halves don't overlap, so both threads may
    // reorder their own.
    std::nth_element(pieces.begin(), middle, pieces.end(),
                     [&](const piece& a, const piece& b) { return a.center[axis] < b.center[axis]; });
    Result<xPolyDataPtr> first, second;
    ml::thread::invoke(
        [&] {
            first = Unite({pieces.begin(), middle}, job, done, all);
        },
        [&] {
            second = Unite({middle, pieces.end()}, job, done, all);
        });
    if (!first) return first;
    if (!second) return second;
    if (const Status united = xMeshLibrary::Combine(first->get(), second->get(), BooleanUnion, job); !united)
        return tl::unexpected(united.error());
    // Four bodies take three unions, so this reports 0.25, 0.5 and 0.75.
    job.Report(static_cast<double>(++done) / all);
    return first;
}

}  // namespace

Result<xPolyDataPtr> UniteAll(const std::vector<xPolyData*>& bodies, Job& job) {
    std::vector<piece> pieces;
    for (xPolyData* const body : bodies) {
        if (!body || !body->HasPointsPolys()) continue;
        ml::box3f box;
        for (const vec3f& p : body->Points()) box.add(p);
        pieces.push_back({body, box.center()});
    }
    if (pieces.empty()) return MakePolyData();
    std::atomic<int> done = 0;
    return Unite(pieces, job, done, static_cast<int>(pieces.size()));
}
