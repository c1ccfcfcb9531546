#pragma once

#include "VexelView/scene/TObject3D.h"

/// Base of the scene objects that steer the views instead of belonging to the plan. The windows of the present
/// layout own them.
class TControl3D : public TObject3D {
    Q_OBJECT

public:
    explicit TControl3D(PlannerHost& host);

    void Init() override;
    /// Finds the layout's windows anew. Until the next call they are the owners.
    void LayoutChanged() override;
    bool IsVisibleOnSender(const IxPlannerView* view) const override;
    /// Gives the axial window's contrast to the other plain slices.
    virtual void UpdateContrast();

    /// The layout's main 3-D view, or null.
    IxPlannerView3D* View3D() const { return m_view3D.get(); }

protected:
    void AddTMJOwners();
    /// Unit display direction in which a direction of the volume runs on a view. False when it points at the user.
    static bool GetAxis2DForm3D(double* out, const VolumeVector& direction, const IxPlannerView* view);

private:
    GuardedPtr<IxPlannerView3D> m_view3D;
};
