/*
 * Combines two triangle meshes with an exact engine. Both public functions turn away unusable
 * inputs and go through Run, which translates the operation into the engine's code. Compute then
 * mends both meshes where the code allows it, fits them to each other where their surfaces
 * coincide, and calls the engine. Run writes the curves and the outputs only after the last check
 * has passed, so a failure leaves them alone and an input can be the output too.
 */
#include "VexelCAD/library/boolean/Boolean.h"

#include <vtkPointData.h>

#include <algorithm>
#include <array>
#include <map>

#include "VexelCAD/library/boolean/imprint.h"
#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/boolean/mesh_boolean.h"
#include "VexelCAD/library/boolean/mesh_data.h"
#include "VexelCAD/library/boolean/tidy.h"
#include "VexelCAD/library/common/CrashMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "foundation/jobs/xProgressBar.h"

namespace xMeshLibrary {

bool UseMLBoolean = true;
bool UseFastBoolean = false;

bool CanUseMLBoolean() {
    return UseFastBoolean || UseMLBoolean;
}

namespace {

using ml::vtk::boolean_result_with_graph;

/// The engine's code for each TBoolean; the symmetric difference has none.
constexpr std::array<std::uint16_t, 10> Codes{1, 2, 4, 8, 0, 16, 0x101, 0x102, 0x104, 0x88};

/// Both inputs in crash reports, as long as this lives.
class InCrashReports {
public:
    // Keeps plain pointers and owns nothing, so both meshes have to outlive this object.
    InCrashReports(xPolyData* first, xPolyData* second) : m_meshes{first, second} {
        xUtil::AddIntermediateMeshToCrashHandler(first, "boolean_in0");
        xUtil::AddIntermediateMeshToCrashHandler(second, "boolean_in1");
    }
    ~InCrashReports() {
        for (xPolyData* const mesh : m_meshes) xUtil::RemoveIntermediateStructureFromCrashHandler(mesh);
    }
    // A copy would take the same meshes out of the reports a second time, and too early.
    InCrashReports(const InCrashReports&) = delete;
    InCrashReports& operator=(const InCrashReports&) = delete;

private:
    std::array<xPolyData*, 2> m_meshes;
};

void Put(const ml::vtk::boolean_result& from, xPolyData* output, bool clean) {
    if (!output) return;
    vtkPolyData* const result = from.mesh;
    // An empty result is valid, so the output is cleared before that is tested and then stays
    // empty.
    output->InitializeMesh();
    if (result->GetNumberOfPolys() == 0) return;
    // The output shares these arrays with the engine's result; nothing is copied.
    output->SetPoints(result->GetPoints());
    output->SetPolys(result->GetPolys());
    output->GetPointData()->ShallowCopy(result->GetPointData());
    if (!clean) return;
    // The offsets count polygons and points as the engine numbered them, so this has to run while
    // that numbering still holds, before the cleaning.
    ml::csg::tidy(output, from.polygon_offsets, from.point_offsets[2]);
    CleanPolysWithoutTolerance(output, output, true);
}

/// A mesh ready for the engine.
struct prepared {
    // The caller's mesh at first. Once mend() or fit() has made a replacement, this points to what
    // `own` holds.
    xPolyData* mesh;
    xPolyDataPtr own;
    // Describes `mesh` as it was at the last build(), so each change of mesh needs a new one.
    ml::vtk::boolean_data_handle data;
    // Starts as success and keeps the first failure, as Compute doesn't go on after one.
    Status done;

