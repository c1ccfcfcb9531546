#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// The implants may be drilled through several guides, one after the other, where the sleeves of one would stand in
/// each other's way.
namespace StackedGuideWorkflow {

/// That holds all sleeves.
Status InitializeGuides(StackedGuideDesign& design, Job& job);
/// One more, for the sleeves that none holds yet.
Act<StackedGuideDesign> AddGuide();
Act<StackedGuideDesign> RemoveGuides(const std::vector<int>& numbers);
/// Which sleeves a guide holds, by the numbers of their sites.
Act<StackedGuideDesign> SetGuideSites(int guide, const std::vector<int>& sites);
Status NeedGuide(StackedGuideDesign& design, Job& job);

/// Each guide becomes a body of its own, with the sleeves that it holds.
Status AttachSleeves(StackedGuideDesign& design, Job& job);
/// The number of its body among the platforms: the first guide's has 0.
int BodyOf(const StackedGuideDesign& design, const OsteotomyGuide& guide);
/// Of all bodies of a role.
std::vector<int> BodiesOf(const StackedGuideDesign& design, const Role& role);
/// Null for bodies of other pieces, and where all sleeves belong to one guide.
const OsteotomyGuide* GuideOf(const StackedGuideDesign& design, const Part& part);
/// " (46,43)", where there are several.
QString SitesText(const StackedGuideDesign& design, const Part& part);

}  // namespace StackedGuideWorkflow
