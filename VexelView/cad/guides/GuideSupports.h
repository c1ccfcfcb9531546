#pragma once

#include "VexelCAD/library/guides/SurgicalGuide.h"

class TImplant;
class TMainForm;
class TPin;

/// What a guide needs to know of one implant or pin of the plan. Everything lies in patient millimetres.
struct PlannedSleeve {
    GuideSupport Support;
    double LeastDiameter = 0;   ///< of the support, which needs a wall around the widest part of the sleeve
    xPolyDataPtr Body, Sleeve;  ///< to look at
    xPolyDataPtr Abutment, AbutmentAxis, ImplantAxis;
    std::vector<xPolyDataPtr> Bores;
    bool IsPin = false;
    int ConnectionSides = 0;  ///< of the implant, 0 when it fits in every turn
};

/// Of all implants and pins of the jaw that are shown. Fails, and names them, when some have no sleeve.
Result<std::vector<PlannedSleeve>> GuideSupports(TMainForm& form, bool upper);

/// Which jaw a guide on the scan is for: the one that has implants, or else the one that the scan shows.
bool IsForUpperJaw(const TMainForm& form, const TImplant& scan);

/// The sleeves as the geometry needs them.
std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves);
