#pragma once

#include "VexelCAD/library/teeth/TeethBite.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/params/declare.h"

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
class xTeethChainsWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{7};

    explicit xTeethChainsWidget(xMeshLabel* tooth);
    ~xTeethChainsWidget() override;

    /// All teeth of the setup, with that of the tool. Without them it moves alone.
    struct Tooth {
        int number = 0;  ///< 11 to 48
        int object = 0;  ///< in the document
        ml::vec3d up;    ///< out of the gum
    };
    void SetTeeth(std::vector<Tooth> teeth);

    QString GetLabel() const override { return QObject::tr("Teeth Chains"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    xTeethChainsParams& Params() { return m_params; }

private:
    struct Held {
        xMeshLabel* label;
        qv::is_live_t alive;
        teeth::ToothPose axes;  ///< of the tooth, in the object's frame
    };
    /// Learns how the teeth stand now, and puts the handles along the axes of the moved one.
    void Align();
    void Begin();
    void Follow();
    /// For the open step of undo.
    void Record();
    /// The jaw of the moved tooth stays, the other one closes.
    void CloseBite();
    void PlaceAll(std::span<const teeth::RowTooth> row);

    std::vector<Held> m_held;
    std::vector<teeth::RowTooth> m_row;
    std::optional<teeth::TeethBite> m_bite;  ///< of setups in both jaws
    int m_active = -1;                       ///< of the row
    teeth::ToothPose m_moved;                ///< by the hand, since the drag began
    bool m_dragging = false;
    xTeethChainsParams m_params;
    xMeshLabel m_hand;  ///< what the handles hold: it goes where the hand wants it, the tooth where there is room
    xMeshLabelTransformWidget m_handles;
};

/// Lets the input mode make the tool.
void RegisterTeethTools();
