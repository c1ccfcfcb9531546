/*
 * Finds the curve segment nearest to the line of sight through the mouse. SetCurves puts the
 * segments into a tree and, in the same order, notes the curve and index of each, so that Pick can
 * translate the id it gets from the tree. Without curves there is no hit.
 */
#include "VexelCAD/tools/repair/CurvePicker.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {
/// How far from the mouse a curve may pass, in pixels before scaling.
constexpr double reach = 8;
/// How deep a curve may lie below the surface under the mouse, in mm: that is uneven at borders.
constexpr double buried = 1.5;
}  // namespace

void CurvePicker::SetCurves(const std::vector<Curve>& curves, bool closed) {
    std::vector<ml::vec3f> points;
    std::vector<std::array<int, 2>> ends;
    m_segments.clear();
    for (std::size_t i = 0; i < curves.size(); ++i) {
        const int first = static_cast<int>(points.size()), count = static_cast<int>(curves[i].size());
        points.insert(points.end(), curves[i].begin(), curves[i].end());
        // An open curve of 4 points gives 3 segments; a closed one gives 4, the last from point 3
        // back to 0.
        for (int k = 0; k + !closed < count; ++k) {
            ends.push_back({first + k, first + (k + 1) % count});
            m_segments.push_back({static_cast<int>(i), k});
        }
    }
    m_tree = ml::rtree::segments(points, ends);
}

CurvePicker::Hit CurvePicker::Pick(int x, int y, xViewWidget* view, const xMeshLabel* surface) const {
    if (m_tree.empty() || !view->IsViewMode3D()) return {};
    const vec3d direction = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    // Starts well in front, so that curves nearer to the camera than the mouse's place are found,
    // too.
    const vec3d start = view->DisplayToWorld(x, y) - direction * (2 * view->GetCamera()->GetDistance());
    // The parallel scale is half the height of the view: 50 mm over 1000 pixels makes 0.1 mm a
    // pixel.
    const double pixel = 2 * view->GetCamera()->GetParallelScale() / view->FrameSize().height();
    const double limit = reach * view->GetPixelRatio() * pixel;
    const auto near = m_tree.closest(ml::rtree::ray{start, direction}, static_cast<float>(limit * limit));
    if (!near) return {};
    const vec3d point(near.point);
    vec3d place;
    if (view->Pick(x, y, {surface->GetActor()}, place) && dot(point - place, direction) > buried) return {};
    return {m_segments[near.id].curve, m_segments[near.id].index, point};
}
