#pragma once

#include <functional>
#include <vector>

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/review/xSectionalViewPlane.h"
#include "VexelCAD/views/xToolInput.h"

/// Draws the sectional plane into the space view, and lets the user hold it there, beside whatever tool is on: corners
/// move it along the screen, the arrow along its normal, an edge turns it about that edge's direction, and with Control
/// and Shift about its normal. In placement mode it follows the mouse over surfaces; with Shift it takes the axes of
/// the object there, with Control it stands across the nearest row of teeth. In redraw mode it becomes the plane
/// through a stroke and the viewing direction.
class xSectionalViewPlaneWidget : public xToolInput {
public:
    xSectionalViewPlaneWidget(xSectionalViewPlane& plane, xViewWidget& space);
    ~xSectionalViewPlaneWidget() override;

    /// Curves through teeth that stand side by side, with a place every tenth of a millimetre.
    struct Row {
        std::vector<ml::vec3d> places;
        ml::vec3d up;
    };
    std::function<std::vector<Row>()> GetRows;

    void SetVisibility(bool visible);
    bool IsActive() const { return m_visible; }
    void SetPlacementMode(bool on);
    bool GetPlacementMode() const { return m_mode == Mode::Placement; }
    void SetRedrawMode(bool on);
    bool GetRedrawMode() const { return m_mode == Mode::Redraw; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    enum class Mode { Handles, Placement, Redraw };
    enum class Held { None, Corner, Arrow, Edge };
    struct Handle {
        Held kind = Held::None;
        int number = 0;
        bool operator==(const Handle&) const = default;
    };
    Handle Find(int x, int y) const;
    void Drag(const ml::vec3d& to, TModifierKeys keys);
    void Turn(const ml::vec3d& to, bool spin);
    bool Place(int x, int y, TModifierKeys keys);
    /// False when there are no rows.
    bool PlaceAcrossTeeth(int x, int y);
    bool Redraw(int x, int y);
    void DrawStroke(int x, int y);
    /// Under a pixel, at the depth of the plane's origin.
    ml::vec3d AtOrigin(int x, int y) const;
    ml::vec3d Looking() const;
    void Draw();

    xSectionalViewPlane& m_plane;
    xViewWidget& m_space;
    ToolActors m_actors;
    ToolActors m_strokeActor{TRenderingLayer::Overlay};
    vtkNew<vtkPolyData> m_square, m_outline, m_corners, m_arrow, m_hovered, m_stroke;
    Mode m_mode = Mode::Handles;
    Handle m_handle;
    bool m_visible = false, m_dragging = false;
    ml::vec3d m_anchor;
    std::vector<Row> m_rows;          ///< while it is placed
    ml::vec3d m_from;                 ///< where a stroke began, on the display
    std::vector<ml::vec3d> m_passed;  ///< surfaces under the stroke
};
