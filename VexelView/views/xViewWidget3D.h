#pragma once

#include <QTimer>
#include <memory>

#include "VexelView/views/xViewWidgetBase.h"

class TrimBox;
class ScoutPlanes;
class CustomViews;
class x3DGrid;

/// The volume and the plan in 3-D. While the user turns it, it draws fast, and well when the hand rests.
class xViewWidget3D : public xViewWidgetBase, public IxPlannerView3D {
    Q_OBJECT

public:
    xViewWidget3D(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host);
    ~xViewWidget3D() override;

    IxPlannerView3D* As3D() override { return this; }
    /// The volume's look; null for views of surfaces alone.
    xVolumeVTK* GetViewVolume() const override { return m_volumeLook.get(); }

    void Render(int full) override;
    void SetRenderInteracive(bool on) override;
    /// Whether the last picture was drawn well, not fast.
    bool IsComplete() const { return m_complete; }

    /// Mode 0 hits surfaces only; others weigh the volume against them, and 10 prefers any surface.
    bool GetPickPosition(int x, int y, VolumePoint& point, vtkProp*& prop, int mode) override;
    TObject3D* Pick(int x, int y, VolumePoint& point, int mode) override;
    VolumePoint DisplayToWorld(double x, double y) const override;
    void ShiftWindowLW(double window, double level) override;

    // Standard views. `side` is 1 or -1.
    void SetAxialView(int side) override;
    void SetCoronalView(int side, int render) override;
    void SetSagittalView(int side);
    void SetCameraDirections(const VolumeVector& viewUp, const VolumeVector& normal,
                             const VolumeVector& tangent) override;
    /// Fits everything visible, then multiplies the size of the picture's field by the factor.
    void ResetCamera(double factor) override;
    /// The first frame doesn't choose a view of its own.
    void KeepCamera() { m_fitted = true; }
    /// Perspective is the eye of a camera that flies: ahead while the left button is held, back with the right one.
    void SetPerspectiveProjection(bool on);
    /// Puts that camera so far before a place that it sees what is around it.
    void FlyTo(const VolumePoint& place);
    /// Shows only what lies in a thin layer across the view. The slices have handles for it, and for a camera that
    /// flies.
    void SetThinSlab(bool on);
    /// A thin slab comes to lie in the slice, and the view shows it from the slice's side.
    void PutThinSlabInto(const IxPlannerView& slice);
    void StepZoom(double factor) override;

    int GetScoutMode() const override { return static_cast<int>(m_scoutMode); }
    /// Where the slices cut.
    void ShowScoutPlanes(int mode) override;

    // Directions that the user has named; they belong to the project.
    CustomViews& GetCustomViews() { return *m_customViews; }
    void SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    void LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

    // The box whose faces crop the volume.
    void BoxWidgetOn();
    void BoxWidgetOff();
    void PlaceBoxWidget();

    void SetClippingPlanes(bool on, const std::array<double, 3>* extent) override;
    void SetIsSceneChanged(bool changed) override;
    void Render3DLow() override;
    void Render3DHigh() override;

protected:
    void initializeGL() override;
    void BeforeFrame() override;
    void AfterFrame() override;

private:
    void UpdateTool();
    void Look(const VolumeVector& towardsCamera, const VolumeVector& up, bool render);
    unsigned long long SceneStamp() const;

    std::unique_ptr<xVolumeVTK> m_volumeLook;
    std::unique_ptr<TrimBox> m_trimBox;
    std::unique_ptr<ScoutPlanes> m_scout;
    std::unique_ptr<x3DGrid> m_grid;
    std::unique_ptr<CustomViews> m_customViews;
    TScoutMode m_scoutMode = TScoutMode::None;
    QTimer m_rest;  // runs out when the hand rests
    bool m_fitted = false, m_complete = false;
    bool m_hurry = false, m_well = false;  // how the next frame has to be drawn
    unsigned long long m_drawnScene = 0;
};
