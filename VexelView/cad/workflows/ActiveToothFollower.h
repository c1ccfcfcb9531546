#pragma once

#include <functional>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "foundation/dispatch/dispatch.h"

class xReconstruction;

/// Shows something of the tooth that is worked on, once for all changes that come together. Made while the CAD module is
/// loaded, and gone before it is unloaded.
class ActiveToothFollower : public qv::enable_dispatch_t, private IxSceneEvent, private IxReconstructionActiveToothEvent {
public:
    /// `find`: the workflow whose step is open, or null.
    explicit ActiveToothFollower(std::function<const xReconstruction*()> find);
    ~ActiveToothFollower() override;

private:
    virtual void Show(const xReconstruction* workflow) = 0;

    void OnSceneRepaint(IxSceneEvent*) override { Follow(); }
    void OnSceneRefresh(IxSceneEvent*) override {}
    void OnSceneReset(IxSceneEvent*) override {}
    void OnActiveToothChange(IxReconstructionActiveToothEvent*, xReconstructionBase*) override { Follow(); }
    void Follow();

    const std::function<const xReconstruction*()> m_find;
    bool m_waiting = false;
};
