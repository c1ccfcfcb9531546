#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xTeethLandmarkParams2 : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ResetLandmarks, QObject::tr("Reset Landmarks"), 1)
    PARAM_SWITCH(SplineMode, QObject::tr("Anatomical Curve"), true, 3)
};

/// Marks on a scan where teeth stand or are to stand. The next click is for the tooth that waits; markers can be
/// dragged. A curve shows the arch through them. All places lie in the patient.
class xSetTeethMarkersWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{162};
    using Markers = std::vector<std::pair<int, ml::vec3f>>;

    explicit xSetTeethMarkersWidget(xMeshLabel* scan);

    /// `waiting`: the tooth that the next click is for; 0: none.
    void SetMarkers(Markers markers, int waiting);
    /// Out of the gum: how the arch lies.
    void SetUp(const ml::vec3d& up) { m_up = up; }
    /// Teeth as they would stand on the markers.
    void SetPreview(const std::vector<xPolyData*>& teeth);
    int GetScanId() const { return m_object->GetId(); }
    /// Takes the markers over after each edit, which is to become one step of undo with that name.
    std::function<void(const Markers& markers, const QString& step)> Keep;
    std::function<QString(int tooth)> NameTooth = [](int tooth) { return QString::number(tooth); };

    QString GetLabel() const override { return QObject::tr("Set Teeth Markers"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void Refresh();

    xTeethLandmarkParams2 m_params;
    ml::vec3d m_up{0, 0, 1};
    Markers m_markers;
    int m_waiting = 0, m_held = -1;
    bool m_added = false;
    vtkNew<vtkPolyData> m_balls, m_curve, m_preview;
    ToolActors m_actors;
    ToolLabels m_labels;
};
