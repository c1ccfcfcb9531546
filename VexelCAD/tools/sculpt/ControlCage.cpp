/*
 * Deforms a whole mesh through a closed cage of control points laid around its bounds. A drag is
 * BeginMove, which puts the present coordinates into the history, then Move for each step, then
 * EndMove. The deformer is bound to the point arrays of the mesh and the cage, so coordinates
 * change in place, and the modification time of the mesh is taken again after each change made
 * here; a time that differs means that the mesh was changed elsewhere.
 */
#include "VexelCAD/tools/sculpt/ControlCage.h"

#include <vtkTransform.h>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/deform/xMeanValueMeshDeform.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Rings of eight at the bottom, in the middle and at the top, and the middles of both ends.
xPolyDataPtr MakeCage(const double* bounds) {
    constexpr int Around[8][2]{{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}, {1, 2}, {0, 2}, {0, 1}};
    const auto at = [&](int axis, int place) {
        return bounds[2 * axis] + (bounds[2 * axis + 1] - bounds[2 * axis]) * place / 2;
    };
    vtkNew<vtkPoints> points;
    // Ids run upwards: 0 is the middle of the bottom, 1 to 8 the bottom ring, 9 to 16 the middle
    // one, 17 to 24 the top one, and 25 the middle of the top. Adding 8 therefore leads to the
    // point straight above in the next ring.
    points->InsertNextPoint(at(0, 1), at(1, 1), at(2, 0));
    for (int height = 0; height < 3; ++height)
        for (const auto& [x, y] : Around) points->InsertNextPoint(at(0, x), at(1, y), at(2, height));
    points->InsertNextPoint(at(0, 1), at(1, 1), at(2, 2));
    constexpr long long Bottom = 0, Top = 25;
    std::vector<ml::triangle_ids> triangles;
    // Each step closes one of eight sectors between `k` and the point before it, `p`, which for 1
    // is 8. Six triangles a sector make 48, all wound so that they face outwards.
    for (int k = 1; k <= 8; ++k) {
        const long long p = k == 1 ? 8 : k - 1;
        triangles.insert(triangles.end(), {{k, p, Bottom},
                                           {p + 8, p, k},
                                           {k, k + 8, p + 8},
                                           {p + 16, p + 8, k + 8},
                                           {k + 8, k + 16, p + 16},
                                           {p + 16, k + 16, Top}});
    }
    auto cage = MakePolyData();
    cage->SetPoints(points);
    cage->SetPolys(ml::vtk::memory::make_polys(triangles));
    return cage;
}

}  // namespace

/// Swaps coordinates in place, so that the cage stays bound to them.
class ControlCage::Undo : public xUndoData {
public:
    // Copies the coordinates as they are now, so it has to be made before the first move. The weak
    // pointer lets the history outlive the cage; it is empty unless a `shared_ptr` owns the cage.
    explicit Undo(ControlCage& cage)
        : m_object(cage.m_object),
          m_tool(cage.weak_from_this()),
          m_points(Copy(m_object->GetMesh())),
          m_cage(Copy(cage.m_cage.get())) {}
    void OnUndo() override {
        const auto tool = m_tool.lock();
        // Asked before the swap, because the answer depends on the modification time. A cage that
        // no longer fits the mesh keeps its points and its old time.
        const bool current = tool && tool->IsCurrent();
        std::swap_ranges(m_points.begin(), m_points.end(), m_object->GetMesh()->Points().begin());
        if (current) std::swap_ranges(m_cage.begin(), m_cage.end(), tool->m_cage->Points().begin());
        m_object->PointsModified();
        if (current) tool->m_time = m_object->GetMesh()->structure_mod_time();
    }
    // After a swap the entry holds the other state, so the same swap leads back.
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_points.size() * sizeof(vec3f) / 1000; }

private:
    static std::vector<vec3f> Copy(xPolyData* mesh) {
        const auto points = mesh->Points();
        return {points.begin(), points.end()};
    }
    xMeshLabel* m_object;
    std::weak_ptr<ControlCage> m_tool;
    std::vector<vec3f> m_points, m_cage;
};

ControlCage::ControlCage(xMeshLabel* object)
    : m_object(object),
      m_alive(object->track_lifetime()),
      m_model(object->GetMesh()->GetPoints()),
      m_cage(MakeCage(object->GetMesh()->GetBounds())),
      m_deform(std::make_unique<xMeanValueMeshDeform>(m_model, m_cage.get())),
      m_time(object->GetMesh()->structure_mod_time()) {}

ControlCage::~ControlCage() = default;

bool ControlCage::IsCurrent() const {
    // `m_alive` comes first, since the object may not be touched once it is gone.
    return m_alive && m_object->GetMesh()->GetPoints() == m_model &&
           m_object->GetMesh()->structure_mod_time() == m_time;
}

std::vector<vec3d> ControlCage::GetPoints() const {
    std::vector<vec3d> points;
    for (const vec3f& p : m_cage->Points())
        m_object->GetTransform()->TransformPoint(vec3d(p).data(), points.emplace_back().data());
    return points;
}

void ControlCage::BeginMove() {
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<Undo>(*this), QObject::tr("Global Deform"),
                                         TUndoEvent::Refresh);
    m_object->SetFastMeshModify(true, nullptr);
}

void ControlCage::Move(int point, const vec3d& way) {
    vec3d own;
    // Transformed as a vector, so the object's translation doesn't count, only its rotation and
    // scale: at a scale of 2, a way of 4 in the world is 2 here.
    m_object->GetInverseTransform()->TransformVector(way.data(), own.data());
    std::vector<vec3f> displacements(m_cage->GetNumberOfPoints());
    displacements[point] = vec3f(own);
    m_deform->TransformControlMesh(displacements);
    m_object->PointsModified();
    m_time = m_object->GetMesh()->structure_mod_time();
}

void ControlCage::EndMove() {
    m_object->SetFastMeshModify(false, nullptr);
    // Taken once more after fast modification is turned off, so that the cage still counts as
    // current for the next drag.
    m_time = m_object->GetMesh()->structure_mod_time();
}
