#pragma once

#include "VexelView/measure/TItem2D.h"

/// What is known of a region: its size, and the values inside it on the slice where it lies.
struct RegionStatistic {
    double Area = 0;    ///< mm²
    double Length = 0;  ///< perimeter, mm
    double Avg = 0, Max = 0, Min = 0;
    double StdDev = -1;  ///< -1: no values, as in 3-D views

    friend bool operator==(const RegionStatistic&, const RegionStatistic&) = default;
};

/// A closed outline: a region of interest on a slice, or what shall be cut out of the volume, drawn in the 3-D view.
class TPolygon : public TItem2D {
    Q_OBJECT

public:
    /// `type`: _ROI_OBJECT or _SCULPTING_OBJECT.
    explicit TPolygon(PlannerHost& host, TObjectType type = _ROI_OBJECT) : TItem2D(host, type, 500) {}

    /// Measures it on what the view shows. Places outside the slice don't count.
    void CalculateStatistic(xViewWidgetBase& view);
    const RegionStatistic& Statistic() const { return m_statistic; }

    /// Cuts what lies behind the outline in this view, or all the rest when it is inverted, as one undo step of the
    /// volume.
    Status CutSculptingPolygon(const xViewWidgetBase& view);
    void SetInverted(bool inverted) { m_inverted = inverted; }
    bool IsInverted() const { return m_inverted; }
    void EndDraw() override;

    QString TextFor(const std::vector<VolumePoint>& points) const override;
    void UpdateStatusInfo(Object3DMode mode) override;
    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

protected:
    void RestoreState(const UndoState& state) override;

private:
    RegionStatistic m_statistic;
    bool m_inverted = false;
};
