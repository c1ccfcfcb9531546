#pragma once

#include <functional>

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"

class RingsWidget;
class xMeshLabel;

/// Handles on the surface of an abutment, in whatever step it is shaped.
namespace AbutmentRings {

enum class Part {
    Profile,  ///< its way through the gum
    Margin,   ///< of that only the end; what stands above it follows
    Post      ///< what stands above the margin. An anatomical one is pulled by a few places.
};

/// Switches the tool on whose handles suit that abutment. Null when there is no surface.
RingsWidget* Start(const xMeshLabel* surface, const abutments::Plan& plan, Part part);

struct Work {
    std::function<xPolyDataPtr(const abutments::Plan&)> show;  ///< the surface of a plan, while handles are dragged
    std::function<void(const abutments::Plan&)> keep;          ///< after that
};
void Show(RingsWidget& tool, const abutments::Plan& plan, Part part, const Work& work);

/// The panel goes, while its tool may stay on.
void LetGo(RingsWidget* tool);

/// Red outside its limits.
void ColorByLimits(xMeshLabel& surface, const std::vector<AbutmentWorkflow::Limit>& limits);
/// Tells the user which one isn't kept, if any.
void TellLimits(int tooth, const std::vector<AbutmentWorkflow::Limit>& limits);

}  // namespace AbutmentRings
