#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/sculpt/PulledSurface.h"
#include "VexelCAD/tools/sculpt/xReshapeWidget.h"

class xMeshPaintPullParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(SelectionModeLabel, QObject::tr("Selection Mode"), 0)
    PARAM_BUTTON(BrushMode, QObject::tr("Brush"), 101)
    PARAM_BUTTON(LassoMode, QObject::tr("Lasso"), 101)
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 30, 0.5f, 2)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, 3)
    PARAM_LABEL(RegionsLabel, QObject::tr("Regions"), 4)
    PARAM_BUTTON(PaintMoving, QObject::tr("Moving"), 105)
    PARAM_BUTTON(PaintFixed, QObject::tr("Fixed"), 105)
    PARAM_BUTTON(Reset, QObject::tr("Reset"), 106)
    PARAM_BUTTON(Invert, QObject::tr("Swap"), 106)
    PARAM_LABEL(DeformationLabel, QObject::tr("Deformation"), 7)
    PARAM_BUTTON(PullMovingParts, QObject::tr("Transform"), 8)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 109)
    PARAM_BUTTON(Cancel, QObject::tr("Cancel"), 109)
    PARAM_NUMBER(float, LocalityScale, QObject::tr("Deformation Strength"), "", 0.5f, 0, 1, 0.01f, 11)
    PARAM_NUMBER(float, PlasticRegion, QObject::tr("Rigid Zone"), "mm", 0, 0, 30, 0.5f, 12)

public:
    xMeshPaintPullParams() {
        for (params::Label* const heading : {&SelectionModeLabel, &RegionsLabel, &DeformationLabel})
            heading->BottomBorder = true;
    }
};

/// Moves and turns a part of a mesh that the user marks, while another marked part stays in its place and the surface
/// between them gives way. A point belongs to one of them at most.
class xMeshPaintPullWidget : public xReshapeWidget {
public:
    static constexpr TTool Kind{196};
    enum class TPaintMode : int { Moving = 0, Fixed = 1 };

    explicit xMeshPaintPullWidget(xMeshLabel* object);
    ~xMeshPaintPullWidget() override;

    void SetMarkMode(TAreaSelectionMode mode);
    void SetPaintMode(TPaintMode mode);
    void ResetMasks();
    void SwapRegionMasks();
    /// Does nothing while no moving part is marked. Each drag of the handles is a step of undo until the pull ends.
    void BeginPull();
    void ApplyPull() { EndPull(true); }
    void CancelPull() { EndPull(false); }
    bool IsPulling() const { return m_pulled != nullptr; }
    /// Where the handles are, in the world.
    ml::vec3d GetHandle() const;

    QString GetLabel() const override { return QObject::tr("Paint & Transform"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Region {
        xAreaSelectionWidget* area = nullptr;  ///< a part, unless the surface is pulled
        std::vector<float> marked;             ///< meanwhile
        vtkNew<vtkPolyData> tint;
    };
    xAreaSelectionWidget& Active() { return *m_regions[static_cast<int>(m_paintMode)].area; }
    /// For the mesh as it is now, with the parts that were marked.
    void MakeRegions();
    void RemoveRegions();
    void ShowTints();
    /// What was just marked belongs to one region only.
    void Separate();
    void EndPull(bool keep);
    void UpdateButtons();
    /// The surface goes where the handles are.
    void Follow();

    xMeshLabel* const m_object;
    const qv::is_live_t m_alive;
    xMeshPaintPullParams m_params;
    Remembered m_remembered{"MeshPaintPull"};
    xUndo m_marks;  ///< owns the steps of marking, which end with a pull
    std::array<Region, 2> m_regions;
    TAreaSelectionMode m_markMode = TAreaSelectionMode::Brush;
    TPaintMode m_paintMode = TPaintMode::Moving;
    ToolActors m_tints;
    std::unique_ptr<PulledSurface> m_pulled;
    std::unique_ptr<xMeshLabel> m_hand;              ///< what the handles hold: the part, out of the document
    xMeshLabelTransformWidget* m_handles = nullptr;  ///< a part
    vtkNew<vtkMatrix4x4> m_followed;                 ///< where the hand was then
    unsigned long long m_time = 0;                   ///< of the mesh that the regions are made for
};
