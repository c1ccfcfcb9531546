#pragma once

#include <vtkImageData.h>
#include <vtkImageSlice.h>
#include <vtkNew.h>

#include <functional>
#include <map>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/ml/vec3.h"

/// Tints places in the slices. A part for tools.
class SliceTint {
public:
    /// Any number of threads ask it.
    using Takes = std::function<bool(const ml::vec3d& place)>;

    explicit SliceTint(const xColor& color) : m_color(color) {}
    ~SliceTint();
    SliceTint(const SliceTint&) = delete;
    SliceTint& operator=(const SliceTint&) = delete;

    /// Within a box of the world, in squares of that size; without a function nothing.
    void Show(Takes takes, const ml::vec3d& low, const ml::vec3d& high, double square);
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    struct Picture {
        vtkNew<vtkImageData> pixels;
        vtkNew<vtkImageSlice> actor;
    };
    void Paint(const xView& view, const Picture& picture) const;

    const xColor m_color;
    Takes m_takes;
    ml::vec3d m_low, m_high;
    double m_square = 1;
    std::map<xView*, Picture> m_pictures;
};
