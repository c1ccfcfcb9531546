#pragma once

#include <algorithm>
#include <optional>

#include "VexelCAD/library/teeth/TeethMarks.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xTeethLandmarkParams2 : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ResetLandmarks, QObject::tr("Reset Landmarks"), 1)
    PARAM_BUTTON(ResetTooth, QObject::tr("Reset Tooth"), 2)
    PARAM_SWITCH(SplineMode, QObject::tr("Anatomical Curve"), true, 3)
};

/// Marks on a scan where teeth stand or are to stand. The next clicks are for the teeth that wait, one after the other.
/// Markers can be dragged, with Control together with those beside them. A curve shows the arch through them, and can
/// be drawn aside where it has none. All places lie in the patient.
class xSetTeethMarkersWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{162};

    explicit xSetTeethMarkersWidget(xMeshLabel* scan);

    /// `selected`: the tooth whose marker stands out; 0: none.
    void SetMarkers(TeethMarks marks, int selected);
    /// Out of the gum: how the arch lies.
    void SetUp(const ml::vec3d& up) { m_up = up; }
    /// Teeth as they would stand on the markers.
    void SetPreview(const std::vector<xPolyData*>& teeth);
    int GetScanId() const { return m_object->GetId(); }
    /// Takes the markers over after each edit, which is to become one step of undo with that name.
    std::function<void(const TeethMarks& marks, const QString& step)> Keep;
    std::function<QString(int tooth)> NameTooth = [](int tooth) { return QString::number(tooth); };

    QString GetLabel() const override { return QObject::tr("Set Teeth Markers"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    bool IsHidden(const ToothMarker& marker) const { return std::ranges::count(m_marks.hidden, marker.tooth) > 0; }
    /// A place on the curve that has no marker yet; null: the mouse isn't on it.
    ToothMarker* DrawAside(int x, int y, xViewWidget* view);
    void MoveHeld(const ml::vec3d& place, bool together);
    void Refresh();
    /// `next`: where the waiting tooth's marker would be.
    void ShowLabels(const std::optional<ml::vec3d>& next);

    xTeethLandmarkParams2 m_params;
    ml::vec3d m_up{0, 0, 1};
    TeethMarks m_marks;
    int m_selected = 0;
    ToothMarker* m_held = nullptr;  ///< among the marks
    bool m_added = false;
    std::vector<ml::vec3d> m_arch;  ///< the places of all teeth, from the patient's left
    vtkNew<vtkPolyData> m_balls, m_guides, m_next, m_curve, m_preview;
    ToolActors m_actors, m_line{TRenderingLayer::Overlay};  ///< which dips into the gum between the markers
    ToolLabels m_labels;
};
