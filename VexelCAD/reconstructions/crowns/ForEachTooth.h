#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

std::string ToothName(int tooth);

/// Makes a mesh for each tooth, all at the same time. When one can't be made, none changes, and the failure names the
/// teeth that it comes from.
Status MakeForEach(const std::vector<int>& teeth, CrownDesign& design, const Role& role,
                   const std::function<Result<xPolyDataPtr>(int tooth)>& make);
