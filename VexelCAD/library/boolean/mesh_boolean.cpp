/*
 * Runs boolean operations on triangle meshes. Each mesh is first prepared on its own, and a handle
 * can keep that for later calls. Then both are divided where they cross, their parts are placed,
 * and each wanted result is put together from those parts. Solve holds this path and the further
 * tries for meshes that cross themselves. The handles' methods and the free functions around it
 * turn a code into lists for Solve and unpack its answer.
 */
#include "VexelCAD/library/boolean/mesh_boolean.h"

#include <vtkPoints.h>

#include "VexelCAD/library/boolean/assemble.h"
#include "VexelCAD/library/boolean/carry.h"
#include "VexelCAD/library/mesh/polydata.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::vtk {
namespace {

using codes = std::vector<std::uint16_t>;

// Points stored as doubles are read where they lie in the mesh, so the view must not outlive it. A
// null mesh or one without points gives an empty view.
csg::exact::surface View(vtkPolyData* mesh) {
    csg::exact::surface view;
    if (!mesh || !mesh->GetPoints() || mesh->GetNumberOfPoints() == 0) return view;
    if (mesh->GetPoints()->GetDataType() == VTK_DOUBLE)
        view.points.twice = {static_cast<const vec3d*>(mesh->GetPoints()->GetVoidPointer(0)),
                             static_cast<std::size_t>(mesh->GetNumberOfPoints())};
    else
        view.points.single = range::points(mesh);
    // Triangles stay empty if the points couldn't be read, which build() takes as the sign of a
    // mesh it can't use.
    if (view.points.size() > 0 && mesh->GetNumberOfPolys() > 0) view.triangles = range::triangles(mesh);
    return view;
}

/// Both meshes divided and every part placed, from which any number of results can be taken.
struct solved {
    // Members are made in this order, and the later ones are made from those before them, so the
    // order has to stay.
    csg::exact::space in;
    csg::exact::arrangement divided;
    csg::exact::patches parts;

    solved(vtkPolyData* first, const csg::exact::mesh_data& firstData, vtkPolyData* second,
           const csg::exact::mesh_data& secondData)
        : in(View(first), View(second)), divided(in), parts(divided, firstData, secondData) {}
};

topology::id_lists Chains(const std::vector<graph::edge>& edges, int points) {
    if (edges.empty()) return {};
    const graph::vertex_edge_connectivity from(points, edges);
    return graph::connect_contiguous_simple_paths(edges, from);
}

boolean_result_with_graph Take(csg::exact::assembly&& made) {
    boolean_result_with_graph result;
    result.mesh = std::move(made.mesh);
    result.polygon_offsets = made.layout.polygon_offsets;
    result.point_offsets = made.layout.point_offsets;
    // made.mesh is moved away by now, so the points are counted on the result. The curve's edges
    // name points of that mesh.
    result.graph = Chains(made.curve, static_cast<int>(result.mesh->GetNumberOfPoints()));
    return result;
}

}  // namespace

struct boolean_data_handle::content {
    csg::exact::mesh_data data;
};

// Defaulted here rather than in the class, because content is a whole type only from this place
// on.
boolean_data_handle::boolean_data_handle() = default;
boolean_data_handle::~boolean_data_handle() = default;
boolean_data_handle::boolean_data_handle(boolean_data_handle&&) noexcept = default;
boolean_data_handle& boolean_data_handle::operator=(boolean_data_handle&&) noexcept = default;

Status boolean_data_handle::build(vtkPolyData* mesh) {
    const csg::exact::surface view = View(mesh);
    if (mesh && mesh->GetNumberOfPolys() > 0 && view.triangles.empty())
        return Fail(Failure::Kind::BadInput, "A mesh has other polygons than triangles, or points of another type.");
    // Only a polydata whose points aren't doubles lends its own tree; otherwise prepare() is
    // called without one.
    auto* const cached = view.points.twice.empty() ? dynamic_cast<polydata*>(mesh) : nullptr;
    auto data = cached ? csg::exact::prepare(view, [&] { return cached->polygon_tree(); }) : csg::exact::prepare(view);
    if (!data) return tl::unexpected(data.error());
    m_content = std::make_unique<content>(content{std::move(*data)});
    return {};
}

