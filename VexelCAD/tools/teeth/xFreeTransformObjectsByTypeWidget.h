#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

class xFreeTransformPlacementParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(PlacementMode, QObject::tr("Placement Mode"), 0)
    PARAM_BUTTON(MoveTeeth, QObject::tr("Move"), 1)
    PARAM_BUTTON(RotateTeeth, QObject::tr("Rotate"), 1)
    PARAM_BUTTON(ScaleTeeth, QObject::tr("Scale"), 1)
    PARAM_BUTTON(StretchTeeth, QObject::tr("Stretch"), 1)
};

class xFreeTransformAdditionalOptionsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(MirrorPlacement, QObject::tr("Mirror Placement"), false, 1)
    PARAM_LABEL(CollisionOptions, QObject::tr("Collision Options"), 5)
    PARAM_SWITCH(ResolveWithoutChain, QObject::tr("Resolve Without Chain"), false, 6)
    PARAM_SWITCH(ResolveWithOcclusion, QObject::tr("Resolve With Occlusion"), false, 7)
    PARAM_SWITCH(ResolveWithoutOcclusion, QObject::tr("Resolve Without Occlusion"), false, 8)
};

/// Moves, turns, scales or stretches one tooth; on demand the same tooth of the other side goes along, and what then
/// collides is pushed apart.
class xFreeTransformObjectsByTypeWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{5};

    explicit xFreeTransformObjectsByTypeWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Modify Tooth Placement"); }
    TWidgetParams GetParams() override { return {{{}, &m_modes, false, false}, {{}, &m_options, false, false}}; }
    xFreeTransformAdditionalOptionsParams& Options() { return m_options; }

private:
    enum class Mode { Move, Rotate, Scale, Stretch };
    void SetMode(Mode mode);
    void OnTeethSet() override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) const override;
    void Settle() override;
    void Resolve(std::vector<teeth::RowTooth>& row) const;
    bool Resolves() const;

    xFreeTransformPlacementParams m_modes;
    xFreeTransformAdditionalOptionsParams m_options;
};
