#pragma once

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

bool IsPontic(const CrownDesign& design, int tooth);
/// Whether its crown was, not only those beside it.
bool IsCutBack(const CrownDesign& design, int tooth);

/// Makes a mesh for each tooth, all at the same time. When one can't be made, none changes, and the failure names the
/// teeth that it comes from.
Status MakeForEach(const std::vector<int>& teeth, CrownDesign& design, const Role& role,
                   const std::function<Result<xPolyDataPtr>(int tooth)>& make);

/// Puts what `work` makes of the finished body that the tooth belongs to in its place. A failure names the tooth.
Status ReworkBody(CrownDesign& design, int tooth, int steps, Job& job, const std::function<void(SolidChain&)>& work);

/// One more line for the user about these teeth.
void Remark(CrownDesign& design, const std::vector<int>& teeth, const std::string& text);
