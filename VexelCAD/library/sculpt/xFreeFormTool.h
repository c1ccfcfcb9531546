#pragma once

#include <memory>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelCAD/library/sculpt/boxes.h"
#include "VexelCAD/library/sculpt/mesh_change.h"
#include "VexelCAD/library/sculpt/rings.h"

class vtkAbstractTransform;

namespace xml {

/// Works the surface of a mesh like wax, a dab at a time. Only what lies under the brush is read and written, and all
/// tables follow there; whoever shows the mesh is told by the caller. Places are in the mesh's frame, radii in the
/// world. Protected points stay where they are, and no dab folds the surface.
/// Every operation takes the vertex under the brush, out of whose surroundings it doesn't jump.
class xFreeFormTool {
public:
    /// All of these belong to the caller and live longer. The mesh needs points and triangles.
    xFreeFormTool(xPolyData* mesh, vtkAbstractTransform* transform, std::vector<unsigned char>& protection);
    xFreeFormTool(const xFreeFormTool&) = delete;
    xFreeFormTool& operator=(const xFreeFormTool&) = delete;

    /// False when somebody else has changed the mesh; a new tool is needed then.
    bool is_current() const { return m_time == m_mesh->structure_mod_time(); }
    /// After the caller marked the mesh modified.
    void set_current() { m_time = m_mesh->structure_mod_time(); }

    ml::rtree::ray_hit first_hit(const ml::rtree::ray& ray) const { return m_boxes.first_hit(ray, surface()); }
    /// The vertex of the nearest triangle that is nearest to a place; -1 for an empty mesh.
    int closest_vertex(const ml::vec3f& place) const;

    /// What changes between these is one step that can be taken back.
    void begin_stroke();
    ml::sculpt::mesh_change end_stroke();
    /// Swaps states as the change itself does, and keeps the tables.
    void swap(ml::sculpt::mesh_change& change);

    /// The vertices nearer to the centre than the radius that hang together with the given one.
    void UpdateLocalRegion(int center_id, const ml::vec3f& centre, float radius);
    const std::vector<int>& GetNodesInsideRegion() const { return m_nodes; }
    /// Of the region's edges, in the world; 0 without any.
    float mean_edge_length() const { return m_meanEdge; }
    float max_edge_length() const { return m_maxEdge; }
    /// The region's border as segments, two points each, `lift` above the surface.
    std::vector<ml::vec3f> outline(const ml::vec3f& centre, float radius, float lift) const;

    /// Raises the surface under the brush by `strength`, or lowers it, and evens it out on the way.
    void LocalAddRemoveMaterial(int center_id, const ml::vec3f& centre, float radius, float strength);
    /// `fill_only`: points only move outwards.
    void LocalLaplacianSmoothing(int center_id, const ml::vec3f& centre, float radius, float strength, int iterations,
                                 bool fill_only);
    /// Flattens what stands above a plane `depth` below the surface as it was when the stroke began.
    void LocalScrape(int center_id, float radius, float depth);
    /// Evens out what the stroke has scraped.
    void EndLocalScrape();
    /// Takes hold of the surroundings of a vertex, up to twice the radius away, to pull them.
    void BeginLocalTranslate(int center_id, float radius);
    /// The same for points of one's own choice, each with the share of the way that it goes along.
    void hold(std::vector<int> points, std::vector<float> weights);
    void LocalTranslate(const ml::vec3f& motion);
    void EndLocalTranslate() { m_held.clear(); }
    /// Puts points where somebody else wants them, though that may turn the surface right round. Protected ones stay.
    void place(std::span<const int> points, std::span<const ml::vec3f> to);
    /// Those that share a triangle with a point.
    std::vector<int> neighbours(int point) const;
    /// The triangles that use any of the points, each once.
    std::vector<int> triangles_around(std::span<const int> points);

    /// Gives the triangles under the brush edges of about the target length. The surroundings fit as before. Points
    /// get other numbers: `center_id` becomes the vertex nearest to the centre. False when nothing changed.
    bool local_remesh(int& center_id, const ml::vec3f& centre, float radius,
                      std::span<const ml::csg::remesh_operation_t> operations,
                      const ml::csg::remesh_parameters& parameters);

private:
    struct patch;
    struct slope;
    ml::sculpt::boxes::surface surface() const { return {m_mesh->Points(), m_mesh->Triangles()}; }
    ml::vec3f* face_normals() const { return reinterpret_cast<ml::vec3f*>(m_mesh->GetPolyNormalsPointer()); }
    ml::vec3f* point_normals() const { return reinterpret_cast<ml::vec3f*>(m_mesh->GetPointNormalsPointer()); }
    bool is_protected(int point) const { return !m_protection.empty() && m_protection[point]; }
    float world_length2(const ml::vec3f& way) const;

    void Connect(int seed, const ml::vec3f& centre, float radius);
    void CopyAndExcludeProtectedNodes(std::vector<int>& ids, std::vector<float>& distances2) const;
    /// Where points come to lie when their neighbours pull them so many times, each with its own weight.
    std::vector<ml::vec3f> relaxed(std::span<const int> ids, std::span<const float> weights, int iterations,
                                   bool outwards = false);
    void restore_volume(std::span<const int> ids, std::span<const float> weights, std::vector<ml::vec3f>& to);
    ml::vec3f original(int point) const;
    std::vector<slope> picture_slopes(std::span<const int> ids) const;
    void keep_picture(std::span<const int> ids, const std::vector<slope>& slopes);
    /// Moves points as far towards their new places as the surface stays unfolded.
    void move(std::span<const int> ids, const std::vector<ml::vec3f>& to);
    void follow(std::span<const int> triangles);
    void mark_modified(bool triangles);

    std::optional<patch> cut_patch(int center_id, const ml::vec3f& centre, float radius);
    float sharpest_fold(const patch& part) const;
    std::vector<int> at_edge(int a, int b, bool inside) const;
    void replace(const patch& fresh);
    void link(int triangle);
    void unlink(int triangle);
    void fill_holes(const std::vector<int>& points, const std::vector<int>& triangles, std::vector<int>& fresh);
    void resize_tables();
    void forget_region();

    xPolyData* const m_mesh;
    vtkAbstractTransform* const m_transform;
    std::vector<unsigned char>& m_protection;
    unsigned long long m_time = 0;
    ml::sculpt::rings m_rings;
    ml::sculpt::boxes m_boxes;
    std::optional<ml::sculpt::recorder> m_stroke;

    float m_matrix[3][3]{};
    std::vector<int> m_nodes, m_reached;  ///< the region, and all that the search for it has seen
    std::vector<float> m_distances2;
    std::vector<unsigned char> m_flags;  ///< of each point, from the last search: 1 region, 2 beside it
    std::vector<unsigned char> m_marks;  ///< of each point, scratch; 0
    std::vector<int> m_pointSlots;       ///< of each point, scratch; -1
    std::vector<int> m_slots;            ///< of each triangle, scratch; -1
    float m_meanEdge = 0, m_maxEdge = 0;
    std::vector<int> m_held, m_scraped;
    std::vector<float> m_weights;
};

}  // namespace xml