namespace {

using csg::exact::own_crossings;

Result<std::vector<boolean_result_with_graph>> Solve(const csg::exact::mesh_data&, vtkPolyData*,
                                                     const csg::exact::mesh_data&, vtkPolyData*,
                                                     const std::vector<codes>&, bool curves, Job&);

/// A closed mesh whose parts overlap, as one surface; any other mesh as it is.
struct united {
    vtkSmartPointer<vtkPolyData> mesh;
    csg::exact::mesh_data data;
};
Result<united> Unite(const csg::exact::mesh_data& data, vtkPolyData* mesh, Job& job) {
    if (data.touching.empty()) return united{mesh, data};
    vtkNew<vtkPolyData> nothing;
    const auto none = csg::exact::prepare({});
    // Merging with an empty mesh leaves only the mesh's own parts to unite.
    auto merged = Solve(data, mesh, *none, nothing, {{csg::op::merge}}, false, job);
    if (!merged) return tl::unexpected(merged.error());
    auto prepared = csg::exact::prepare(View(merged->front().mesh));
    if (!prepared) return tl::unexpected(prepared.error());
    // An empty list also keeps Solve from sending the mesh here again.
    prepared->touching.clear();  // what still touches only shares a line or a point
    return united{merged->front().mesh, std::move(*prepared)};
}

/// Takes one result for each list of codes.
Result<std::vector<boolean_result_with_graph>> Solve(const csg::exact::mesh_data& firstData, vtkPolyData* first,
                                                     const csg::exact::mesh_data& secondData, vtkPolyData* second,
                                                     const std::vector<codes>& wanted, bool curves, Job& job) {
    // Asks the first code of the first list alone, so a filter or split there holds for the whole
    // call.
    const auto has = [&](std::uint16_t bits) { return (wanted[0][0] & bits) != 0; };
    const bool bodies = firstData.closed && secondData.closed && !has(csg::op::filters | csg::op::split);
    // Overlapping parts of one mesh are handled below only for two closed bodies. In the other
    // cases each mesh is united first and the call starts over with the results.
    if (!bodies && !(firstData.touching.empty() && secondData.touching.empty())) {
        const auto one = Unite(firstData, first, job), other = Unite(secondData, second, job);
        if (!one) return tl::unexpected(one.error());
        if (!other) return tl::unexpected(other.error());
        return Solve(one->data, one->mesh, other->data, other->mesh, wanted, curves, job);
    }
    std::unique_ptr<solved> all;
    // Each attempt gets a new solved, since build() fills it for one choice of own crossings.
    // Dividing has to come before placing the parts.
    const auto solve = [&](own_crossings own, bool corners) -> Status {
        all = std::make_unique<solved>(first, firstData, second, secondData);
        if (auto done = all->divided.build(firstData, secondData, own, job); !done) return done;
        return all->parts.classify(has(csg::op::filters), own != own_crossings::none, corners, job);
    };
    std::vector<boolean_result_with_graph> results;
    const auto take = [&]() -> Status {
        for (const codes& code : wanted) {
            if (all->parts.leak(code[0]))
                return Fail(Failure::Kind::BadInput,
                            "The cut runs through a hole in one of the meshes. Close its holes first.");
            // The first mesh's pieces give the curve, unless the result has none of them.
            const bool second_only =
                (code[0] & csg::op::sides) == csg::op::second_only || (code[0] & csg::op::second_wide);
            // 0 or 1 names the mesh that gives the curve, -1 asks for none.
            csg::exact::assembly made = csg::exact::assemble(all->divided, all->parts, code, curves ? second_only : -1);
            // Two bodies should give a closed result unless the code names a side, so an open one
            // shows that something crosses itself. BadInput then lets the tries below run.
            if (bodies && !has(csg::op::sides) && !made.closed)
                return Fail(Failure::Kind::BadInput, "The meshes can't be combined: they intersect themselves.");
            csg::exact::carry_point_data(first, second, all->divided, made);
            results.push_back(Take(std::move(made)));
        }
        return {};
    };
    const auto attempt = [&](own_crossings own, bool corners = false) -> Status {
        // Results of a failed try must not mix with the next one's: take() may have stopped after
        // the first of two.
        results.clear();
        const Status done = solve(own, corners);
        return done ? take() : done;
    };
    // Sound meshes never cross themselves. For others all their own crossings count too, which takes longer.
    const bool touching = bodies && !(firstData.touching.empty() && secondData.touching.empty());
    Status done = attempt(touching ? own_crossings::between_parts : own_crossings::none);
    // Only bad input is worth another try. A cancel or any other failure goes straight to the
    // caller.
    const auto unsound = [&] { return !done && done.error().kind == Failure::Kind::BadInput; };
    // Read now, because the next attempt replaces all.
    const bool overlap = done && !touching && all->parts.overlap();
    if (bodies && (overlap || unsound())) {
        // The tries become more thorough: first as above, then with all own crossings, then with
        // corners too. Bodies with touching parts get a last try without own crossings. If the
        // first try worked but showed an overlap, its results are set aside here, since attempt()
        // empties the list, and come back when the later tries end in bad input.
        std::vector<boolean_result_with_graph> closed = std::move(results);
        done = attempt(own_crossings::all);
        if (unsound()) done = attempt(own_crossings::all, true);
        if (unsound() && touching) done = attempt(own_crossings::none);
        if (unsound() && overlap) {  // then at least closed, with the overlap still in it
            results = std::move(closed);
            done = {};
        }
    }
    if (!done) return tl::unexpected(done.error());
    return results;
}

boolean_result_with_graph One(std::vector<boolean_result_with_graph>&& results) {
    // One list of codes went in, so the front is the whole answer.
    return std::move(results.front());
}
result_pair<boolean_result_with_graph> Both(std::vector<boolean_result_with_graph>&& results) {
    // Sides gives two lists, the first mesh's before the second's, and the results keep that
    // order.
    return {std::move(results.front()), std::move(results.back())};
}

// A split that names no side becomes one of the first mesh only; other codes pass unchanged.
codes Adjusted(csg::boolean_operation_type code) {
    const auto bits = static_cast<std::uint16_t>(code);
    return {static_cast<std::uint16_t>(
        (bits & (csg::op::split | csg::op::sides)) == csg::op::split ? bits | csg::op::first_only : bits)};
}

/// A slice is one result for each mesh. Both side bits together mean that both keep their parts.
std::vector<codes> Sides(csg::slice_type code) {
    const auto bits = static_cast<std::uint16_t>(code);
    // With both side bits or none, the first list gets first_only and the second gets second_only,
    // while the other bits stay. If the code names second_only alone, the first list is 0 and the
    // second keeps the code as it is.
    const auto only = [&](std::uint16_t side, std::uint16_t other) -> std::uint16_t {
        return (bits & csg::op::sides) == other ? 0 : (bits & ~csg::op::sides) | side;
    };
    return {{only(csg::op::first_only, csg::op::second_only)}, {only(csg::op::second_only, csg::op::first_only)}};
}

}  // namespace

