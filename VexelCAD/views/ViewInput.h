#pragma once

#include <QPoint>
#include <functional>
#include <optional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/views/xToolInput.h"

class QEvent;
class QKeyEvent;
class QMouseEvent;
class QWheelEvent;
class x2DViewWidget;
class xViewWidget;
class xVisualObject;

/// Turns what the user does in a view into calls of the tool that is switched on. What the tool leaves, moves the
/// camera or the slice.
/// In space: left turns and right zooms, or by the user's settings right turns; both or the middle one pan, the
/// wheel zooms towards the mouse. In slices: left moves the other slices to the mouse, or by their handles, right
/// zooms, the middle one pans, the wheel leafs through. A click with the middle button brings a place into the middle,
/// and one with the left button in space leads the slices there. So do drags while the space bar is held, past any
/// tool.
class ViewInput {
public:
    explicit ViewInput(xViewWidget& view) : m_view(view) {}

    /// Set by whoever has a menu for objects. It opens when one is clicked in space with the right button, unless a
    /// tool has a use for that.
    static std::function<void(xVisualObject& object, QPoint place, QWidget* view)> ObjectMenu;

    /// The same for what lies over the objects, which is asked first. False when nothing is there.
    static std::function<bool(QPoint at, QPoint place, xViewWidget& view)> MeasureMenu;

    /// The same for clicks with the middle button, while the object may be null. True when it has used the click.
    static std::function<bool(xVisualObject* object, Qt::KeyboardModifiers keys)> MiddleClick;

    /// The same for clicks with the left button, also with Control held. The object may be null.
    static std::function<void(xVisualObject* object, QPoint at, xViewWidget& view, TModifierKeys keys)> LeftClick;

    /// Set by whoever shows a volume in the space view: its first visible place along a line of sight.
    static std::function<std::optional<ml::vec3d>(const ml::vec3d& start, const ml::vec3d& direction)> PickVolume;

    /// Set by whoever has a legend of colours in the space view: its range grows or shrinks by a step when the wheel is
    /// turned while a key is held.
    static std::function<void(int step)> ScaleColors;

    /// The nearest surface or volume under the mouse, in space.
    static std::optional<ml::vec3d> PlaceAt(QPoint at, const xViewWidget& view);

    /// All slices pass through the place.
    static void LeadSlicesTo(const ml::vec3d& place);

    /// Handles that stand in the views beside whatever tool is on. They get what that leaves, the last one first.
    static std::vector<xToolInput*> Companions;
    /// Stands in for all tools, in every view, as while the user measures; null: nobody.
    static xToolInput* Guest;
    /// While on, dragging with the left button changes the contrast of all slices: across the window, upwards the
    /// level.
    static bool ChangesContrast;

    /// True when the event needs nobody else.
    bool Process(QEvent* event);
    /// Whether the tool has something under the mouse, such as a handle.
    bool IsOverTool() const { return m_overTool; }

private:
    enum class Motion { None, Rotate, Pan, Zoom, Origin, Handle, Contrast };

    void Press(const QMouseEvent& event);
    void Release(const QMouseEvent& event);
    void Move(const QMouseEvent& event);
    bool Wheel(const QWheelEvent& event);
    bool Key(const QKeyEvent& event, bool pressed);
    void Start(Motion motion);
    Motion ChooseMotion(Qt::MouseButtons held, TModifierKeys keys) const;
    void MoveCamera(QPoint now, QPoint before);
    void MoveOrigin(QPoint at) const;
    void PushOrigin(int slices) const;
    void LeadSlices(QPoint at) const;
    /// Whether the left button leads the slices, whatever tool is on.
    bool IsCursorMode(Qt::MouseButtons held, TModifierKeys keys) const;
    void SetCursorMode(bool on);
    void Centre(QPoint at) const;
    void MoveGrid(QPoint at) const;
    void ShiftWindowLW(QPoint way) const;
    /// Lights up what the left button would take hold of in a slice, or tells by the pointer that it changes the
    /// contrast.
    void Hover(x2DViewWidget& slice, QPoint at, TModifierKeys keys);
    QPoint Pixels(const QPointF& place) const;

    xViewWidget& m_view;
    Motion m_motion = Motion::None;
    /// Null when there is none.
    xVisualObject* ObjectAt(QPoint at) const;
    void OpenMenu(QPoint at, QPoint place) const;

    static bool m_cursorMode;      ///< while the space bar is held
    xToolInput* m_held = nullptr;  ///< the companion that has the mouse
    bool m_toolDrags = false, m_overTool = false, m_showsContrast = false;
    bool m_leads = false;  ///< what was pressed leads the slices until its release
    QPoint m_last, m_pressed;
};
