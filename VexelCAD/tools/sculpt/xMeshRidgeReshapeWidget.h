#pragma once

#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeWidget.h"

/// Pulls a cusp, or what lies between cusps: the surface follows as far as the crests or furrows around the place, and
/// keeps its shape on the way.
class xMeshRidgeReshapeWidget : public xMeshGlobalReshapeWidget {
public:
    static constexpr TTool Kind{197};

    explicit xMeshRidgeReshapeWidget(xMeshLabel* object) : xMeshGlobalReshapeWidget(object, "CuspsDeformation", 9) {}

    QString GetLabel() const override { return QObject::tr("Cusps Deformation"); }

private:
    std::unique_ptr<Grip> Take(Place& place) const override;
};
