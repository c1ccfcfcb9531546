#pragma once

#include <map>
#include <optional>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/tools/params/declare.h"

class xTeethLibraryGingivalAttachmentsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(GroupModify, QObject::tr("Group Modify"), 1)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 2)
    PARAM_LABEL(GingivaCurvesSelection, QObject::tr("Select With LMB"), 3)
    PARAM_LABEL(GingivaCurvesSingle, QObject::tr("CTRL + LMB for Single Curve Edit"), 4)
};

/// Shows on each tooth of a jaw where the gum begins. The lines are pulled into place one by one or, as a group, up and
/// down together at the cheek's or the tongue's side of all chosen teeth.
class xTeethLibraryGingivalAttachmentsWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{137};

    struct Tooth {
        int number = 0;  ///< 11 to 48
        xMeshLabel* object = nullptr;
        std::shared_ptr<xPolyData> body;  ///< where it lies in the patient
        teeth::ToothPose stands;          ///< not scaled; its origin is the tooth's middle
        std::vector<ml::vec3f> line;      ///< closed
    };

    explicit xTeethLibraryGingivalAttachmentsWidget(xMeshLabel* gum);

    /// Who keeps the lines calls this again after each change.
    void SetTeeth(std::vector<Tooth> teeth);
    /// Takes over the lines that were changed, as one step of undo.
    std::function<void(const std::map<int, std::vector<ml::vec3f>>& lines)> Keep;

    QString GetLabel() const override { return QObject::tr("Teeth Library Gingival Attachment"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    void OnObjectsPropertyChange(::IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override;
    bool IsGroup() const { return m_params.GroupModify.State; }
    bool IsChosen(int tooth) const { return !IsGroup() || m_chosen.count(m_teeth[tooth].number); }
    /// The tooth under the mouse; -1: none.
    int Pick(int x, int y, xViewWidget* view);
    int FindLine(const ml::vec3f& place) const;
    void Drag(const ml::vec3d& to, bool single);
    /// One side of the line goes up or down, and the other one stays.
    void Raise(int tooth, double way, double side);
    void Refresh();

    xTeethLibraryGingivalAttachmentsParams m_params;
    std::vector<Tooth> m_teeth, m_before;
    std::vector<qv::is_live_t> m_alive;  ///< for each tooth its object
    std::set<int> m_chosen;              ///< by their numbers
    int m_pointed = -1;                  ///< the tooth whose line is under the mouse
    bool m_dragging = false;
    ml::vec3d m_from;
    std::size_t m_at = 0;  ///< the point of the line that was taken hold of
    xPicker m_picker;
    std::optional<BorrowedLook> m_gum;  ///< hides the lines that lie too low
    vtkNew<vtkPolyData> m_lines, m_others, m_held;
    ToolActors m_actors;
};