Result<std::vector<boolean_result_with_graph>> boolean_compute_handle::solve(
    const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
    vtkPolyData* second, const std::vector<codes>& wanted, bool curves, Job& job) {
    if (!firstData.m_content || !secondData.m_content)
        return Fail(Failure::Kind::BadInput, "A mesh wasn't prepared for booleans.");
    // The meshes have to be the ones that the handles were built from: their points are read again
    // here and used together with the prepared data.
    return Solve(firstData.m_content->data, first, secondData.m_content->data, second, wanted, curves, job);
}

Result<boolean_result_with_graph> boolean_compute_handle::compute_with_intersection_graph(
    const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
    vtkPolyData* second, csg::boolean_operation_type code, Job& job) {
    return solve(firstData, first, secondData, second, {Adjusted(code)}, true, job).map(One);
}

Result<result_pair<boolean_result_with_graph>> boolean_compute_handle::compute_with_intersection_graph(
    const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
    vtkPolyData* second, csg::slice_type code, Job& job) {
    return solve(firstData, first, secondData, second, Sides(code), true, job).map(Both);
}

Result<boolean_result_with_graph> boolean_compute_handle::symmetric_difference(const boolean_data_handle& firstData,
                                                                               vtkPolyData* first,
                                                                               const boolean_data_handle& secondData,
                                                                               vtkPolyData* second, Job& job) {
    // Both differences stand in one list, so they end up in one mesh; two lists would give two.
    return solve(firstData, first, secondData, second, {{csg::op::left_difference, csg::op::right_difference}}, true,
                 job)
        .map(One);
}

