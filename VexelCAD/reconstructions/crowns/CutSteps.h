#pragma once

#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns are cut where they meet what is around them. Projects and tools know the kinds by these numbers.
enum class TCutIntersections : int {
    Pontic = 0,
    Occlusal = 1,
    Approximal = 2,
    Interdental = 3,
    ApproximalGingiva = 6,  ///< at gum that was scanned apart from the jaw
    Plane = 7,
};

namespace CrownWorkflow {

struct CutParams {
    float offset = 0, roundness = 0.1f;           ///< mm
    bool protect = false;                         ///< sculpting leaves the cut surface alone
    std::optional<bridges::CutPlane> plane = {};  ///< for the kind that cuts along one
    MeshPtr surface = {};                         ///< in place of the scan
};
/// What became of the crowns of the jaw.
struct CutReport {
    QStringList cut, refused;
};

/// Of the jaw's painted areas the one that belongs to the cut; null for those without.
std::vector<float> CutAreas::*AreaOf(TCutIntersections kind);
/// Below 0 where the scan is to be cut at; empty: everywhere.
Act<CrownDesign> SetCutArea(int jaw, TCutIntersections kind, const std::vector<float>& area);
/// Pontics only by their own kind, as CutPontics does.
Act<CrownDesign> CutIntersections(int jaw, TCutIntersections kind, const CutParams& params,
                                  std::shared_ptr<CutReport> report);
/// Whether thin walls grow when the crowns are finished.
Act<CrownDesign> AnticipateThickness(bool on);
/// The part of the scan that was painted, or all of it.
MeshPtr PaintedPart(const MeshPtr& scan, const std::vector<float>& area);

}  // namespace CrownWorkflow
