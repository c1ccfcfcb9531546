#pragma once

#include "VexelCAD/tools/base/xWidget.h"

/// What the tools have in common that change one mesh. They end with their object.
class xMeshEditWidget : public xWidget, private IxObjectsChangeEvent {
public:
    explicit xMeshEditWidget(xMeshLabel* object, bool undo = true);
    ~xMeshEditWidget() override;

protected:
    /// As Apply, for the tool's own object, which keeps its colours. An edit that leaves nothing counts as failed.
    bool Edit(const std::function<Status(xPolyData& mesh, Job& job)>& edit);
    /// Computes something from a copy of the mesh behind the progress window; the object stays. After a failure the
    /// user knows why.
    bool Compute(const std::function<Status(xPolyData& mesh, Job& job)>& work) const;
    /// A length in the object's frame.
    double ToOwn(double millimetres) const;
    ml::vec3f ToWorld(const ml::vec3f& own) const;
    ml::vec3f ToOwn(const ml::vec3d& world) const;
    bool IsObjectAlive() const { return static_cast<bool>(m_alive); }

    xMeshLabel* const m_object;

private:
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;

    const int m_id;
    const qv::is_live_t m_alive;
};
