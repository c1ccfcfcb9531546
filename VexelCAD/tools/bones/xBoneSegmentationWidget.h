#pragma once

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <map>

#include "VexelCAD/document/volumes/VolumeFill.h"
#include "VexelCAD/library/grafts/SegmentBone.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/BrushCursor.h"
#include "VexelCAD/views/PanoramaTool.h"

class xBoneSegmentationParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(AutomaticSegmentationLabel, QObject::tr("Automatic Segmentation"), 1)
    PARAM_SWITCH(IncludeTeeth, QObject::tr("Include Teeth"), true, 2)
    PARAM_BUTTON(MaxillaSegmentAutomatic, QObject::tr("Segment Maxilla"), 4)
    PARAM_BUTTON(MandibleSegmentAutomatic, QObject::tr("Segment Mandible"), 5)
    PARAM_LABEL(AutomaticSegSpacer1, QString(), 6)
    PARAM_LABEL(ThresholdSegmentationLabel, QObject::tr("Threshold Segmentation"), 7)
    PARAM_SWITCH(ViewThreshold, QObject::tr("Show Threshold"), true, 8)
    PARAM_SWITCH(BoneFilling, QObject::tr("Fill Holes"), true, 9)
    PARAM_NUMBER(float, BoneThresholdUpper, QObject::tr("Upper Threshold"), "", 3071, -1000, 3071, 1, 10)
    PARAM_NUMBER(float, BoneThresholdLower, QObject::tr("Lower Threshold"), "", 400, -1000, 3071, 1, 11)
    PARAM_NUMBER(int, MaximalNumberOfObjects, QObject::tr("Max. Number Of Objects"), "", 1, 1, 10, 1, 14)
    PARAM_SWITCH(AutomaticProcessing, QObject::tr("Automatic Processing"), true, 15)
    PARAM_BUTTON(ExportSegmentations, QObject::tr("Export Segmentations"), 19)
    PARAM_BUTTON(ImportSegmentation, QObject::tr("Import Segmentation"), 20)
    PARAM_BUTTON(BoneSegment, QObject::tr("Segment Bone"), 21)
    PARAM_LABEL(BrushModeLabel, QObject::tr("Brush Mode"), 23)
    PARAM_LABEL(BrushModeSelectionInfoLabel, QObject::tr("Select the object to edit in the Objects tree list."), 24)
    PARAM_SWITCH(BrushMode, QObject::tr("Enable"), false, 25)
    PARAM_NUMBER(float, BrushAddDiameter, QObject::tr("Seed Add Diameter"), "mm", 2, 0.1f, 5, 0.5f, 26)
    PARAM_NUMBER(float, BrushRemoveDiameter, QObject::tr("Seed Remove Diameter"), "mm", 15, 0.1f, 25, 0.5f, 27)
    PARAM_LABEL(ForegroundLabel, QObject::tr("Add Bone Seeds: CTRL + Left Mouse Button"), 28)
    PARAM_LABEL(BackgroundLabel, QObject::tr("Add Background Seeds: SHIFT + Left Mouse Button"), 29)
    PARAM_LABEL(HardRemoveLabel, QObject::tr("Remove Manually Added Seeds: ALT + Left Mouse Button"), 30)
    PARAM_BUTTON(ClearSeeds, QObject::tr("Clear Seeds"), 31)
};

/// Finds bones in the CT: a jaw by itself, or anything by its values. Seeds that the user paints in the slices tell
/// which bone is meant, and where others begin. Who starts the tool makes the bones.
class xBoneSegmentationWidget : public xWidget, public PanoramaTool {
public:
    static constexpr TTool Kind{66};

    explicit xBoneSegmentationWidget(vtkImageData* ct);

    std::function<void(const BoneWindow&, const std::vector<BoneSeed>&)> Segment;
    /// One jaw, by a network, with its teeth or without.
    std::function<void(bool upper, bool teeth)> FindJaw;
    /// Files for other programs, and from them. Only settings offer these.
    std::function<void()> Export, Import;
    /// After each stroke, and after its undo.
    std::function<void()> Painted;
    /// After a stroke that marks nothing: what lies along it is to be decided anew.
    std::function<void(const std::vector<BoneSeed>&)> Freed;
    const std::vector<BoneSeed>& GetSeeds() const { return m_seeds; }
    BoneWindow GetWindow() const;
    /// How far from a seed a bone may change.
    float GetReach() const { return m_params.BrushRemoveDiameter.Value / 2; }
    void SetSeeds(std::vector<BoneSeed> seeds);

    /// The steps of the design can be undone, too.
    bool IgnoreUndoWidget() const override { return true; }
    QString GetLabel() const override { return QObject::tr("Bone Segmentation"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double delta, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    void ShowBrush(int x, int y, TModifierKeys keys, const xViewWidget* view);
    struct Fills {
        std::unique_ptr<VolumeFill> threshold, seeds;
        vtkSmartPointer<vtkImageData> painted;  ///< as the panorama lies; null where the world is shown
    };
    void Paint(int x, int y, const xViewWidget* view);
    /// Records what the seeds were before.
    void Finish(std::vector<BoneSeed> before, const QString& step);
    void Draw(const BoneSeed& seed);
    void Clear();
    void Add(xView* view, Fills& fills);
    void FollowBrushMode();
    void ShowThreshold();
    void ShowThreshold(const Fills& fills) const;

    const vtkSmartPointer<vtkImageData> m_ct;
    vtkNew<vtkImageData> m_painted;  ///< 1 on bone, -1 on other things
    vtkNew<vtkTransform> m_place;
    std::map<xView*, Fills> m_fills;
    std::vector<BoneSeed> m_seeds, m_before, m_freed;
    BrushCursor m_brush;
    std::optional<TModifierKeys> m_stroke;
    xBoneSegmentationParams m_params;
    Remembered m_remembered{"BoneSegmentation"};
};
