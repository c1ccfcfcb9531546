#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"

/// Takes points on the objects that are shown: four for a plane through them.
class xAddReferencePlaneWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{160};

    explicit xAddReferencePlaneWidget(xMeshLabel* surface) : xAddReferencePlaneWidget(surface, 4) {}

    /// Called with them, once the last click is done.
    std::function<void(const std::vector<ml::vec3d>& places)> OnFinished;
    /// Clicks then go through what stands before the surface.
    void KeepToSurface() { m_onSurface = true; }

    QString GetLabel() const override { return QObject::tr("Add Reference Plane"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

protected:
    xAddReferencePlaneWidget(xMeshLabel* surface, std::size_t needed);

private:
    void Tell();
    void Draw(const std::optional<ml::vec3d>& next);
    std::optional<ml::vec3d> Pick(int x, int y, xViewWidget* view) const;

    const std::size_t m_needed;
    bool m_onSurface = false;
    std::vector<ml::vec3d> m_places;
    vtkNew<vtkPolyData> m_balls, m_line;
    ToolActors m_actors;
};

/// Two, for a line between them.
class xAddReferenceLineWidget : public xAddReferencePlaneWidget {
public:
    static constexpr TTool Kind{340};

    explicit xAddReferenceLineWidget(xMeshLabel* surface) : xAddReferencePlaneWidget(surface, 2) {}

    QString GetLabel() const override { return QObject::tr("Add Reference Line"); }
};
