#pragma once

#include <map>
#include <optional>

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/segmentation/ToothColors.h"

class xCrownSegmentationCurveEditWidget;

class xCrownSegmentationOneClickParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AutomaticSegmentation, QObject::tr("Automatic Segmentation"), 0)
    PARAM_BUTTON(ClearAllPoints, QObject::tr("Clear All"), 1)
    PARAM_BUTTON(ExportSegmentations, QObject::tr("Export Segmentations"), 1)
    PARAM_BUTTON(ClearCurrentCrownSeeds, QObject::tr("Clear Current Crown Seeds"), 2)
    PARAM_NUMBER(float, BrushDiameter, QObject::tr("Brush Diameter"), "mm", 1, 0.1f, 5, 0.25f, 3)
    PARAM_LABEL(ToothSeedsLabel, QObject::tr("Tooth Seeds: CTRL + Left Mouse Button"), 4)
    PARAM_LABEL(BackgroundSeedsLabel, QObject::tr("Background Seeds: SHIFT + Left Mouse Button"), 5)
    PARAM_LABEL(RemoveSeedsLabel, QObject::tr("Remove Seeds: ALT + Left Mouse Button"), 6)
    PARAM_LABEL(SelectSeedsLabel, QObject::tr("Select Seeds: CTRL + Right Mouse Button"), 7)
    PARAM_SWITCH(InvertSegmentation, QObject::tr("Invert Segmentation"), false, 8)
    PARAM_BUTTON(CurveEdit, QObject::tr("Edit"), 9)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 10)
};

/// Separates the teeth of a scan by a click on each. The ball that stays there can be dragged; Alt takes it away. Where
/// a click isn't enough, seeds are painted for the tooth or for what lies around it. All places lie in the patient.
class xCrownSegmentationOneClickWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{157};
    using Marks = std::vector<ToothMark>;

    explicit xCrownSegmentationOneClickWidget(xMeshLabel* scan);

    /// What is known of the teeth. Who keeps it calls this again after each change. Without labels the scan keeps its
    /// colours until SetLabels.
    void SetTeeth(const Marks& marks, const ToothLabels& labels);
    void SetLabels(const ToothLabels& labels);
    /// The next click is for this tooth; 0: for none.
    void SetTooth(int tooth);
    int GetTooth() const { return m_tooth; }
    /// For others that want one part of an object: "Apply" gives them for each point whether it is in it. `known`: what
    /// was marked there before.
    void SeparateOne(int tooth, std::function<void(const std::vector<bool>& inside)> apply, const Marks& known = {});
    int GetScanId() const { return m_object->GetId(); }
    /// Null until the scan is prepared.
    const std::shared_ptr<const ToothSeparation>& GetSeparation() const { return m_separation; }

    /// The scan is prepared.
    std::function<void()> Ready;
    /// Takes over the marks after each edit, which is to become one step of undo with that name.
    std::function<void(const Marks& marks, const QString& step)> Keep;
    /// The user pressed the ball of another tooth, or pointed at its seeds or its crown.
    std::function<void(int tooth)> ToothChosen;

    /// The user wants the next tooth, to the patient's left (1) or right (-1).
    std::function<void(int way)> Step;
    /// Marks all teeth without the user.
    std::function<void()> Automatic;
    /// Writes what is known of the scan into files.
    std::function<void()> Export;
    /// How the user calls a tooth.
    std::function<QString(int tooth)> NameTooth = [](int tooth) { return QString::number(tooth); };

    QString GetLabel() const override { return QObject::tr("Crown Segmentation"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

protected:
    void OnStarted() override;

private:
    enum class Drag { None, Adds, Moves, Removes, Paints, Wipes };
    int FindClick(int x, int y, const xViewWidget* view) const;
    int FindTooth(const ml::vec3f& place) const;
    void Paint(const ml::vec3f& place);
    void Clear(int tooth);
    void Changed(const QString& step);
    std::vector<bool> FindOne() const;
    void ShowOne();
    void SeparateMarks(const Marks& marks, const QString& step);
    /// The border of the one part can be redrawn.
    void EditBorder(bool on);
    /// Around what a stroke would paint there.
    void ShowBrush(const std::optional<ml::vec3d>& place);
    void Refresh();

    Marks m_marks, m_before;
    ToothLabels m_labels;
    int m_tooth = 0;
    Drag m_drag = Drag::None;
    int m_painted = 0;                              ///< what the stroke paints
    int m_held = -1;                                ///< the click that is dragged or under the mouse
    const xPolyDataPtr m_surface = MakePolyData();  ///< the scan where it lies in the patient
    std::shared_ptr<const ToothSeparation> m_separation;
    xCrownSegmentationCurveEditWidget* m_edit = nullptr;  ///< a part, while the border is edited
    std::optional<ml::vec3d> m_brushAt;
    vtkNew<vtkPolyData> m_brush;
    xCrownSegmentationOneClickParams m_params;
    ToothColors m_colors;
    std::map<int, vtkSmartPointer<vtkPolyData>> m_shapes;         ///< balls, by what they are for
    ToolActors m_actors, m_brushActor{TRenderingLayer::Overlay};  ///< the surface would hide half of the brush's line
    ToolLabels m_numbers;
};
