#pragma once

#include "VexelView/items/CatalogueRecords.h"
#include "VexelView/items/GuideSolids.h"
#include "VexelView/items/TItem3D.h"

class TNerve;
class TSurface;

/// What the plan has of the canal below an implant or pin: only a confirmed one tells that it is far enough.
enum class KnownCanal { None, Proposed, Confirmed };

/// The end of an item about which it turns.
enum class TurnAbout { Top = 1, Bottom = 2 };

/// A fixation pin, and the base of the implant: a body with a guide sleeve on its axis.
class TPin : public TItem3D {
    Q_OBJECT

public:
    explicit TPin(PlannerHost& host);
    ~TPin() override;

    void SetPinInfo(const TPinInfo& info);
    const TPinInfo& GetPinInfo() const { return m_plan.Pin; }

    // Place.
    void SetPose(const ItemPose& pose) override;
    VolumePoint GetRotateOrigin(TurnAbout end) const;
    /// Turns about an end by a right-handed angle.
    void RotateImplantFi(double radians, const VolumeVector& axis, TurnAbout end);
    /// Follows a drag from one point to another around an end.
    void Rotate(const VolumePoint& from, const VolumePoint& to, const VolumeVector& axis, TurnAbout end);
    /// Points the axis at `target`, keeping the end in place.
    void RotateNormal(const VolumePoint& target, TurnAbout end);
    /// Where the handles for turning lie: at the lower and the upper end, or a little beyond them.
    void GetRotatePoints(VolumePoint& bottom, VolumePoint& top, bool beyond) const;
    virtual VolumeVector GetProstheticAxis() const { return Pose().Axis; }

    // The sleeve.
    virtual void SetSleeveParameters(const TSleeveInfo& info);
    /// The record, and a line that describes it.
    QString GetSleeveParameters(TSleeveInfo& info) const;
    const TSleeveInfo& SleeveInfo() const { return m_plan.Sleeve; }
    QString getSleeveName() const { return QString::fromStdString(m_plan.Sleeve.name); }
    /// A sleeve was chosen and its sizes are known, so that a guide can be made for it.
    bool HasSleeve() const;
    /// One was chosen, but its catalogue doesn't tell how large it is.
    bool LacksSleeveSizes() const { return !m_plan.Sleeve.name.empty() && !m_plan.Sleeve.HasSizes(); }
    /// Millimetres by which the sleeve was moved from where its catalogue puts it.
    double SleeveChange() const;
    void SetSleeveVisibility(bool visible);
    bool GetSleeveVisibility() const { return m_plan.SleeveVisible; }
    TPolyObjectVTK* GetSleevePolyObject() const { return m_sleeve.get(); }
    /// The same body where it stands, also while it is hidden. Null without a sleeve.
    std::unique_ptr<TPolyObjectVTK> MakeSleeve() const;
    /// How high the scan that guides lie on reaches into the sleeve's way: millimetres above the top, -1 when it stays
    /// clear of it.
    double CalculateMinimalSleeveDistance() const;

    // What guides and printed models need at the item. Shown while they are designed, and not part of the plan.
    void ShowGuide(bool show, solids::GuidePart part = solids::GuidePart::Whole);
    void ShowModelTool(bool show, solids::ModelPart part = solids::ModelPart::Whole);
    /// The same bodies where they stand, without showing them. Null when the piece has no extent.
    std::unique_ptr<TPolyObjectVTK> MakeGuide(solids::GuidePart part) const;
    std::unique_ptr<TPolyObjectVTK> MakeModelTool(solids::ModelPart part) const;
    TPolyObjectVTK* GetGuidePolyObject() const { return m_guide.get(); }
    TPolyObjectVTK* GetModelToolPolyObject() const { return m_modelTool.get(); }
    void SetModelInfo(const TModelInfo& info);
    const TModelInfo& GetModelInfo() const { return m_plan.Model; }

    // Views and look.
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    int ContainsProp(const vtkProp* prop) const override;
    void SetVisible(bool on) override;

    // Conflicts. The items are marked; the result tells whether there is one.
    bool CheckCollision(TPin& other);
    bool CheckCollision(const TSurface& scan);  ///< which may only not reach into the sleeve
    bool CheckObjectCollision(TNerve& nerve);
    bool CheckOutside();  ///< of the images, where nobody can tell what it stands in
    void ResetCollisionColors() override;
    QString GetCollisionStatus() const override;
    /// Shows a sleeve in yellow that was moved by hand and is in nobody's way.
    void MarkSleeveChange();
    /// Whether the canal beside it is known, so that no finding means that there is none.
    void SetKnownCanal(KnownCanal canal) { m_canal = canal; }
    KnownCanal GetKnownCanal() const { return m_canal; }
    bool IsNerveChecked() const { return m_canal == KnownCanal::Confirmed; }
    bool HasSleeveCollision() const { return m_sleeveCollision; }
    /// Millimetres from the body to the wall of the canal; 0 when they touch.
    double DistanceToCanal(const TNerve& nerve) const;
    /// The body with the margin that should stay free; null without one.
    TPolyObjectVTK* GetCollisionObject() const { return m_zone.get(); }

    // Project.
    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    Status LoadFromMinXML(const xVarororAzerudiDocument& document, const QString& prefix) override;
    void SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;

protected:
    /// All that makes up a pin besides its place. Bodies are built from it, undo and projects keep it.
    struct Plan {
        TPinInfo Pin;
        TSleeveInfo Sleeve;
        TModelInfo Model;
        bool SleeveVisible = false;
    };

    virtual ItemMeshPtr MakeMesh() const;
    std::any Values() const override { return m_plan; }
    void SetValues(const std::any& values) override { m_plan = std::any_cast<const Plan&>(values); }
    void Rebuild() override;
    /// Whether the sleeve cuts into a scan.
    virtual bool SleeveHits(const TSurface& scan) const;
    /// By how many degrees the sleeve is turned about the axis.
    virtual double SleeveTurn() const { return 0; }
    /// How far the connection reaches above the point from which attachments are measured.
    virtual double ConnectorHeight() const { return 0; }
    std::vector<TPolyObjectVTK*> Bodies() const override;
    /// Attachments along the axis: `mm` above the top.
    void PlaceOnAxis(TPolyObjectVTK* part, double mm) const;
    std::unique_ptr<TPolyObjectVTK> MakePart(ItemMeshPtr mesh, const QColor& color) const;

    Plan m_plan;
    std::unique_ptr<TPolyObjectVTK> m_sleeve, m_zone, m_guide, m_modelTool;

private:
    void RebuildSleeve();
    void PlaceSleeve(TPolyObjectVTK& sleeve) const;
    /// From where a sleeve's distance counts, in millimetres above the top: a pin's tip, an implant's platform.
    double SleeveBase() const;
    std::array<TPolyObjectVTK*, 4> Attached() const {
        return {m_sleeve.get(), m_zone.get(), m_guide.get(), m_modelTool.get()};
    }

    bool m_sleeveCollision = false;
    KnownCanal m_canal = KnownCanal::Confirmed;
};
