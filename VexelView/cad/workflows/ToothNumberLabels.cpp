/*
 * Puts a number beside each tooth of a workflow in the space view and tells which number lies at a
 * point. `Show` builds the wanted labels and compares them with `m_shown`; only when they differ
 * does it hand them on and refresh the scene. `Find` searches the same `m_shown`, so what is found
 * matches what was last handed on to be drawn.
 */
#include "VexelView/cad/workflows/ToothNumberLabels.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/workflows/JawView.h"

using ml::vec3d;

namespace {

constexpr double gap = 2;  // mm, between a tooth and its number

struct Box {
    vec3d middle, half;
};

Box BoxOf(const xVisualObject& object) {
    double b[6];
    object.GetTransformedBounds(b);
    return {vec3d(b[0] + b[1], b[2] + b[3], b[4] + b[5]) / 2, vec3d(b[1] - b[0], b[3] - b[2], b[5] - b[4]) / 2};
}

/// Away from the middle of the arch.
vec3d PlaceBeside(const xMeshLabel& tooth, const xMeshLabel& scan) {
    const Box box = BoxOf(tooth);
    vec3d out = box.middle - BoxOf(scan).middle;
    // Keeps the number level with the middle of its tooth.
    out.z = 0;
    const double away = ml::length(out);
    // So close to the middle of the arch there is no clear way out, and the division below could
    // blow up.
    if (away < 1) return box.middle;
    // The way out is the box's half size in that direction plus the gap. With half sizes 4 and 3
    // and a tooth 20 straight out along x, hypot(80, 0) / 20 gives 4, and the number stands 4 + 2
    // = 6 from the middle.
    return box.middle + out * ((std::hypot(box.half.x * out.x, box.half.y * out.y) / away + gap) / away);
}

}  // namespace

ToothNumberLabels::ToothNumberLabels(std::function<const xReconstruction*()> find)
    : ActiveToothFollower(std::move(find)) {
    if (xView* const view = xDocument::GetViewLayout()->GetView(TViewMode::View3D))
        m_labels.OnViewWidgetEvent(view, TViewEvent::Repaint);
}

void ToothNumberLabels::Show(const xReconstruction* workflow) {
    decltype(m_shown) now;
    if (workflow && workflow->GetActiveTooth())
        for (const auto& [tooth, place, object] : workflow->GetToothObjects())
            if (const xMeshLabel* const scan = workflow->Find({Roles::Model, 0}, JawOf(tooth)))
                now.push_back({tooth,
                               {place, PlaceBeside(*object, *scan),
                                tooth == workflow->GetActiveTooth() ? xGlobalSettings::CurveEditHoverColor
                                                                    : xGlobalSettings::CurveEditColor,
                                true}});
    if (now.size() < 2) now.clear();  // there is nothing to choose
    if (now == m_shown) return;
    m_shown = std::move(now);
    std::vector<ToolLabels::Label> labels;
    for (const auto& [tooth, label] : m_shown) labels.push_back(label);
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

int ToothNumberLabels::Find(QPoint at, const xViewWidget& view) const {
    for (const auto& [tooth, label] : m_shown)
        if (ToolLabels::IsAt(label, at.x(), at.y(), view)) return tooth;
    return 0;
}
