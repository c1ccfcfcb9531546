#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

class xTeethChainsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(Bend, QObject::tr("Bend"), false, 1)
    PARAM_NUMBER(float, TranslationRotationReach, QObject::tr("Reach"), "mm", 10, 1, 100, 0.1f, 2)
    PARAM_NUMBER(float, RotationFactor, QObject::tr("Rotation Factor"), "", 0.5f, 0, 1, 0.1f, 3)
    PARAM_SWITCH(SingleSidedMirrored, QObject::tr("Mirroring"), false, 7)
    PARAM_SWITCH(KeepOcclusion, QObject::tr("Keep Arches In Occlusion"), false, 8)
    PARAM_SWITCH(MoveOpposingTeeth, QObject::tr("Move Opposing Teeth"), false, 9)
};

/// Moves one tooth of a setup by handles, and the others make room: neighbours stay in contact and never overlap. Each
/// drag is one step for all of them.
class xTeethChainsWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{7};

    explicit xTeethChainsWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Teeth Chains"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    xTeethChainsParams& Params() { return m_params; }

private:
    void OnTeethSet() override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) const override;
    void Settle() override;

    xTeethChainsParams m_params;
};

/// Lets the input mode make the tools of this module.
void RegisterTeethTools();
