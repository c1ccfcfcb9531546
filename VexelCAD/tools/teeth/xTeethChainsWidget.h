#pragma once

#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

class xTeethChainsParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(PlacementMode, QObject::tr("Placement Mode"), 0)
    PARAM_BUTTON(Move, QObject::tr("Move"), 1)
    PARAM_BUTTON(Rotate, QObject::tr("Rotate"), 1)
    PARAM_BUTTON(Bend, QObject::tr("Bend"), 1)
    PARAM_NUMBER(float, TranslationRotationReach, QObject::tr("Reach"), "mm", 10, 1, 100, 0.1f, 2)
    PARAM_NUMBER(float, RotationFactor, QObject::tr("Rotation Factor"), "", 0.5f, 0, 1, 0.1f, 3)
    PARAM_SWITCH(ReOrientateWidget, QObject::tr("Re-Orientate Widget"), false, 4)
    PARAM_LABEL(AdditionalOptions, QObject::tr("Additional Options"), 6)
    PARAM_SWITCH(SingleSidedMirrored, QObject::tr("Mirroring"), false, 7)
    PARAM_SWITCH(KeepOcclusion, QObject::tr("Keep Arches In Occlusion"), false, 8)
    PARAM_SWITCH(MoveOpposingTeeth, QObject::tr("Move Opposing Teeth"), false, 9)
};

/// Moves one tooth of a setup by handles, and the others make room: neighbours stay in contact and never overlap. Each
/// drag is one step for all of them. A ball shows how far away teeth follow, and is drawn larger by its rim; a tube
/// shows which ones hang together.
class xTeethChainsWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{7};

    explicit xTeethChainsWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Teeth Chains"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    xTeethChainsParams& Params() { return m_params; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    enum class Mode { None, Move, Rotate, Bend };
    void SetMode(Mode mode);
    void ShowHandles();
    bool Reaches() const {
        return m_active >= 0 && (m_mode == Mode::Move || m_mode == Mode::Rotate) && m_row.size() > 1;
    }
    /// From the middle of the ball to the mouse, in mm.
    double FromBall(int x, int y, const xViewWidget* view) const;
    bool Grab(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnTeethSet() override;
    void OnPlaced(std::span<const teeth::RowTooth> row) override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) override;
    void Settle() override;

    xTeethChainsParams m_params;
    Remembered m_remembered{"TeethChains"};
    Mode m_mode = Mode::Move;
    std::map<int, float> m_reaches;  ///< of each tooth, as it was left
    bool m_resizes = false;
    vtkNew<vtkPolyData> m_tubes, m_reach;
    ToolActors m_shapes;
};

/// Lets the input mode make the tools of this module.
void RegisterTeethTools();
