#pragma once

#include <QTimer>
#include <QVariantAnimation>
#include <map>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/widgets/PanelPlaces.h"

class QPainter;
class xViewWidget;
class xVisualObject;

/// The names of the objects that a view shows, beside them. They follow while the camera moves, and make room for one
/// another once it rests. The mouse goes through them.
class xInfoOverlayCAD {
public:
    explicit xInfoOverlayCAD(xViewWidget& view);

    /// One switch for all views.
    static void SetGlobalInfoVisibility(bool visible) { sVisible = visible; }
    /// Over the view's picture.
    void Paint(QPainter& painter);

private:
    struct Label {
        QString text;
        unsigned long long changed = 0;  ///< when the object had the anchor
        ml::vec3d anchor;                ///< on its surface, in the world
        QPointF offset, start, target;
        bool shown = false, placed = false;
    };
    void Collect();
    void Solve();
    std::vector<PanelPlace> Places() const;

    static bool sVisible;
    xViewWidget& m_view;
    std::map<int, Label> m_labels;  ///< by the numbers of their objects
    std::vector<PanelPlace> m_places;
    QTimer m_settled;
    QVariantAnimation m_glide;
};
