#pragma once

#include <optional>

#include "VexelView/scene/TObject3D.h"

class TInfo;
class xViewWidgetCPR;
class xViewWidgetBase;

/// What an undo step of a measurement brings back, beyond what every plan object does.
struct Item2DState : Object3DState {
    QString Text;
    VolumePoint LabelPlace;
    bool LabelMoved = false;
    std::vector<VolumePoint> Places;  ///< of the points in the patient, when they lie on the panorama
};

/// Base of what the user draws point by point over the views: measurements and notes. Each belongs to the kind of view
/// on which it was drawn and shows on the slice that holds it. Points are in the space that this view draws: volume
/// units, or columns and rows of the panorama's picture.
class TItem2D : public TObject3D {
    Q_OBJECT

public:
    TItem2D(PlannerHost& host, TObjectType type, int maxPoints);
    ~TItem2D() override;

    // The view. None until the first point is placed.
    std::optional<TImageType> ViewType() const { return m_viewType; }
    IxPresenterWindow* GetOwnerWidget() const;  ///< null also while the layout has no such view
    void SetOwnerWidget(const IxPlannerView* view);
    bool IsVisible(const IxPlannerView* view = nullptr) const override;
    bool IsVisibleOnSender(const IxPlannerView* view) const override;
    /// Whether the slice that the view shows holds every point.
    virtual bool CheckSlice(const IxPlannerView* view) const;
    void DrawOwnerImages(int mode) override;
    void SetSelected(bool on) override;

    using TObject3D::Points;  // the tool places them
    void ApplyTransform(const std::array<double, 16>& matrix) override;

    // The label. It finds a place beside the measurement by itself until the user moves it.
    TInfo& Label() const;
    bool IsLabelMoved() const { return m_labelMoved; }
    void MoveLabel(const VolumePoint& place);
    /// The label's text for these points, such as those of a drawing that isn't finished.
    virtual QString TextFor(const std::vector<VolumePoint>& points) const;
    void UpdateInfo(IxPlannerView* view) override;
    std::string GetStdInfoString() const override;

    /// The tool places the points between these two. The end keeps the layout as a bookmark of the item's name.
    void StartDraw() override { SetMode(_DRAW_MODE); }
    void EndDraw() override;

    // Undo. What was done since `before` becomes one step.
    void RecordChange(const QString& name, const UndoState& before);
    void RecordCreation();
    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

    QList<ContextCommand> SetupPopup(IxPlannerView* view) const override;
    PopupResult popupTriggered(const QString& command) override;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

signals:
    void finish(TObjectType type);

protected:
    void StoreState(Item2DState& state) const;
    /// Without telling anybody.
    virtual void RestoreState(const UndoState& state);

private:
    // On the panorama points belong to one picture. They keep their places in the patient when another one comes.
    const xViewWidgetCPR* Panorama() const;  ///< null for other items, and while there is no picture
    void FollowPanorama();
    std::vector<VolumePoint> GetPlaces() const;
    void ShowAt(const std::vector<VolumePoint>& places);
    void KeepPlaces();
    void FindPlaces();

    std::optional<TImageType> m_viewType;
    bool m_labelMoved = false;
    std::vector<VolumePoint> m_places, m_shown;  // where the points lie, and where the picture has them
    int m_savedMiddle = -1;                      // row of the picture in which they were saved; -1: of the present one
};
