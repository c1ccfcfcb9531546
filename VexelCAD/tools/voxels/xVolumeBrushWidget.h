#pragma once

#include <set>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/SharedValue.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/BrushCursor.h"
#include "VexelCAD/tools/voxels/LiveSurface.h"
#include "VexelCAD/tools/voxels/QuietCopy.h"
#include "VexelCAD/tools/voxels/VolumePull.h"

class xVolumeBrushParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Diameter"), "mm", 2, 0.5f, 50, 0.5f, -1)
    PARAM_NUMBER(float, ToolInnerSize, QObject::tr("Add Diameter"), "mm", 0.5f, 0.5f, 50, 0.5f, -1)
    PARAM_NUMBER(float, ToolStrength, QObject::tr("Tool strength"), "", 40, 1, 100, 1, -1)
    PARAM_NUMBER(int, ToolUpperThreshold, QObject::tr("Upper Threshold"), "", 3000, 0, 3000, 1, -1)
    PARAM_NUMBER(int, ToolLowerThreshold, QObject::tr("Lower Threshold"), "", 1200, 0, 3000, 1, -1)
};

/// Works on the voxels of a volume with a ball, in space and in the slices. Shift turns adding into removing and back,
/// Shift and Control together smooth; with the wheel they change size and strength. Each stroke is one step.
class xVolumeBrushWidget : public xWidget, private IxObjectsChangeEvent {
public:
    /// Works on the given volume, or else on the selected ones.
    explicit xVolumeBrushWidget(TVolumeBrushFilter filter, const xVolumeLabel* label = nullptr);
    ~xVolumeBrushWidget() override;

    bool IgnoreUndoWidget() const override { return true; }
    QString GetLabel() const override;
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    /// With Space held the mouse moves the view. T lets it pick the lower threshold from the CT.
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Stroke {
        Stroke(std::shared_ptr<xVisualObject> object, const QString& name);
        std::shared_ptr<xVisualObject> object;  ///< also when it leaves the document meanwhile
        xVolumeLabel* label;
        xUndoStep step;
        std::unique_ptr<xVolumeLabelPartModifyUndo> record;
        std::unique_ptr<xVolumeLabel> original;  ///< as it was, for scraping
        std::optional<ml::vec3d> last;
        std::optional<VolumePull> pull;
        ml::vec3d grip, normal;  ///< where the surface was taken hold of
    };
    struct Target {
        xVolumeLabel* label = nullptr;
        ml::vec3d place;
    };
    /// What the last strokes changed, until the whole surface has come from the background.
    struct Shown {
        std::shared_ptr<xVisualObject> object;
        LiveSurface surface;
    };
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    void ReadSettings();
    /// The thresholds reach as far as the CT's values.
    void SetThresholdRange(vtkImageData* image);
    void WriteSettings() const;
    std::vector<xVolumeLabel*> GetTargets() const;
    Target Pick(int x, int y, xViewWidget* view) const;
    /// Empty when these keys do nothing with this brush.
    std::optional<BrushTouch> MakeTouch(const Target& target, TModifierKeys keys, xViewWidget* view) const;
    void Paint(const Target& target, TModifierKeys keys, xViewWidget* view);
    /// In space along the surface's normal, with Shift and in slices in the plane of the view.
    void Pull(int x, int y, TModifierKeys keys, xViewWidget* view);
    void ShowChange(const VoxelExtent& changed);
    /// Returns where voxels may have changed.
    VoxelExtent Touch(const BrushTouch& touch);
    void FinishStroke();
    void AskForSurface();
    void DropSurface();
    void PickThreshold(int x, int y, xViewWidget* view);
    void SetRemoving(TModifierKeys keys);
    void ShowCursor();
    /// Whether a view shows voxels that changed since it was drawn.
    bool ShowsTouched(xView* view) const;
    /// Views in space take long to draw a large body. While the mouse works in a slice they wait until it rests.
    void Draw(const std::set<xView*>& views);
    /// What the brush by the CT's values would take.
    void ShowTaken(xViewWidget* view);

    const TVolumeBrushFilter m_filter;
    const int m_fixed;  ///< the number of the only volume to work on, or -1
    xVolumeBrushParams m_params;
    SharedValue m_size{m_params.ToolSize, TProperty::VolumeBrushDiameter},
        m_strength{m_params.ToolStrength, TProperty::VolumeBrushStrength};
    BrushCursor m_cursor;
    Target m_hovered;
    struct {
        int x = 0, y = 0;
        TModifierKeys keys = TModifierKeys::None;
        xViewWidget* view = nullptr;
    } m_mouse;
    bool m_removing = false, m_rangeKnown = false, m_looks = false, m_picks = false, m_picking = false;
    std::set<xView*> m_views;
    VoxelExtent m_touched;  ///< by the stroke, since the views were drawn
    QTimer m_rest;
    std::unique_ptr<Stroke> m_stroke;
    std::unique_ptr<Shown> m_shown;
    QuietCopy m_copy;
    Preview m_surface;
};
