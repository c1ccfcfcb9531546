#pragma once

#include "VexelCAD/tools/abutments/RingHandles.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"

/// Shapes the surface of an object by its control rings. Who switches the tool on knows how the surface follows them,
/// keeps each edit as a step, and shows the rings again when they have changed, also through undo.
class RingsWidget : public xMeshEditWidget {
public:
    explicit RingsWidget(xMeshLabel* surface);
    ~RingsWidget() override;

    /// What the surface becomes with other rings, for the eye while these are dragged.
    std::function<xPolyDataPtr(const abutments::Rings&)> Follow;
    std::function<void(const abutments::Rings&)> Keep;
    void SetRings(abutments::Rings rings, const ml::vec3f& axis) { m_handles.SetRings(std::move(rings), axis); }

private:
    void ShowFollowing(const abutments::Rings& rings);
    void ShowObject();

    RingHandles m_handles;
    vtkNew<vtkPolyData> m_following;
    ToolActors m_actors;
    bool m_hidden = false;
};

class xEditEmergencyProfilesWidget : public RingsWidget {
public:
    static constexpr TTool Kind{76};
    using RingsWidget::RingsWidget;
    QString GetLabel() const override { return QObject::tr("Edit Emergence Profiles"); }
};

class xCrownBridgeAbutmentsWidget : public RingsWidget {
public:
    static constexpr TTool Kind{81};
    using RingsWidget::RingsWidget;
    QString GetLabel() const override { return QObject::tr("Abutments"); }
};

/// Lets the input mode make the tools.
void RegisterAbutmentTools();