Result<boolean_result> boolean_compute_handle::compute(const boolean_data_handle& firstData, vtkPolyData* first,
                                                       const boolean_data_handle& secondData, vtkPolyData* second,
                                                       csg::boolean_operation_type code, Job& job) {
    return solve(firstData, first, secondData, second, {Adjusted(code)}, false, job).map(One);
}

Result<result_pair<boolean_result>> boolean_compute_handle::compute(const boolean_data_handle& firstData,
                                                                    vtkPolyData* first,
                                                                    const boolean_data_handle& secondData,
                                                                    vtkPolyData* second, csg::slice_type code,
                                                                    Job& job) {
    return solve(firstData, first, secondData, second, Sides(code), false, job).map(Both);
}

namespace {

/// Prepares both meshes and calls run(handle, firstData, secondData).
template <class Run>
auto Prepared(vtkPolyData* first, vtkPolyData* second, Run&& run)
    -> decltype(run(std::declval<boolean_compute_handle&>(), std::declval<boolean_data_handle&>(),
                    std::declval<boolean_data_handle&>())) {
    boolean_data_handle firstData, secondData;
    Status firstDone, secondDone;
    // Each build writes to its own handle and status, so the two can run side by side. If both
    // fail, the caller gets the first mesh's error.
    thread::invoke([&] { firstDone = firstData.build(first); }, [&] { secondDone = secondData.build(second); });
    if (!firstDone) return tl::unexpected(firstDone.error());
    if (!secondDone) return tl::unexpected(secondDone.error());
    boolean_compute_handle handle;
    return run(handle, firstData, secondData);
}

}  // namespace

Result<boolean_result> boolean(vtkPolyData* first, vtkPolyData* second, csg::boolean_operation_type code, Job& job) {
    // Prepares both meshes for this one call. For a mesh used in many, keeping a
    // boolean_data_handle spares that.
    return Prepared(first, second,
                    [&](auto& handle, auto& a, auto& b) { return handle.compute(a, first, b, second, code, job); });
}

Result<result_pair<boolean_result>> boolean(vtkPolyData* first, vtkPolyData* second, csg::slice_type code, Job& job) {
    return Prepared(first, second,
                    [&](auto& handle, auto& a, auto& b) { return handle.compute(a, first, b, second, code, job); });
}

Result<boolean_result_with_graph> boolean_with_graph(vtkPolyData* first, vtkPolyData* second,
                                                     csg::boolean_operation_type code, Job& job) {
    return Prepared(first, second, [&](auto& handle, auto& a, auto& b) {
        return handle.compute_with_intersection_graph(a, first, b, second, code, job);
    });
}

Result<result_pair<boolean_result_with_graph>> boolean_with_graph(vtkPolyData* first, vtkPolyData* second,
                                                                  csg::slice_type code, Job& job) {
    return Prepared(first, second, [&](auto& handle, auto& a, auto& b) {
        return handle.compute_with_intersection_graph(a, first, b, second, code, job);
    });
}

Result<boolean_result_with_graph> symmetric_difference(vtkPolyData* first, vtkPolyData* second, Job& job) {
    return Prepared(first, second, [&](auto& handle, auto& a, auto& b) {
        return handle.symmetric_difference(a, first, b, second, job);
    });
}

Status intersection_grapher::prepare(vtkPolyData* first) {
    // extract_graph() reads this mesh's points again, so it must not change after prepare().
    m_first = first;
    return m_data.build(first);
}

Result<intersection_curve> intersection_grapher::extract_graph(vtkPolyData* second, Job& job) const {
    if (!m_data.m_content) return Fail(Failure::Kind::BadInput, "A mesh wasn't prepared for booleans.");
    // The second mesh is prepared on each call, the first only in prepare(), so one grapher can be
    // tried against many meshes.
    boolean_data_handle secondData;
    if (auto done = secondData.build(second); !done) return tl::unexpected(done.error());
    const csg::exact::space in(View(m_first), View(second));
    // Only the curve is looked for; no parts are placed and no mesh is put together.
    auto found = csg::exact::arrangement(in).find_curve(m_data.m_content->data, secondData.m_content->data, job);
    if (!found) return tl::unexpected(found.error());
    intersection_curve result;
    result.lines = Chains(found->edges, static_cast<int>(found->points.size()));
    // The lines name points by number, so the order has to stay.
    for (const vec3d& p : found->points) result.points.emplace_back(p);
    return result;
}

}  // namespace ml::vtk
