#pragma once

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/tools/voxels/SliceLines.h"

class x2DViewWidget;

class xSliceDrawParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Add, QObject::tr("Add"), 0)
    PARAM_BUTTON(Remove, QObject::tr("Remove"), 0)
};

/// The base of tools with which the user draws in a slice what a volume gains or loses there. Each shape is one step.
/// Control turns adding into removing while it is held. What isn't accepted moves along with the slice, and goes when
/// the user begins in another view.
class xSliceDrawWidget : public xWidget {
public:
    ~xSliceDrawWidget() override;

    /// What was drawn with the tool before can be undone, too.
    bool IgnoreUndoWidget() const override { return true; }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

protected:
    /// Draws on the given volume, or else on the selected ones.
    explicit xSliceDrawWidget(const xVolumeLabel* label);
    /// Once the tool's panel is there.
    void SetModeButtons(xSliceDrawParams& params);
    bool Adds() const { return m_adds != m_turned; }

    /// Makes the view and the volume under the mouse those to draw on. Gives the place in the plane of the slice, or
    /// nothing where there is no volume.
    std::optional<ml::vec3d> Aim(int x, int y, TModifierKeys keys, xViewWidget* view);
    /// The same without a change; for places beside the volumes, too.
    static std::optional<ml::vec3d> Find(int x, int y, const xViewWidget* view);
    /// Whether they are at most so many pixels apart, before scaling.
    bool IsNear(const ml::vec3d& a, const ml::vec3d& b, double pixels = 10) const;
    /// Lines in the plane of the slice.
    void ShowLines(const std::vector<PlaneShape::Line>& lines, bool closed);
    void Draw(const PlaneShape& shape);
    void Draw(SliceEdit edit, const PlaneShape& shape, const PlaneShape::Line& around = {});
    xVolumeLabel* GetTarget() const;

    virtual bool HasDrawing() const = 0;
    virtual void Accept() = 0;
    /// Forgets what was drawn.
    virtual void Reject() = 0;
    /// The slice has moved, or the mode has changed.
    virtual void Redraw() {}

    const int m_fixed;                ///< the number of the only volume to draw on, or -1
    x2DViewWidget* m_view = nullptr;  ///< the last one that was drawn in
    SliceLines m_lines;
    bool m_turnsByControl = true;

private:
    void SetMode(bool adds, bool turned);
    void Leave();

    xSliceDrawParams* m_modes = nullptr;
    int m_target = -1;
    bool m_adds, m_turned = false;
};
