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
/// drag is one step for all of them. A ball shows how far away teeth follow, a tube which ones hang together.
class xTeethChainsWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{7};

    explicit xTeethChainsWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Teeth Chains"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    xTeethChainsParams& Params() { return m_params; }

private:
    enum class Mode { None, Move, Rotate, Bend };
    void SetMode(Mode mode);
    void ShowHandles();
    void OnTeethSet() override;
    void OnPlaced(std::span<const teeth::RowTooth> row) override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) override;
    void Settle() override;

    xTeethChainsParams m_params;
    Remembered m_remembered{"TeethChains"};
    Mode m_mode = Mode::Move;
    vtkNew<vtkPolyData> m_tubes, m_reach;
    ToolActors m_shapes;
};

/// Lets the input mode make the tools of this module.
void RegisterTeethTools();
