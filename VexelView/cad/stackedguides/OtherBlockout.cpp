/*
 * Makes a BlockoutPanel that reads and writes whichever TBlockoutParams member of the design the
 * caller points at, so the same panel can serve several surfaces.
 */
#include "VexelView/cad/stackedguides/OtherBlockout.h"

QWidget* MakeOtherBlockout(xReconstruction& workflow, TBlockoutParams StackedGuideDesign::*params, const Role& scan,
                           const Role& surface,
                           Status (*run)(StackedGuideDesign&, const Act<StackedGuideDesign>&, Job&),
                           const std::optional<BlockoutPanel::Thickness>& thickness, QWidget* parent) {
    using Surface = BlockoutPanel::Surface;
    const auto get = [&workflow, params](int) {
        return static_cast<const StackedGuideDesign&>(*workflow.Take().front()).*params;
    };
    const auto set = [=](int, const TBlockoutParams& values, Surface does) {
        // The values are stored whichever button was used. Only Make then goes on to `run`, and
        // Delete erases just mesh 0 of `surface`, so the settings outlive the mesh.
        return Workflow<StackedGuideDesign>::Any([=](StackedGuideDesign& design, Job& job) -> Status {
            design.*params = values;
            if (does == Surface::Make) return run(design, Blockout::Make<StackedGuideDesign>, job);
            if (does == Surface::Delete) design.meshes.erase({surface, 0});
            return {};
        });
    };
    return new BlockoutPanel(workflow, {get, set, thickness, scan, surface}, parent);
}
