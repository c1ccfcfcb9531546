/*
 * Projects the outline of each tooth body along its own direction onto the jaw and keeps the
 * result as tubes, which can be shown or hidden without computing them again.
 */
#include "VexelCAD/tools/area/TeethOutlines.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/MeshOutline.h"
#include "VexelCAD/tools/base/Tubes.h"

using ml::vec3d, ml::vec3f;

TeethOutlines::TeethOutlines() {
    m_actors.Add(m_lines, xColor(0.2f, 0.6f, 1, 0.5f));
    m_actors.SetVisibility(false);
}

void TeethOutlines::Set(const xMeshLabel& jaw, const std::vector<std::pair<xPolyData*, vec3d>>& teeth) {
    constexpr double Far = 100, Radius = 0.1;
    const xPolyDataPtr surface = MakePolyData();
    jaw.GetTransformedMesh(surface.get());
    const auto tree = surface->polygon_tree();
    std::vector<std::vector<vec3f>> lines;
    for (const auto& [body, up] : teeth) {
        const xPolyDataPtr outline = MakePolyData();
        // The library call takes a pointer to writable data, so it gets a copy of the direction.
        vec3d way = up;
        xMeshLibrary::MeshProjectionOutline(body, outline.get(), way.data(), false);
        std::vector<vec3f>& line = lines.emplace_back();
        // The ray starts 100 out along `up` and runs back, so it meets the outermost surface
        // first. Outline points beside the jaw hit nothing and are left out.
        for (const vec3f& p : outline->Points())
            if (const auto hit = tree->first_hit({vec3d(p) + up * Far, -up})) line.emplace_back(hit.point);
    }
    shapes::SetTubes(m_lines, lines, true, Radius);
}

void TeethOutlines::Show(bool on) {
    m_actors.SetVisibility(on);
    xDocument::GetDocumentState()->SceneRefresh();
}
