#pragma once

#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/review/ReviewPanel.h"

/// The finished bodies with what they have to fit. Copies of the bodies, since tools still work on them.
std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow);
/// What the design itself tells: connectors that are too thin.
std::vector<Finding> FindKnown(const CrownReconstruction& workflow);
/// The step with that panel, if the way has led there: each workflow with crowns has it under a number of its own.
std::optional<int> FindStep(const CrownReconstruction& workflow, const QString& panel);
std::optional<int> FindModelation(const CrownReconstruction& workflow);
std::vector<xMarginLine> FindMargins(const CrownReconstruction& workflow);
/// Leads back to the step in which the crowns are shaped, where the tooth gets one or another kind, or none.
void ChangeReviewedTooth(CrownReconstruction& workflow, int tooth, std::optional<::Tooth> kind, TMainForm& form);
/// For the finished work of one tooth, and of all. They lead back to the step in which that is changed.
std::vector<ReviewAction> GetTeethReviewActions(CrownReconstruction& workflow, int tooth, TMainForm& form);
