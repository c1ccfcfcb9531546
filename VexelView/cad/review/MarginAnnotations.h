#pragma once

#include "VexelCAD/tools/margins/MarginLineActors.h"

class xReconstruction;

/// The margin lines of a design in the space view, each with the number of its tooth. That of the chosen tooth stands
/// out.
class MarginAnnotations {
public:
    MarginAnnotations(xReconstruction& workflow, std::vector<xMarginLine> lines);
    ~MarginAnnotations();
    MarginAnnotations(const MarginAnnotations&) = delete;
    MarginAnnotations& operator=(const MarginAnnotations&) = delete;

private:
    void Show();

    xReconstruction& m_workflow;
    const std::vector<xMarginLine> m_lines;
    MarginLineActors m_actors;
};
