/*
 * Connects the bar tool to a bar of the stacked design. The tool gets its path from the design,
 * follows edits with a swept preview and hands the result to `lay` as a change. `started` must be
 * an xBarConstructionWidget, as the cast isn't checked.
 */
#include "VexelView/cad/stackedguides/StartLaying.h"

#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "foundation/widgets/Succeeded.h"

void StartLaying(xReconstruction& workflow, xToolBase& started,
                 const std::function<BarPath(const StackedGuideDesign&)>& path,
                 const std::function<Act<StackedGuideDesign>(const BarPath&)>& lay) {
    auto& own = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow);
    auto& tool = static_cast<xBarConstructionWidget&>(started);
    const auto up = [&own] { return ml::vec3f(StackedGuideWorkflow::LevelsOf(own.Take().front()).Reduction.z); };
    const auto show = [&own, &tool, path, up] { tool.SetPath(path(own.Take().front()), up(), 2); };
    tool.Follow = [up = up()](const BarPath& now) { return BarWorkflow::Sweep(now, up); };
    tool.Keep = [&own, show, lay](const BarPath& now) {
        const QString what = QObject::tr("Bar Construction");
        Succeeded(own.Change(what, {lay(now)}), what);
        // Also after a failed change, so the tool returns to the bar the design really has.
        show();
    };
    tool.ShowClearance({}, 0);  // no gum is near
    show();
}
