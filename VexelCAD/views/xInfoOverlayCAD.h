#pragma once

#include <QCursor>
#include <QTimer>
#include <QVariantAnimation>
#include <functional>
#include <map>
#include <optional>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/widgets/PanelPlaces.h"

class QEvent;
class QPainter;
class xViewWidget;
class xVisualObject;

/// The names of the objects that a view shows, beside them. They follow while the camera moves, and make room for one
/// another once it rests. The user drags them elsewhere, and a click opens what the page or tool offers for the object.
class xInfoOverlayCAD {
public:
    /// Where a view shows an object that has its label at a place of its surface; nothing: it shows none of it.
    using Find = std::function<std::optional<ml::vec3d>(const xVisualObject& object, const ml::vec3d& place)>;
    /// Without a function the view shows all of the world.
    explicit xInfoOverlayCAD(xViewWidget& view, Find find = {});

    /// One switch for all views.
    static void SetGlobalInfoVisibility(bool visible) { sVisible = visible; }
    /// While the hand works on a surface they would cover it.
    static void MakeWay(bool on) { sAway = on; }

    /// The colour of an object's label in all views, by which a tool tells objects apart; without one it is white
    /// again.
    static void SetObjectInfoColor(const xVisualObject& object, std::optional<xColor> color);
    static void ResetObjectInfoColors() { sColors.clear(); }

    struct ObjectDropdownItem {
        QString text;
        std::function<void()> action;
        bool enabled = true;
    };
    using Generator = std::function<std::vector<ObjectDropdownItem>(xVisualObject& object)>;
    /// What clicks on the labels offer, in all views; null: nothing.
    static void SetObjectDropdownItemGenerator(Generator generator) { sGenerator = std::move(generator); }

    /// Over the view's picture.
    void Paint(QPainter& painter);
    /// True when the event was meant for a label.
    bool Process(const QEvent& event);

private:
    struct Label {
        QString text;
        std::vector<ObjectDropdownItem> items;
        unsigned long long changed = 0;  ///< when the object had the anchor
        ml::vec3d anchor;                ///< on its surface, in the world
        ml::vec3d place;                 ///< in the view
        QPointF offset, start, target;
        bool shown = false, placed = false, pinned = false;
    };
    struct Hit {
        int label = -1, item = -1;  ///< the label itself without an item; neither: nothing
        friend bool operator==(const Hit&, const Hit&) = default;
    };
    void Collect();
    void Solve();
    std::vector<PanelPlace> Places() const;
    /// The label, and below it its open list.
    QRectF Box(const Label& label, int item = -1) const;
    Hit HitAt(QPointF at) const;
    /// A tool keeps what lies under its hand, unless it offers something there itself.
    bool BelongsToTool(const Hit& hit, QPointF at) const;
    void Hover(const Hit& hit);
    void Release(QPointF at);

    static bool sVisible, sAway;
    static Generator sGenerator;
    static std::map<int, QColor> sColors;  ///< by the numbers of the objects
    xViewWidget& m_view;
    const Find m_find;
    std::map<int, Label> m_labels;  ///< by the numbers of their objects
    std::vector<PanelPlace> m_places;
    QTimer m_settled;
    QVariantAnimation m_glide;
    Hit m_hovered, m_pressed;
    int m_open = -1;
    std::optional<QCursor> m_cursor;  ///< that the view had before the mouse came to a label
    QPointF m_pressedAt, m_pressedOffset;
};
