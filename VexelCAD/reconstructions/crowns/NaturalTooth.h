#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

/// What a cavity has left of its tooth, as the scan shows it.
struct NaturalTooth {
    int tooth = 0;
    std::vector<ml::vec3f> neck;  ///< closed line where the crown meets gum and neighbours
    MeshPtr crown;                ///< without the cavity
};

/// One for each tooth with a cavity, but for those that get a post. Fails with the tooth that can't be told from what
/// surrounds it.
Result<std::vector<NaturalTooth>> FindNaturalTeeth(const CrownDesign& design, Job& job);

/// Turns, moves and scales a placed crown so that it lies on what is left of the tooth. When that would lead it far
/// from its place, it stays there, and this is false.
bool FitToTooth(xPolyData& crown, const NaturalTooth& natural);
/// The same for an inlay, which also goes on where the tooth around it ends. An onlay, which brings cusps of its own,
/// keeps their shape and reaches the `bite`, if there is one. `up` leads out of the gum.
void FillTooth(xPolyData& crown, const NaturalTooth& natural, const ml::vec3d& up, xPolyData* bite);
