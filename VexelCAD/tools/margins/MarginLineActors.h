#pragma once

#include <map>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/MarginSection.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"

/// How margin lines look in the space view: the edited one black with balls for its seeds, the others red, each with
/// the number of its tooth.
class MarginLineActors {
public:
    MarginLineActors();

    /// `unclear` marks points of the edited line with 1, which are drawn yellow.
    void Show(const std::vector<xMarginLine>& lines, std::size_t active, bool withSeeds,
              const std::vector<unsigned char>& unclear);
    /// The seed under the mouse; null: none.
    void Highlight(const ml::vec3f* seed);
    /// The line of another tooth under the mouse; null: none.
    void HighlightLine(const xMarginLine* line);
    /// The cut through the scan that is looked at; without pieces none.
    void ShowSection(const MarginSection& section);
    /// What can be dragged along it; null: nothing.
    void ShowSectionPoint(const ml::vec3f* point);
    /// What a line encloses of the scan, and out of the tooth how its crown comes off; zero: nobody knows yet.
    struct Stump {
        xPolyData* surface;  ///< with normals
        ml::vec3d middle;
        ml::vec3f direction;
    };
    /// Tinted, each with an arrow along which its crown is put on.
    void ShowStumps(const std::vector<Stump>& stumps);
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    vtkNew<vtkPolyData> m_seeds, m_hovered, m_line, m_unclear, m_others, m_hoveredLine, m_cut, m_cutPoint, m_stumps,
        m_arrows;
    ToolActors m_actors;
    ToolLabels m_numbers;
};
