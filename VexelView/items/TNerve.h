#pragma once

#include <memory>

#include "VexelView/items/TPolyObjectVTK.h"
#include "VexelView/panorama/TCurve3D.h"
#include "VexelView/panorama/TKochanekSpline.h"

/// The canal of a nerve: a tube along the points that the user sets, with an unseen wider one around it that implants
/// and pins mustn't touch.
class TNerve : public TCurve3D {
    Q_OBJECT

public:
    explicit TNerve(PlannerHost& host);
    ~TNerve() override;

    // Points along the canal. Each change builds the tube anew.
    bool AppendNewPoint(const VolumePoint& point);
    void DeletePoint(int index) override;
    void DeleteLastPoint();
    void SetPoints(const std::vector<VolumePoint>& points);
    void CreateSpline() override;
    const TCurveSource* GetSpline() const override { return &m_spline; }

    void SetDiameter(double mm);
    double GetDiameter() const { return m_diameter; }

    /// Null while there are fewer than two points.
    TPolyObjectVTK* GetPolyObject() const { return m_canal.get(); }
    const TPolyObjectVTK* WarningTube() const { return m_warning.get(); }

    void SetTransparency(int percent);  ///< 100 is opaque
    int GetTransparency() const { return m_transparency; }

    /// Something comes too close: the canal takes the colour of conflicts.
    void SetInCollision(bool collides);
    bool IsInCollision() const { return m_collides; }

    /// Found in the CT by the program, and not yet looked at by the user: nothing may rely on it alone.
    bool IsProposed() const { return m_proposed; }
    void SetProposed(bool proposed);

    void EndDraw() override;
    void ApplyTransform(const std::array<double, 16>& matrix) override;
    std::optional<ObjectFrame> GetFrame() const override;  ///< at the point being edited, or the last one
    void SetColor(const QColor& color) override;
    void SetVisible(bool on) override;
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    void UpdateStatusInfo(Object3DMode mode) override;
    PopupResult popupTriggered(const QString& command) override;
    /// The smooth line in millimetres, a point a line.
    Status ExportCurveToCVS(const QString& path) const;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    Status LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

private:
    struct State;
    double UnitsPerMm() const;
    void ShowColor();

    double m_diameter;
    int m_transparency = 100;
    bool m_collides = false, m_proposed = false;
    TKochanekSpline m_spline;
    std::unique_ptr<TPolyObjectVTK> m_canal, m_warning;
};
