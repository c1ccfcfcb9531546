#pragma once

#include <map>

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/teeth/ToothDrag.h"
#include "VexelCAD/tools/teeth/xTeethSetupWidget.h"

class xFreeTransformPlacementOptionsParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(PlacementOption, QObject::tr("Teeth Selection"), 0)
    PARAM_BUTTON(MoveSelectedTeethTogether, QObject::tr("Manual Selection"), 1)
    PARAM_BUTTON(MoveAllTeethTogether, QObject::tr("Select Individual"), 1)
    PARAM_LABEL(Help1, QObject::tr("Toggle Selected Tooth: Left Mouse Button"), 2)
    PARAM_LABEL(Help2, QObject::tr("Drag: CTRL rotates, SHIFT scales"), 3)
};

class xFreeTransformPlacementParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(PlacementMode, QObject::tr("Placement Mode"), 0)
    PARAM_BUTTON(MoveTeeth, QObject::tr("Move"), 1)
    PARAM_BUTTON(RotateTeeth, QObject::tr("Rotate"), 1)
    PARAM_BUTTON(ScaleTeeth, QObject::tr("Scale"), 1)
    PARAM_BUTTON(StretchTeeth, QObject::tr("Stretch"), 2)
    PARAM_BUTTON(TaperTeeth, QObject::tr("Taper"), 2)
};

class xFreeTransformPlacementDirectionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(PlacementDirection, QObject::tr("Placement Direction"), 0)
    PARAM_BUTTON(Freely, QObject::tr("Freely"), 1)
    PARAM_BUTTON(Horizontal, QObject::tr("Horizontal"), 1)
    PARAM_BUTTON(Vertical, QObject::tr("Vertical"), 1)
};

class xFreeTransformAdditionalOptionsParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(MovingOptions, QObject::tr("Moving Options"), 0)
    PARAM_SWITCH(MirrorPlacement, QObject::tr("Mirror Placement"), false, 1)
    PARAM_SWITCH(Morphing, QObject::tr("Adapt Crown (Antagonist Required)"), false, 2)
    PARAM_COMBOBOX(Method, QObject::tr("Method"), {0, 1}, {QObject::tr("Cutting"), QObject::tr("Biharmonic")}, 0, 3)
    PARAM_NUMBER(float, MagneticDistance, QObject::tr("Magnetic Distance"), "mm", 0.5f, 0, 1, 0.05f, 4)
    PARAM_LABEL(CollisionOptions, QObject::tr("Collision Options"), 5)
    PARAM_SWITCH(ResolveWithoutChain, QObject::tr("Resolve Without Chain"), false, 6)
    PARAM_SWITCH(ResolveWithOcclusion, QObject::tr("Resolve With Occlusion"), false, 7)
    PARAM_SWITCH(ResolveWithoutOcclusion, QObject::tr("Resolve Without Occlusion"), false, 8)
};

/// Moves, turns, scales, stretches or tapers one tooth or several, by handles or by dragging the tooth itself, which
/// Control turns and Shift scales in every mode. On demand the same teeth of the other side go along, what then
/// collides is pushed apart, and crowns take a shape that fits to the other jaw.
class xFreeTransformObjectsByTypeWidget : public xTeethSetupWidget {
public:
    static constexpr TTool Kind{5};

    explicit xFreeTransformObjectsByTypeWidget(xMeshLabel* tooth);

    QString GetLabel() const override { return QObject::tr("Modify Tooth Placement"); }
    TWidgetParams GetParams() override {
        return {{{}, &m_selection, false, false},
                {{}, &m_modes, false, false},
                {{}, &m_directions, false, false},
                {{}, &m_options, false, false}};
    }
    /// Those of the same jaw go along with the held one. Several choose "Manual Selection".
    void SetSelected(const std::vector<int>& teeth) override;
    void SetScans(std::shared_ptr<xPolyData> lower, std::shared_ptr<xPolyData> upper) override;

    xFreeTransformPlacementParams& Modes() { return m_modes; }
    xFreeTransformPlacementDirectionParams& Directions() { return m_directions; }
    xFreeTransformAdditionalOptionsParams& Options() { return m_options; }

    /// Teeth that are bought keep their shapes.
    void DisableScaling();

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    using Mode = ToothDrag::Kind;
    using Direction = ToothDrag::Way;
    void SetMode(Mode mode, Direction direction);
    /// Of the present drag.
    Mode GetMode() const { return m_drag ? m_drag->GetKind() : m_mode; }
    bool Grab(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void SetManual(bool manual);

    /// A tooth that a drag moves, and the one whose motion it has or mirrors.
    struct Target {
        std::size_t tooth, source;
        bool mirrored;
    };
    std::vector<Target> Targets() const;
    std::vector<int> Moved() const;

    void OnTeethSet() override;
    void OnBegin() override;
    bool Toggle(int tooth) override;
    void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) override;
    void Taper(double factor);
    void Settle() override;
    void Resolve(std::vector<teeth::RowTooth>& row) const;
    bool Resolves() const;
    void Flip(int tooth);
    void ShowAdapting();
    /// What a tooth meets: the scan of the other jaw, and the teeth that stand there.
    std::vector<std::shared_ptr<xPolyData>> AntagonistsOf(int tooth) const;
    /// Within the open step, from the shapes that these teeth have of their own.
    void Adapt(const std::vector<int>& teeth);
    /// All teeth, as a step.
    void AdaptAll();

    xFreeTransformPlacementOptionsParams m_selection;
    xFreeTransformPlacementParams m_modes;
    xFreeTransformPlacementDirectionParams m_directions;
    xFreeTransformAdditionalOptionsParams m_options;
    Mode m_mode = Mode::Move;
    Direction m_direction = Direction::Freely;
    bool m_manual = false, m_scales = true;
    std::map<int, std::unique_ptr<BorrowedLook>> m_selected;  ///< beside the held one, by their numbers
    std::optional<ToothDrag> m_drag;                          ///< of a tooth itself
    int m_pressed = 0;                                        ///< which one that is
    ml::vec3d m_from;

    /// A tooth as it was before it is tapered, with directions in the frame of its object.
    struct Shape {
        xMeshLabel* label;
        std::vector<ml::vec3f> points;
        ml::vec3d middle, axis, across;
    };
    std::vector<Shape> m_shapes;
    std::shared_ptr<xPolyData> m_scans[2];
    std::map<int, std::vector<ml::vec3f>> m_natural;  ///< points of adapted teeth as they were, by their numbers
};
