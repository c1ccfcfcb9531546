#pragma once

#include <string>

#include "VexelCAD/library/guides/GuideBody.h"
#include "VexelCAD/library/guides/SleeveIndex.h"

/// What a guide holds for one implant or pin.
struct GuideSupport {
    std::string Name;  ///< the tooth, for messages
    GuideSleeve Sleeve;
    double Angle = 0;               ///< by which the column widens towards the patient, in radians
    std::vector<xPolyData*> Bores;  ///< closed; cut out of the finished guide one by one
};

struct GuideRecipe {
    GuideShape Shape;
    std::vector<GuideSupport> Supports;
    double AccessAngle = 0;   ///< by which the way to the sleeves widens outwards, in radians
    bool ProtectTops = true;  ///< clears what the body's rounding leaves before the sleeves
};

/// Makes a guide over the region that a curve encloses: the body, a column of material around each sleeve, free ways to
/// their outer ends, and the bores. The result is closed and has a free bore for each support, or there is none and the
/// failure says which tooth was the reason.
Result<xPolyDataPtr> MakeSurgicalGuide(xPolyData* surface, vtkPoints* outline, const std::vector<vtkPoints*>& openings,
                                       const GuideRecipe& design, Job& job = Job::Silent());

/// Closed letters that lie half in the guide.
struct GuideText {
    std::string Name;  ///< for messages
    xPolyData* Letters = nullptr;
    bool Engraved = true;  ///< otherwise they stand out
};

/// Works what was added to a guide into it. Texts leave the bores free. The result holds every sleeve as before, or
/// there is none, and the failure names the text or the tooth.
Result<xPolyDataPtr> FinishGuide(xPolyData* guide, const std::vector<GuideSupport>& supports,
                                 const std::vector<GuideText>& texts, const std::vector<SleeveIndex>& indexes,
                                 Job& job = Job::Silent());

/// How far from its outer end a sleeve's column has to reach to stand on the surface; at least the sleeve's own height.
double SupportHeight(xPolyData* surface, const GuideSleeve& sleeve);
