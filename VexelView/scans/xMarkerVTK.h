#pragma once

#include <map>

#include "VexelView/items/TItem3D.h"

/// A numbered point that the user set while a scan is matched, with the surface around it that is compared.
class xMarkerVTK : public TItem3D {
    Q_OBJECT

public:
    xMarkerVTK(PlannerHost& host, const VolumePoint& place, int number);
    ~xMarkerVTK() override;

    /// In millimetres; 0 shows none.
    void SetOuterSphereRadius(double radius);
    /// The colour is the same on both sides.
    static QColor Color(int number);

    void SetModified(bool) override {}  // nothing of the plan
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;

private:
    class Label;

    std::unique_ptr<TPolyObjectVTK> m_around;
    std::map<const IxPlannerView*, std::unique_ptr<Label>> m_labels;
};
