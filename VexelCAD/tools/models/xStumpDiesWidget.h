#pragma once

#include <optional>

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/models/ClipHandles.h"

/// Shows the ways in which dies come out of a printed model, as arrows that the mouse turns. The page that starts the
/// tool has the controls.
class xStumpDiesWidget : public xWidget {
public:
    static constexpr TTool Kind{110};
    /// Places lie in the world.
    struct Die {
        int tooth;
        ml::vec3d middle;  ///< of its margin line
        ml::vec3d out;     ///< a unit vector
    };

    explicit xStumpDiesWidget(xMeshLabel* model);

    void SetDies(std::vector<Die> dies);
    ClipHandles& GetClips() { return m_clips; }
    /// The user has turned an arrow. The tool may be ended only after that.
    std::function<void(int tooth, const ml::vec3d& out)> Turned;

    QString GetLabel() const override { return QObject::tr("Detachable Dies"); }
    /// It has no steps of its own.
    bool IgnoreUndoWidget() const override { return true; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    std::optional<std::size_t> Find(int x, int y, const xViewWidget* view) const;
    void Draw();

    std::vector<Die> m_dies;
    std::optional<std::size_t> m_held;
    bool m_moved = false;
    vtkNew<vtkPolyData> m_arrows;
    ToolActors m_actors;
    ToolLabels m_labels;
    ClipHandles m_clips;
};
