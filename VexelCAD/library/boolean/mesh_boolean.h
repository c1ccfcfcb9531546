#pragma once

#include <vtkPolyData.h>
#include <vtkSmartPointer.h>

#include <memory>
#include <utility>
#include <vector>

#include "VexelCAD/library/boolean/codes.h"
#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Booleans of two triangle meshes. Every decision is exact, so two closed meshes give a closed mesh, whatever faces,
/// edges or points they share; when that can't be, the call fails and says why. Only the new points are rounded, at
/// the very end. Faces that both meshes share count once, or not at all where they would enclose nothing.
///
/// Against a mesh that isn't closed, parts count as inside when they lie behind its surface where they touch it.
/// Points are in single precision unless one input has doubles. Inputs are only read.
namespace ml::vtk {

template <class Id>
struct boolean_result_t {
    vtkSmartPointer<vtkPolyData> mesh;
    /// 0, then the ends of: the first mesh's whole triangles, those made from its divided ones, the same for the
    /// second.
    std::array<Id, 5> polygon_offsets{};
    /// 0, then the ends of: points of the first mesh, points of the second, new points.
    std::array<Id, 4> point_offsets{};
};

template <class Id>
struct boolean_result_with_graph_t : boolean_result_t<Id> {
    /// The lines along which the meshes meet, as points of the result. A closed one repeats its first point.
    topology::id_lists graph;
};

using boolean_result = boolean_result_t<int>;
using boolean_result_with_graph = boolean_result_with_graph_t<int>;
template <class T>
using result_pair = std::pair<T, T>;

Result<boolean_result> boolean(vtkPolyData* first, vtkPolyData* second, csg::boolean_operation_type code,
                               Job& job = Job::Silent());
/// The parts of the first mesh, and those of the second.
Result<result_pair<boolean_result>> boolean(vtkPolyData* first, vtkPolyData* second, csg::slice_type code,
                                            Job& job = Job::Silent());
Result<boolean_result_with_graph> boolean_with_graph(vtkPolyData* first, vtkPolyData* second,
                                                     csg::boolean_operation_type code, Job& job = Job::Silent());
Result<result_pair<boolean_result_with_graph>> boolean_with_graph(vtkPolyData* first, vtkPolyData* second,
                                                                  csg::slice_type code, Job& job = Job::Silent());

/// (First - second) and (second - first) in one mesh.
Result<boolean_result_with_graph> symmetric_difference(vtkPolyData* first, vtkPolyData* second,
                                                       Job& job = Job::Silent());

/// What booleans need to know of one mesh, for many of them with the same mesh. Once built it is only read, by any
/// number of threads; the mesh must stay as it is.
class boolean_data_handle {
public:
    boolean_data_handle();
    ~boolean_data_handle();
    boolean_data_handle(boolean_data_handle&&) noexcept;
    boolean_data_handle& operator=(boolean_data_handle&&) noexcept;
    Status build(vtkPolyData* mesh);

private:
    friend class boolean_compute_handle;
    friend class intersection_grapher;
    struct content;
    std::unique_ptr<content> m_content;
};

/// Runs booleans of prepared meshes. Each data handle must have been built from the mesh given with it.
class boolean_compute_handle {
public:
    Result<boolean_result> compute(const boolean_data_handle& firstData, vtkPolyData* first,
                                   const boolean_data_handle& secondData, vtkPolyData* second,
                                   csg::boolean_operation_type code, Job& job = Job::Silent());
    Result<result_pair<boolean_result>> compute(const boolean_data_handle& firstData, vtkPolyData* first,
                                                const boolean_data_handle& secondData, vtkPolyData* second,
                                                csg::slice_type code, Job& job = Job::Silent());
    Result<boolean_result_with_graph> compute_with_intersection_graph(
        const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
        vtkPolyData* second, csg::boolean_operation_type code, Job& job = Job::Silent());
    Result<result_pair<boolean_result_with_graph>> compute_with_intersection_graph(
        const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
        vtkPolyData* second, csg::slice_type code, Job& job = Job::Silent());
    Result<boolean_result_with_graph> symmetric_difference(const boolean_data_handle& firstData, vtkPolyData* first,
                                                           const boolean_data_handle& secondData, vtkPolyData* second,
                                                           Job& job = Job::Silent());

private:
    /// One result for each list of codes.
    static Result<std::vector<boolean_result_with_graph>> solve(
        const boolean_data_handle& firstData, vtkPolyData* first, const boolean_data_handle& secondData,
        vtkPolyData* second, const std::vector<std::vector<std::uint16_t>>& wanted, bool curves, Job& job);
};

/// The lines along which two meshes meet. A closed one repeats its first point; where the second mesh's outside is the
/// side that its triangles face, the first mesh's part inside lies on their left.
struct intersection_curve {
    topology::id_lists lines;
    std::vector<vec3f> points;
};

/// Finds them for one mesh and many others, from any number of threads at once. Neither mesh needs to be closed.
class intersection_grapher {
public:
    /// The mesh must stay as it is and outlive this object.
    Status prepare(vtkPolyData* first);
    Result<intersection_curve> extract_graph(vtkPolyData* second, Job& job = Job::Silent()) const;

private:
    vtkPolyData* m_first = nullptr;
    boolean_data_handle m_data;
};

}  // namespace ml::vtk
