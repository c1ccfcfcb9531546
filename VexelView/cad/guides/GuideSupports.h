#pragma once

#include <QStringList>
#include <optional>

#include "VexelCAD/library/guides/SurgicalGuide.h"

class TMainForm;
class TPin;
class TSurface;

/// What a guide needs to know of one implant or pin of the plan. Everything lies in patient millimetres.
struct PlannedSleeve {
    GuideSupport Support;
    double LeastDiameter = 0;  ///< of the support, which needs a wall around the widest part of the sleeve
    double SeatDiameter = 0;   ///< that widest part
    QString SleeveMaker, SleeveName;
    xPolyDataPtr Body, Sleeve;  ///< to look at
    xPolyDataPtr Abutment, AbutmentAxis, ImplantAxis, Column;
    std::vector<xPolyDataPtr> Bores;
    xPolyDataPtr Hole;  ///< in a printed model, for its analog
    bool IsPin = false;
    int Number = 0;           ///< the tooth's, or one of its own
    int ConnectionSides = 0;  ///< of the implant, 0 when it fits in every turn
};

/// The implants and pins of the jaw that are shown, by name.
QStringList GuideSites(const TMainForm& form, bool upper);
/// Where their sleeves begin. Those without one are missing.
std::vector<std::pair<QString, ml::vec3d>> GuidePlaces(const TMainForm& form, bool upper);
/// Between sleeves and a guide, in mm; none: as the settings of surgical guides say.
struct SleeveTolerance {
    std::optional<double> pins, implants;
};
/// Of all these but some. Fails, and names them, when some have no sleeve.
Result<std::vector<PlannedSleeve>> GuideSupports(TMainForm& form, bool upper, const QStringList& leftOut = {},
                                                 const SleeveTolerance& tolerance = {});

/// Which jaw a guide on the scan is for: the one that has implants, or else the one that the scan shows.
bool IsForUpperJaw(const TMainForm& form, const TSurface& scan);

/// The sleeves as the geometry needs them.
std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves);
