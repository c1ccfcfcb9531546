#pragma once

#include <QPoint>
#include <functional>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "foundation/dispatch/dispatch.h"

class xReconstruction;

/// The numbers of teeth in the space view, each outside the arch beside what is to be seen of its tooth. For steps that
/// work on one of several teeth at a time. Made while the CAD module is loaded, and gone before it is unloaded.
class ToothNumberLabels : public qv::enable_dispatch_t, private IxSceneEvent, private IxReconstructionActiveToothEvent {
public:
    /// `find`: the workflow whose step is open, or null.
    explicit ToothNumberLabels(std::function<const xReconstruction*()> find);
    ~ToothNumberLabels() override;

    /// The tooth whose number is there, or 0.
    int Find(QPoint at, const xViewWidget& view) const;

private:
    void OnSceneRepaint(IxSceneEvent*) override { Follow(); }
    void OnSceneRefresh(IxSceneEvent*) override {}
    void OnSceneReset(IxSceneEvent*) override {}
    void OnActiveToothChange(IxReconstructionActiveToothEvent*, xReconstructionBase*) override { Follow(); }
    void Follow();
    void Show();

    const std::function<const xReconstruction*()> m_find;
    std::vector<std::pair<int, ToolLabels::Label>> m_shown;  ///< with their teeth
    ToolLabels m_labels;
    bool m_waiting = false;
};
