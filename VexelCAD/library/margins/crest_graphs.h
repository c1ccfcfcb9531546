#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

class xPolyData;

/// Crest lines: where a surface is bent more than to either side of the line.
namespace ml::crest {

enum class kind { ridge, ravine };  ///< outer edges and grooves, for a mesh whose triangles look outwards

/// How a surface bends at a point. Positive where it bends towards its normal.
struct curvature {
    float max = 0, min = 0;
    float max_change = 0, min_change = 0;  ///< of each along its own direction
    vec3f max_direction, min_direction;    ///< unit vectors, with either sign
};

struct graph_feature {
    /// The curvature along the line, summed over its length. Sharp edges have the largest float.
    float curvature_integral = 0;
    float length = 0;
};

/// Lines of one kind as one graph. Connected points have the same number of `graph`.
struct lines {
    /// A place between two points of the mesh. On a sharp edge both are the same; amid a triangle, where lines meet,
    /// they are two of its corners.
    struct point {
        vec3f place;
        int vertex0, vertex1;
    };
    std::vector<point> points;
    std::vector<std::pair<int, int>> edges;
    std::vector<int> graph;  ///< of each point
    std::vector<graph_feature> features;

    /// For each point those joined to it.
    topology::id_lists neighbours() const;
};

/// What the search reads of a mesh. All of it must outlive the search.
struct surface {
    explicit surface(xPolyData* mesh);

    std::span<const vec3f> points;
    std::span<const triangle_ids> triangles;
    std::shared_ptr<const topology::point_poly_connectivity> around;
    std::shared_ptr<const topology::point_point_connectivity> next;
    std::vector<vec3f> triangle_normals, point_normals;  ///< unit vectors
};

struct graphs {
    lines smooth[2], sharp[2];     ///< by kind
    std::vector<curvature> bends;  ///< of each point of the mesh

    const lines& smooth_lines(kind k) const { return smooth[static_cast<int>(k)]; }
    const lines& sharp_lines(kind k) const { return sharp[static_cast<int>(k)]; }
};

/// All lines of a surface. Edges with a mean angle of `sharp_angle` or more, in radians, are sharp lines; beside them
/// no smooth ones are looked for. Incomplete after a cancel.
graphs compute_crest_graphs(const surface& mesh, float sharp_angle = 1.2566371f, Job& job = Job::Silent());

/// From a cubic surface through each point's neighbours and theirs.
std::vector<curvature> compute_curvature(const surface& mesh, std::span<const vec3f> points,
                                         std::span<const vec3f> normals);

}  // namespace ml::crest
