#pragma once

#include "VexelCAD/library/bars/BarShape.h"
#include "VexelCAD/reconstructions/bars/BarDesign.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

/// A bar from abutment to abutment, to the body that is milled. It stands in for the last step of workflows that make
/// the abutments.
namespace BarWorkflow {

enum Step : int {
    BarConstruction = 8,
    BarModelation = 9,
    FreeFormModeling = 10,
    MillingSubtraction = 11,
    FinalFreeFormModeling = 12,
    MillingDirection = 14,
    OverdentureStep = 22,
    DigitalWaxup = 31,
};

const WorkflowTable& Table();
/// Refuses a jaw with one implant.
Status NeedSeveral(const Design& design);
/// One more abutment that carries the bar. `room`: a closed body that the bar leaves free within it; null: there is
/// none.
void AddAbutment(BarDesign& bar, int tooth, const abutments::Plan& plan, const MeshPtr& body, const MeshPtr& room);
/// `start`: with abutments, the gum and what has to stay free. The bar is laid here.
std::unique_ptr<xReconstruction> Open(std::vector<BarDesign> start);

/// The user has laid it like that. When he goes back to change its abutments, it lies there again afterwards.
void Remember(int jaw, const BarPath& path);

/// Of that jaw; an empty one when it has none.
BarDesign TakeJaw(const xReconstruction& workflow, int jaw);
/// One for each bar that the jaw has, with the teeth of that alone.
std::vector<BarDesign> TakeBars(const BarDesign& design);
/// Each piece of a finished mesh becomes the body of the teeth next to it.
void SetBodies(CrownDesign& design, const Role& role, xPolyDataPtr mesh);
/// As one step of undo, for that jaw alone.
Status Change(xReconstruction& workflow, int jaw, const QString& what, const Act<BarDesign>& act);

/// Its middle line, with the tops of the cross-sections towards `up`.
bars::Line FindLine(const BarPath& path, const ml::vec3f& up);
/// The swept shape, which may cross itself where the line bends tightly.
xPolyDataPtr Sweep(const BarPath& path, const ml::vec3f& up);
/// The bar is laid like that.
Act<BarDesign> Lay(const BarPath& path);
/// Raises the bar until it is that far from the gum everywhere.
Act<BarDesign> KeepClear(float distance);
/// Between the bar and the gum, below 0 within it; nothing without either.
std::optional<float> FindClearance(const BarDesign& design);
/// The gum, the finished bar and what stands on it, for a denture that goes over them; null before the bar is finished.
MeshPtr MakeJawWithBar(const BarDesign& design);

/// So that projects can hold it.
void Register();

}  // namespace BarWorkflow
