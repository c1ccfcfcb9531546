/*
 * Draws clips and the translucent rooms around them, and lets the mouse drag one across the way in
 * which its part comes out. A press looks for a clip near the mouse on the screen, moves shift
 * that clip's bottom and add up in m_way, and the release reports the sum through Moved. The
 * meshes are joined from the whole list, so a move rebuilds them all.
 */
#include "VexelCAD/tools/models/ClipHandles.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

ClipHandles::ClipHandles() {
    m_actors.Add(m_bodies, xColor(0.22f, 0.87f, 0.13f));
    m_actors.Add(m_rooms, xColor(0, 0.42f, 0.85f, 0.5f));
}

void ClipHandles::Show(std::vector<Clip> clips) {
    m_clips = std::move(clips);
    m_held.reset();
    Draw();
}

void ClipHandles::Draw() {
    vtkNew<vtkAppendPolyData> bodies, rooms;
    std::vector<xPolyDataPtr> made;
    for (const Clip& clip : m_clips) {
        const abutments::Frame bottom{ml::vec3f(clip.bottom), ml::vec3f(clip.out)};
        bodies->AddInputData(made.emplace_back(xStumpFixation::MakeClip(bottom, clip.height, clip.shape)).get());
        rooms->AddInputData(
            made.emplace_back(xStumpFixation::MakeRoom(bottom, clip.height, clip.shape, clip.room)).get());
    }
    shapes::Join(m_bodies, bodies);
    shapes::Join(m_rooms, rooms);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool ClipHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_held.reset();
    m_way = {};
    if (!view->IsViewMode3D()) return false;
    // With a pixel ratio of 2 the mouse has to be within 24 display pixels of a clip's axis. The
    // first such clip in the list is taken, even if a later one is nearer.
    const double reach = 12 * view->GetPixelRatio();
    for (std::size_t i = 0; i < m_clips.size() && !m_held; ++i) {
        const Clip& clip = m_clips[i];
        const vec3d top = clip.bottom + clip.out * xStumpFixation::GetLength(clip.shape),
                    foot = clip.bottom - clip.out * clip.height;
        if (DisplayDistance(view->WorldToDisplay(foot), view->WorldToDisplay(top), x, y) < reach) m_held = i;
    }
    return m_held.has_value();
}

bool ClipHandles::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys, xViewWidget* view) {
    if (!m_held) return false;
    Clip& clip = m_clips[*m_held];
    // Both mouse places are taken at the depth of the clip's bottom, so the clip keeps up with the
    // mouse.
    vec3d way = view->DisplayToWorld(x, y, &clip.bottom) - view->DisplayToWorld(lastX, lastY, &clip.bottom);
    // Drops the part of the way along out, which has to be a unit vector for this. For out (0, 0,
    // 1) the way (1, 2, 3) becomes (1, 2, 0).
    way -= clip.out * dot(way, clip.out);
    clip.bottom += way;
    m_way += way;
    Draw();
    return true;
}

bool ClipHandles::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    const auto held = std::exchange(m_held, std::nullopt);
    if (held && length(m_way) > 0 && Moved) Moved(m_clips[*held].number, m_way);
    return held.has_value();
}
