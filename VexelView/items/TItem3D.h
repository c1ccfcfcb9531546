#pragma once

#include <any>
#include <memory>

#include "VexelView/items/TPolyObjectVTK.h"
#include "VexelView/scene/TObject3D.h"

class xViewWidgetBase;

/// Reasons for which an item is coloured. Projects and pages read the numbers.
enum CollisionType : int {
    _NO_COLLISION = 0x01,
    _IMPLANT_COLLISION = 0x02,
    _ZONE_COLLISION = 0x04,
    _SLEEVE_COLLISION = 0x08,
    _NERVE_COLLISION = 0x10,
    _ANATOMY_COLLISION = 0x20,
    _SLEEVE_CHANGED = 0x80,
    _GUIDE_OUTDATED = 0x100,  ///< see sources
    _OUTSIDE_IMAGES = 0x200,
};

/// Base of the plan items that are bodies. Whatever shows them sends them the views' events; they need nothing else to
/// appear in a view. Positions are volume units.
class TItem3D : public TObject3D {
    Q_OBJECT

public:
    using TObject3D::TObject3D;
    ~TItem3D() override;

    /// Null until the item has a shape and a place.
    TPolyObjectVTK* GetPolyObjectVTK() const { return Body.get(); }
    bool IsValid() const override { return IsDrawing() || Body; }
    /// By which designs know the item, whatever it is called. It goes with the project.
    const QString& Id() const;
    /// Builds the body there. `axis` points out of the bone.
    void InitVtkHandle(const VolumePoint& centre, const VolumeVector& axis, const VolumeVector& up);

    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    virtual bool IsVisibleOnView(const IxPlannerView* view) const;
    int ContainsProp(const vtkProp* prop) const override;
    /// How far away the body lies under a display position of a 3-D view; HUGE_VAL when it doesn't.
    double HitDistance(const xViewWidgetBase& view, int x, int y) const;

    // Place.
    const ItemPose& Pose() const;
    /// Everything that moves or turns the item ends here.
    virtual void SetPose(const ItemPose& pose);
    VolumePoint GetOrigin() const { return Pose().Position; }
    void SetPosition(const VolumePoint& position);
    void GetDirections(VolumeVector& axis, VolumeVector& up, VolumeVector& third) const;
    VolumePoint GetTopOfImplantPoint() const;
    /// Moves the item so that its top comes to lie there.
    void SetTopOfImplant(const VolumePoint& top);
    void Move(const VolumeVector& delta) override;
    /// Against the direction: a positive step along the view-up moves up on the screen.
    void MoveDelta(const VolumeVector& direction, double mm);
    std::optional<ObjectFrame> GetFrame() const override;
    void ApplyTransform(const std::array<double, 16>& matrix) override;
    /// Turn about the item's own axis, in degrees.
    double GetRotation() const { return m_rotation; }
    virtual void SetRotation(double degrees);

    // Look.
    void SetVisible(bool on) override;
    void SetSelected(bool on) override;
    void SetColor(const QColor& color) override;  ///< the item's own colour
    virtual void SetColorOn3D(const QColor& color);
    /// Whether a mesh with colours shows them while the item has this one.
    virtual bool ShowsMeshColors(const QColor& color) const { return color == GetOriginalColor(); }
    void SetTransparency(int percent);
    int GetTransparency() const { return m_transparency; }
    void SetBrightness(int percent);

    // Conflicts with other items.
    int GetCollisionType() const { return m_collisions; }
    /// A line for each conflict, such as "Nerve collision".
    virtual QString GetCollisionStatus() const;
    virtual void ResetCollisionColors();
    /// Marks the item and shows it in the collision colour, or in one that differs from its own.
    virtual void AddCollision(CollisionType type);

    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

protected:
    /// What the item is built from, besides its place and look. Undo and copies bring it back.
    virtual std::any Values() const { return {}; }
    virtual void SetValues(const std::any& /*values*/) {}
    /// Builds everything anew from that, where the item stands.
    virtual void Rebuild() {}
    /// The item's place and look in its project, with all that others keep there.
    void SaveBody(xVarororAzerudiDocument& document, const QString& prefix) const;
    Status LoadBody(const xVarororAzerudiDocument& document, const QString& prefix);
    Status LoadPose(const xVarororAzerudiDocument& document, const QString& prefix, ItemPose& pose) const;

    double UnitsPerMm() const;
    /// Makes the body anew from what the item is; null when it has no shape yet.
    void SetBody(ItemMeshPtr mesh);
    /// Those that are as transparent and as bright as the item.
    virtual std::vector<TPolyObjectVTK*> Bodies() const { return {Body.get()}; }
    /// Something to tell about that is no conflict.
    void MarkFinding(CollisionType type) { m_collisions |= type; }
    void DressLike(TPolyObjectVTK& body) const;

    std::unique_ptr<TPolyObjectVTK> Body;

private:
    struct State;

    mutable QString m_id;
    std::shared_ptr<const xVarororAzerudiDocument> m_others;  ///< what other modules keep with the item in its project
    ItemPose m_pose;
    double m_rotation = 0;
    int m_transparency = 100, m_brightness = 100;
    int m_collisions = _NO_COLLISION;
};
