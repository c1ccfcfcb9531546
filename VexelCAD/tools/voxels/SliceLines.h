#pragma once

#include <vtkActor.h>

#include <map>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/ml/vec3.h"

/// Lines that a tool draws over slice views. A part for tools.
class SliceLines {
public:
    using Lines = std::vector<std::vector<ml::vec3f>>;  ///< in the world

    SliceLines() = default;
    ~SliceLines();
    SliceLines(const SliceLines&) = delete;
    SliceLines& operator=(const SliceLines&) = delete;

    /// In place of those that the view had.
    void Show(xView* view, const Lines& lines, const xColor& color, bool dashed = false);
    /// In all views.
    void Hide();
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    struct Drawn {
        vtkNew<vtkPolyData> shape;
        vtkNew<vtkActor> actor;
    };
    std::map<xView*, Drawn> m_drawn;
};

/// The circle in which a slice cuts a ball; none where it passes beside it.
SliceLines::Lines CutBall(const xView& view, const ml::vec3d& centre, double radius);
/// From a slice to before all that is drawn on it.
ml::vec3d SliceFront(const xView& view);
void SetLines(vtkPolyData* shape, const SliceLines::Lines& lines, bool dashed);
