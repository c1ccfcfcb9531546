#pragma once

#include "VexelCAD/library/deform/xGeodesicPolarCoordinates.h"
#include "VexelCAD/tools/area/AreaOverlay.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/Preview.h"

enum class TAreaSelectionMode : int { Spline = 0, Brush = 1, Lasso = 2, FromView = 3 };

/// Marks a part of an object's surface: what a curve drawn on it encloses, what a brush paints (with Control it wipes),
/// or what is seen of it within a lasso or a round brush that works along the view. That one's areas get smooth
/// borders. For other tools, which hand it their events.
class xAreaSelectionWidget : public xWidget {
public:
    /// `owner` is the tool under which the history keeps the edits.
    xAreaSelectionWidget(xMeshLabel* object, xUndo* owner, TAreaSelectionMode mode = TAreaSelectionMode::Spline);

    TAreaSelectionMode GetMode() const { return m_mode; }
    /// What is marked stays; the curve itself ends with its mode, and a new one begins with nothing marked. In the
    /// middle of a stroke nothing happens.
    void SetMode(TAreaSelectionMode mode);
    std::function<void()> ModeChanged;  ///< by undo
    /// The brush's radius in mm.
    void SetToolSize(float size) { m_radius = size; }
    void ClearSelection();
    /// Of a curve that is the other side.
    void InvertSelection();
    void SelectAll();
    bool IsSelectionValid() const;

    /// For each point of the mesh below zero where it is selected; in the end about the distance to the border.
    const std::vector<float>& GetScalars() const { return m_scalars; }
    void SetScalars(std::vector<float> scalars);
    xCurveOnSurfaceWidget& GetCurve() { return m_curve; }

    using Borders = std::vector<std::vector<ml::vec3f>>;
    /// Of each selected piece, the largest first, in the world: around it, then around the holes in it. Specks that
    /// were left by chance don't count.
    std::vector<Borders> GetBorders() const;

    QString GetLabel() const override { return QObject::tr("Area selection"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void Hide() override { m_overlay.SetVisibility(false); }
    void Show() override { m_overlay.SetVisibility(true); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    class Undo;
    class ModeUndo;
    struct Marked {
        TAreaSelectionMode mode;
        std::vector<float> scalars;
        std::vector<ml::vec3d> points;  ///< of the curve
        bool closed;
    };
    Marked GetMarked() const;
    void SetMarked(Marked marked);
    /// The object may be shown in a view of its own.
    bool IsIn(const xViewWidget& view) const;
    void UpdateRegion();
    void Paint(int x, int y, bool wipe, xViewWidget* view);
    void PaintFromView(const ml::vec3d& place, bool wipe, xViewWidget* view);
    void TakeLasso(bool wipe, xViewWidget* view);
    /// Cuts off what hangs on the painted areas by a neck, closes their holes, and smooths their borders.
    void SmoothScalarsFromView();
    /// Of the points that nothing hides from the viewer.
    void TakeSeen(const std::vector<float>& values, const xViewWidget* view);
    /// Nowhere without a place.
    void ShowBrush(const ml::vec3d* place, bool wipe = false);
    void SetBrushColor(bool wipe) const;
    /// Between the place and the viewer.
    void ShowCone(const ml::vec3d& place, const xViewWidget* view);
    void Refresh();

    xMeshLabel* const m_object;
    xUndo* const m_owner;
    TAreaSelectionMode m_mode;
    xCurveOnSurfaceWidget m_curve;
    AreaOverlay m_overlay;
    ToolActors m_marks{TRenderingLayer::Overlay};
    vtkNew<vtkPolyData> m_brush, m_lassoLine, m_cone;
    xGeodesicPolarCoordinates m_distances;
    std::vector<float> m_scalars, m_before;
    std::vector<ml::vec3d> m_lasso;  ///< on the display
    std::optional<ml::vec3d> m_painted;
    bool m_dragging = false;
    float m_radius = 5;
    std::shared_ptr<xPolyData> m_copy;  ///< for the background, with the tables that curves need
    Preview m_preview;
};
