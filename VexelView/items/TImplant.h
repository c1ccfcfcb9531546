#pragma once

#include <array>
#include <functional>
#include <map>

#include "VexelView/items/TPin.h"

/// A dental implant with its prosthetic parts, sleeve and safety zone.
class TImplant : public TPin {
    Q_OBJECT

public:
    explicit TImplant(PlannerHost& host);

    void SetName(const QString& name) override;

    /// A record with the guid that the implant has already changes nothing. The platform stays where it is.
    void SetImplantInfo(const TImplantInfo& info);
    const TImplantInfo& GetImplantInfo() const { return m_implant.Info; }
    /// The body that the implant's record lacked. It stays where it is.
    void SetMesh(ItemMeshPtr mesh);
    /// Stands the platform on a point of the ridge, with the implant going down from it.
    void CreateImplantAt3DPoint(const VolumePoint& platform, const VolumeVector& axis);

    // Sizes in millimetres. Implants with a library mesh keep theirs.
    void SetDiameter(double diameter, double apex = -1);
    void SetLength(double length);  ///< the platform keeps its place
    double Diameter() const { return m_implant.Info.diameter; }
    double Length() const { return m_implant.Info.length; }

    // Sleeves with drill lengths: the drill stops at the sleeve, so its length tells how far above the implant that is.
    void SetSleeveParameters(const TSleeveInfo& info) override;
    /// Millimetres, in the catalogue's order.
    std::vector<double> DrillLengths() const;
    double GetDrillLengthMM() const { return m_implant.DrillLength; }
    void SetDrillLength(double mm);
    /// Takes the shortest drill whose sleeve stays clear of the scan.
    void SetDrillLengthAutomatically();

    // Prosthetic parts: _ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT, _SECONDARY_SCAN_ABUTMENT_OBJECT,
    // _IMPLANT_ANALOG_OBJECT and _PRIMARY_SCAN_ABUTMENT_OBJECT.
    void SetPartInfo(TObjectType part, const TAbutmentInfo& info);  ///< an empty record removes the part
    TAbutmentInfo GetPartInfo(TObjectType part) const;
    void SetAbutmentInfo(const TAbutmentInfo& info) { SetPartInfo(_ABUTMENT_OBJECT, info); }
    TAbutmentInfo GetAbutmentInfo() const { return GetPartInfo(_ABUTMENT_OBJECT); }
    /// Also of _IMPLANT_OBJECT and _SLEEVE_OBJECT.
    void SetPartVisibility(bool visible, TObjectType part);
    bool GetPartVisibility(TObjectType part) const;
    TPolyObjectVTK* GetPartPolyObject(TObjectType part) const;
    VolumeVector GetProstheticAxis() const override;
    /// Thin rods along the abutment and along the implant.
    std::array<const TPolyObjectVTK*, 2> GetCenterlines() const { return {m_topLine.get(), m_axisLine.get()}; }
    /// Swings the implant about the axis of its abutment, which stays, to an angle from where it began.
    void RotateAroundProsthetic(double radians);
    double GetProstheticRotation() const { return m_implant.ProstheticRotation * 180 / M_PI; }  ///< degrees

    /// The tooth that the implant stands for.
    void SetToothPosition(const QString& tooth) { m_implant.ToothPosition = tooth; }
    QString GetToothPosition() const { return m_implant.ToothPosition; }
    bool IsSetAsMainImplant() const { return m_main; }
    void SetAsMainImplant(bool main) { m_main = main; }

    /// The bone around it is shown.
    bool IsBoneDensity() const override;

    void SetPose(const ItemPose& pose) override;
    void SetVisible(bool on) override;
    void SetColorOn3D(const QColor& color) override;
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    int ContainsProp(const vtkProp* prop) const override;
    std::string GetStdInfoString() const override;
    QString GetStandardInfoString() const;  ///< name and size in a line
    QList<ContextCommand> SetupPopup(IxPlannerView* view) const override;
    PopupResult popupTriggered(const QString& command) override;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    Status LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    void SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;

protected:
    struct Part {
        TAbutmentInfo Info;
        bool Visible = true;
    };
    struct ImplantPlan {
        TImplantInfo Info;
        double ApexDiameter = 0;        ///< 0: as the diameter suggests
        double DrillLength = 0;         ///< millimetres; 0: the sleeve's distance stands by itself
        double ProstheticRotation = 0;  ///< not kept in projects
        std::map<TObjectType, Part> Parts;
        QString ToothPosition;
    };

    double ConnectorHeight() const override { return m_implant.Info.connectorHeight; }
    /// A sleeve with a flat side fits in as many ways as the connection has sides.
    double SleeveTurn() const override {
        const int sides = m_implant.Info.connectionSides;
        return sides > 0 ? SleeveInfo().connectionIndex * 360. / sides : 0;
    }
    ItemMeshPtr MakeMesh() const override;
    bool SleeveHits(const TSurface& scan) const override;
    std::vector<TPolyObjectVTK*> Bodies() const override;
    std::any Values() const override { return std::pair(m_plan, m_implant); }
    void SetValues(const std::any& values) override {
        std::tie(m_plan, m_implant) = std::any_cast<const std::pair<Plan, ImplantPlan>&>(values);
    }
    void Rebuild() override;

private:
    void PlaceParts();
    /// Drill length with the sleeve standing directly on the implant.
    double ShortestDrill() const;

    ImplantPlan m_implant;
    std::map<TObjectType, std::unique_ptr<TPolyObjectVTK>> m_parts;
    std::unique_ptr<TPolyObjectVTK> m_topLine, m_axisLine;
    bool m_main = false;
};
