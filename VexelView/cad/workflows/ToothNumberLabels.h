#pragma once

#include <QPoint>

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelView/cad/workflows/ActiveToothFollower.h"

/// The numbers of teeth in the space view, each outside the arch beside what is to be seen of its tooth. For steps that
/// work on one of several teeth at a time.
class ToothNumberLabels : public ActiveToothFollower {
public:
    explicit ToothNumberLabels(std::function<const xReconstruction*()> find);

    /// The tooth whose number is there, or 0.
    int Find(QPoint at, const xViewWidget& view) const;

private:
    void Show(const xReconstruction* workflow) override;

    std::vector<std::pair<int, ToolLabels::Label>> m_shown;  ///< with their teeth
    ToolLabels m_labels;
};
