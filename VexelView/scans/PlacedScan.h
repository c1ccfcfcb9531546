#pragma once

#include "VexelView/items/TItem3D.h"

/// A scan that is shown while it is matched, without being in the plan.
class PlacedScan : public TItem3D {
    Q_OBJECT

public:
    PlacedScan(PlannerHost& host, ItemMeshPtr mesh, const QColor& color) : TItem3D(host) {
        SetType(_SELECTION_OBJECT);  // which no project keeps
        SetBody(std::move(mesh));
        SetColor(color);
    }
    void SetModified(bool) override {}  // nothing of the plan
};
