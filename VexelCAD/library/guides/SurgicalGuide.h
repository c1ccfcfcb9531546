#pragma once

#include <string>

#include "VexelCAD/library/guides/GuideBody.h"
#include "VexelCAD/library/guides/SleeveIndex.h"

/// What a guide holds for one implant or pin.
struct GuideSupport {
    std::string Name;  ///< the tooth, for messages
    GuideSleeve Sleeve;
    /// Of the column, around the sleeve's axis in its x and y, and how much wider the column is. Null: it is round.
    vtkSmartPointer<vtkPoints> Outline = nullptr;
    double Wall = 0;
    double Angle = 0;               ///< by which the column widens towards the patient, in radians
    std::vector<xPolyData*> Bores;  ///< closed; cut out of the finished guide one by one
};

/// What a curve on the surface encloses, without the openings that further curves enclose.
struct GuideArea {
    vtkSmartPointer<vtkPoints> Outline;
    std::vector<vtkSmartPointer<vtkPoints>> Openings = {};
    std::optional<ml::vec3f> Inside = {};  ///< a place between them; without it they enclose the smaller part
};

struct GuideRecipe {
    GuideShape Shape;
    std::vector<GuideSupport> Supports;
    xPolyData* Scan =
        nullptr;  ///< the jaw as it is, which the guide never crosses; null: the surface that it is made on
    bool EvenTriangles = false;  ///< of about one size, as some printing programs want them
    double AccessAngle = 0;      ///< by which the way to the sleeves widens outwards, in radians
    bool ProtectTops = true;     ///< clears what the body's rounding leaves before the sleeves
};

/// Makes a guide over areas of a surface: the body, a column of material around each sleeve, free ways to their outer
/// ends, and the bores. The result is closed and has a free bore for each support, or there is none and the failure
/// says which tooth was the reason. Areas that lie apart give pieces of their own.
Result<xPolyDataPtr> MakeSurgicalGuide(xPolyData* surface, const std::vector<GuideArea>& areas,
                                       const GuideRecipe& design, Job& job = Job::Silent());

/// The same with a closed prosthesis as the body, whose underside stays as it is. The recipe's shape doesn't count, and
/// without a scan the sleeves' columns end within the prosthesis all the same.
Result<xPolyDataPtr> MakeProsthesisGuide(xPolyData* prosthesis, const GuideRecipe& design, Job& job = Job::Silent());

/// Closed letters that lie half in the guide.
struct GuideText {
    std::string Name;  ///< for messages
    xPolyData* Letters = nullptr;
    bool Engraved = true;  ///< otherwise they stand out
};

/// Works what was added to a guide into it: texts, which leave the bores free, and bodies that are cut out. The result
/// holds every sleeve as before and keeps off the scan, which may be null; or there is none, and the failure names the
/// text or the tooth.
Result<xPolyDataPtr> FinishGuide(xPolyData* guide, const std::vector<GuideSupport>& supports,
                                 const std::vector<GuideText>& texts, const std::vector<xPolyData*>& cuts,
                                 xPolyData* scan, Job& job = Job::Silent());

/// How far from its outer end a sleeve's column has to reach to stand on the surface; at least the sleeve's own height.
double SupportHeight(xPolyData* surface, const GuideSleeve& sleeve);