    explicit prepared(xPolyData* from) : mesh(from) {}
    void build() { done = data.build(mesh); }
    void mend(Job& job) {
        auto mended = ml::csg::mend(mesh, job);
        if (!mended) {
            done = tl::unexpected(mended.error());
            return;
        }
        // Success with an empty pointer means that there was nothing to replace, and the mesh
        // stays as it is.
        if (*mended) own = std::move(*mended);
        if (own) mesh = own.get();
    }
    /// Takes over the points and edges of the other mesh where both surfaces are one.
    void fit(const prepared& other) {
        xPolyDataPtr fitted = ml::csg::imprint(mesh, other.mesh);
        if (!fitted) return;
        own = std::move(fitted);
        mesh = own.get();
        // The data still describes the mesh before the fitting.
        build();
    }
};

Result<ml::vtk::result_pair<boolean_result_with_graph>> Compute(xPolyData* first, xPolyData* second, std::uint16_t code,
                                                                bool split, Job& job) {
    prepared a(first), b(second);
    const auto prepare = [&](prepared& one, std::uint16_t cutter) {
        // A mesh whose flag is in the code is taken as it is, without mending. After a failed mend
        // nothing is built, as build() would overwrite the error.
        if (!(code & cutter)) one.mend(job);
        if (one.done) one.build();
    };
    // Both meshes are prepared at the same time. This works without a lock because each call
    // changes only its own `prepared`.
    ml::thread::invoke([&] { prepare(a, ml::csg::op::second_wide); }, [&] { prepare(b, ml::csg::op::first_wide); });
    // These two steps can't run side by side, as each reads the other's mesh. The second one has
    // to see the first mesh's partner as it is after its own fitting, so that both end up with the
    // same points and edges.
    if (a.done && b.done && !job.IsCancelled()) b.fit(a);
    if (a.done && b.done && !job.IsCancelled()) a.fit(b);
    for (const prepared* const p : {&a, &b})
        if (!p->done) return tl::unexpected(p->done.error());
    if (job.IsCancelled()) return Cancelled();
    ml::vtk::boolean_compute_handle engine;
    if (split)
        return engine.compute_with_intersection_graph(a.data, a.mesh, b.data, b.mesh, ml::csg::slice_type(code), job);
    auto one = code == 0 ? engine.symmetric_difference(a.data, a.mesh, b.data, b.mesh, job)
                         : engine.compute_with_intersection_graph(a.data, a.mesh, b.data, b.mesh,
                                                                  ml::csg::boolean_operation_type(code), job);
    if (!one) return tl::unexpected(one.error());
    // Without a split there is just one result. The second one stays empty, and Run doesn't read
    // it then.
    return std::pair(std::move(*one), boolean_result_with_graph());
}

/// Whether the parts of a result don't fit together along the line where the meshes met: open meshes that cross
/// themselves may have no inside there. A few rough places are no reason to refuse a scan.
bool IsTorn(const boolean_result_with_graph& made) {
    if (made.mesh->GetNumberOfPolys() == 0) return false;
    const auto triangles = ml::vtk::range::triangles(made.mesh);
    if (ml::csg::exact::balance_of(triangles).closed()) return false;
    std::map<std::pair<long long, long long>, int> uses;
    // Each edge of the meeting lines is entered once, with its smaller point number first, so that
    // triangles find it from either direction.
    for (int i = 0; i < made.graph.size(); ++i)
        for (std::size_t k = 1; k < made.graph[i].size(); ++k)
            uses[std::minmax<long long>(made.graph[i][k - 1], made.graph[i][k])] = 0;
    for (const auto& t : triangles)
        for (int k = 0; k < 3; ++k) {
            const long long from = t[k], to = t[(k + 1) % 3];
            // Neighbours that fit together run along their common edge in opposite directions, so
            // +1 and -1 cancel out. An edge with a triangle on one side only keeps 1 or -1 and
            // counts as torn.
            if (const auto it = uses.find(std::minmax(from, to)); it != uses.end()) it->second += from < to ? 1 : -1;
        }
    const auto torn = std::ranges::count_if(uses, [](const auto& edge) { return edge.second != 0; });
    // More than a tenth has to be torn: of 200 edges, 20 still pass and 21 don't. Without meeting
    // lines, 0 > 0 is false.
    return 10 * static_cast<std::size_t>(torn) > uses.size();
}

Status Run(xPolyData* first, xPolyData* second, xPolyData* output, xPolyData* curves, TBoolean operation, bool split,
           xPolyData* secondOutput, Job& job) {
    // The operation is an index into Codes, so only 0 to 9 may pass. The enum can hold any int,
    // such as one read from a file.
    if (operation < 0 || operation >= static_cast<int>(Codes.size()))
        return Fail(Failure::Kind::BadInput, "Unknown boolean operation");
    const InCrashReports registered(first, second);
    // Alone, the first mesh's part needs no second one.
    const bool both = split && secondOutput;
    const int side = split && !both ? ml::csg::op::first_only : 0;
    auto results = Compute(first, second, static_cast<std::uint16_t>(Codes[operation] | side), both, job);
    if (!results) return tl::unexpected(results.error());
    const boolean_result_with_graph& main = results->first;
    // Split and filtered results may rightly end at the line where the meshes meet, so the test
    // for torn places would refuse good ones.
    const bool isWhole = !split && !(Codes[operation] & (ml::csg::op::filters | ml::csg::op::split));
    if (isWhole && IsTorn(main))
        return Fail(Failure::Kind::BadInput,
                    "The meshes can't be combined: they have holes and intersect themselves. Close their holes first.");
    // The graph refers to the engine's points by number. Put() shares those points with the output
    // and may then tidy it, so the curves are made first.
    if (curves) {
        curves->InitializeMesh();
        MergeCurves(ml::vtk::range::points(main.mesh), main.graph, curves);
    }
    Put(main, output, !split);
    if (both) Put(results->second, secondOutput, false);
    if (output->HasPolys() && ml::csg::exact::balance_of(output->Triangles()).closed()) ml::csg::set_fit(output);
    return {};
}

bool IsUsable(xPolyData* mesh) {
    return mesh && mesh->HasPointsPolys();
}

}  // namespace

std::pair<bool, QString> Boolean(xPolyData* first, xPolyData* second, xPolyData* output, xPolyData* curves,
                                 TBoolean operation, bool showProgress, const QString& title, bool split, bool,
                                 xPolyData* secondOutput, bool, double, Job& job) {
    if (!IsUsable(first) || !IsUsable(second) || !output) return {true, {}};
    Status done;
    // Works on references to local variables and leaves its outcome in `done`, which may be read
    // only after the work has ended.
    const auto work = [&] { done = Run(first, second, output, curves, operation, split, secondOutput, job); };
    if (showProgress)
        xProgressBar::ExecuteProgress(work, title, false);
    else
        work();
    return {done.has_value(), done ? QString() : QString::fromStdString(done.error().text)};
}

Status Combine(xPolyData* mesh, xPolyData* other, TBoolean operation, Job& job) {
    if (!IsUsable(mesh) || !IsUsable(other)) return {};
    // `mesh` can be input and output at once because Run doesn't write before the engine has
    // finished.
    return Run(mesh, other, mesh, nullptr, operation, false, nullptr, job);
}

}  // namespace xMeshLibrary
