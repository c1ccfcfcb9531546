#pragma once

#include <functional>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "foundation/dispatch/dispatch.h"

class xReconstruction;

/// Leads the slices of the CT through the tooth that is worked on, close enough to judge it. Made while the CAD module
/// is loaded, and gone before it is unloaded.
class ToothSlices : public qv::enable_dispatch_t, private IxSceneEvent, private IxReconstructionActiveToothEvent {
public:
    /// `find`: the workflow whose step is open, or null.
    explicit ToothSlices(std::function<const xReconstruction*()> find);
    ~ToothSlices() override;

private:
    void OnSceneRepaint(IxSceneEvent*) override { Follow(); }
    void OnSceneRefresh(IxSceneEvent*) override {}
    void OnSceneReset(IxSceneEvent*) override {}
    void OnActiveToothChange(IxReconstructionActiveToothEvent*, xReconstructionBase*) override { Follow(); }
    void Follow();
    void Show();

    const std::function<const xReconstruction*()> m_find;
    int m_tooth = 0;  ///< that the slices went to last; from there on the user leads them
    bool m_waiting = false;
};
