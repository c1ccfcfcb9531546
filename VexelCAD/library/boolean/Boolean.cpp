#include "VexelCAD/library/boolean/Boolean.h"

#include <vtkPointData.h>

#include <array>

#include "VexelCAD/library/boolean/imprint.h"
#include "VexelCAD/library/boolean/mesh_boolean.h"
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
    InCrashReports(xPolyData* first, xPolyData* second) : m_meshes{first, second} {
        xUtil::AddIntermediateMeshToCrashHandler(first, "boolean_in0");
        xUtil::AddIntermediateMeshToCrashHandler(second, "boolean_in1");
    }
    ~InCrashReports() {
        for (xPolyData* const mesh : m_meshes) xUtil::RemoveIntermediateStructureFromCrashHandler(mesh);
    }
    InCrashReports(const InCrashReports&) = delete;
    InCrashReports& operator=(const InCrashReports&) = delete;

private:
    std::array<xPolyData*, 2> m_meshes;
};

void Put(const ml::vtk::boolean_result& from, xPolyData* output, bool clean) {
    if (!output) return;
    vtkPolyData* const result = from.mesh;
    output->InitializeMesh();
    if (result->GetNumberOfPolys() == 0) return;
    output->SetPoints(result->GetPoints());
    output->SetPolys(result->GetPolys());
    output->GetPointData()->ShallowCopy(result->GetPointData());
    if (!clean) return;
    ml::csg::tidy(output, from.polygon_offsets, from.point_offsets[2]);
    CleanPolysWithoutTolerance(output, output, true);
}

/// A mesh ready for the engine.
struct prepared {
    xPolyData* mesh;
    xPolyDataPtr own;
    ml::vtk::boolean_data_handle data;
    Status done;

    explicit prepared(xPolyData* from) : mesh(from) {}
    void build() { done = data.build(mesh); }
    /// Takes over the points and edges of the other mesh where both surfaces are one.
    void fit(const prepared& other) {
        xPolyDataPtr fitted = ml::csg::imprint(mesh, other.mesh);
        if (!fitted) return;
        own = std::move(fitted);
        mesh = own.get();
        build();
    }
};

Result<ml::vtk::result_pair<boolean_result_with_graph>> Compute(xPolyData* first, xPolyData* second, std::uint16_t code,
                                                                bool split) {
    prepared a(first), b(second);
    ml::thread::invoke([&] { a.build(); }, [&] { b.build(); });
    if (a.done && b.done) b.fit(a);
    if (a.done && b.done) a.fit(b);
    for (const prepared* const p : {&a, &b})
        if (!p->done) return tl::unexpected(p->done.error());
    ml::vtk::boolean_compute_handle engine;
    if (split) return engine.compute_with_intersection_graph(a.data, a.mesh, b.data, b.mesh, ml::csg::slice_type(code));
    auto one = code == 0 ? engine.symmetric_difference(a.data, a.mesh, b.data, b.mesh)
                         : engine.compute_with_intersection_graph(a.data, a.mesh, b.data, b.mesh,
                                                                  ml::csg::boolean_operation_type(code));
    if (!one) return tl::unexpected(one.error());
    return std::pair(std::move(*one), boolean_result_with_graph());
}

std::pair<bool, QString> Run(xPolyData* first, xPolyData* second, xPolyData* output, xPolyData* curves,
                             TBoolean operation, bool split, xPolyData* secondOutput) {
    if (operation < 0 || operation >= static_cast<int>(Codes.size())) return {false, "Unknown boolean operation"};
    const InCrashReports registered(first, second);
    auto results = Compute(first, second, Codes[operation], split);
    if (!results) return {false, QString::fromStdString(results.error().text)};
    const boolean_result_with_graph& main = results->first;
    if (curves) {
        curves->InitializeMesh();
        MergeCurves(ml::vtk::range::points(main.mesh), main.graph, curves);
    }
    Put(main, output, !split);
    if (split) Put(results->second, secondOutput, false);
    return {true, {}};
}

bool IsUsable(xPolyData* mesh) {
    return mesh && mesh->HasPointsPolys();
}

}  // namespace

std::pair<bool, QString> Boolean(xPolyData* first, xPolyData* second, xPolyData* output, xPolyData* curves,
                                 TBoolean operation, bool showProgress, const QString& title, bool split, bool,
                                 xPolyData* secondOutput, bool, double) {
    if (!IsUsable(first) || !IsUsable(second) || !output) return {true, {}};
    std::pair<bool, QString> result{false, {}};
    const auto work = [&] { result = Run(first, second, output, curves, operation, split, secondOutput); };
    if (showProgress)
        xProgressBar::ExecuteProgress(work, title, false);
    else
        work();
    return result;
}

}  // namespace xMeshLibrary
