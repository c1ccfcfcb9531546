#pragma once

#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/review/ReviewPanel.h"

/// The finished bodies with what they have to fit. Copies of the bodies, since tools still work on them.
std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow);
/// What the design itself tells: how thick connectors are, which ones are missing, and implants that don't take a body
/// together.
std::vector<Finding> FindKnown(const CrownReconstruction& workflow);
/// Where the body leaves a gap to the edge of the base that it should stand on.
void AddOpenBase(int tooth, xPolyData* body, std::span<const ml::vec3f> edge, std::vector<Finding>& found);
/// The step with that panel, if the way has led there: each workflow with crowns has it under a number of its own.
std::optional<int> FindStep(const CrownReconstruction& workflow, const QString& panel);
std::optional<int> FindModelation(const CrownReconstruction& workflow);
std::vector<xMarginLine> FindMargins(const CrownReconstruction& workflow);
/// Leads back to the step in which the crowns are shaped, unless they are only placed yet, and changes the design
/// there. Then that tooth is worked on; 0: any.
void ChangeShapedTeeth(CrownReconstruction& workflow, const QString& what, const std::vector<Act<CrownDesign>>& acts,
                       int tooth, TMainForm& form);
/// There the tooth gets one or another kind, or none.
void ChangeReviewedTooth(CrownReconstruction& workflow, int tooth, std::optional<::Tooth> kind, TMainForm& form);
/// Workflows whose teeth have more kinds than crowns and pontics let the user choose them elsewhere. False: the
/// workflow is none of them.
using ChooseKind = bool (*)(CrownReconstruction& workflow, TMainForm& form);
void OfferKinds(ChooseKind choose);
/// Presses a button of that step for the tooth.
void PressInModelation(CrownReconstruction& workflow, int tooth, const char* button, TMainForm& form);
/// Lets the user take the shape of the tooth out of a scan that no design uses.
void SegmentCrown(CrownReconstruction& workflow, int tooth, TMainForm& form);
/// The same with the scan of its own jaw, where the tooth of the other side can stand for it.
void SegmentFromModel(CrownReconstruction& workflow, int tooth, TMainForm& form);
/// For the finished work of one tooth, and of all. They lead back to the step in which that is changed.
std::vector<ReviewAction> GetTeethReviewActions(CrownReconstruction& workflow, int tooth, TMainForm& form);
