#pragma once

#include "VexelCAD/library/segmentation/ToothBorders.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/segmentation/ToothColors.h"

class xCrownSegmentationCurveEditParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(GingivaSegToothProtection, QObject::tr("Apply Tooth Protection"), false, 1)
    PARAM_BUTTON(ResetManualModifications, QObject::tr("Reset Manual Modifications"), 2)
    PARAM_LABEL(Help, QObject::tr("You can edit each crown margin by drawing the desired outline with the LMB."), 3)
};

/// Corrects the borders of the teeth on a scan: what is drawn from one place of a border to another replaces it there.
class xCrownSegmentationCurveEditWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{156};

    explicit xCrownSegmentationCurveEditWidget(xMeshLabel* scan);
    int GetScanId() const { return m_object->GetId(); }

    /// There is one border, between all teeth and the gingiva.
    void SetGingivalMargin();
    /// The gingiva gets nothing of the crowns.
    bool ProtectsTeeth() const { return m_params.GingivaSegToothProtection.Value; }
    /// Who keeps the labels calls this again after each change.
    void SetLabels(const ToothLabels& labels, bool modified);

    /// Takes over what was drawn for a tooth, in the patient.
    std::function<void(int tooth, const std::vector<ml::vec3f>& stroke)> Keep;
    std::function<void()> Reset;

    QString GetLabel() const override { return m_label; }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    int FindTooth(const ml::vec3f& place) const;
    void Highlight(int tooth);

    struct Line {
        ml::rtree::points tree;
        vtkSmartPointer<vtkPolyData> shape;
        std::size_t actor = 0;
    };
    const xPolyDataPtr m_surface = MakePolyData();  ///< the scan where it lies in the patient
    std::map<int, Line> m_lines;                    ///< of each tooth
    std::vector<ml::vec3f> m_stroke;
    QString m_label = QObject::tr("Edit Crown Segmentation");
    int m_tooth = 0;  ///< whose border is under the mouse, or drawn
    bool m_drawing = false;
    vtkNew<vtkPolyData> m_drawn;
    xCrownSegmentationCurveEditParams m_params;
    Remembered m_remembered{"Options"};
    ToothColors m_colors;
    ToolActors m_actors;
};

/// Lets the input mode make the tools that separate teeth.
void RegisterSegmentationTools();
