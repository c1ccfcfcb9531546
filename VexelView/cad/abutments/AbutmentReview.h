#pragma once

#include "VexelCAD/tools/review/FinishedBody.h"
#include "VexelView/cad/abutments/AbutmentPanel.h"

class TMainForm;
class TWorkflowPage;

/// An abutment, or a crown on it. Without the jaw, since both reach into its gum.
FinishedBody DescribeFinished(const AbutmentDesign& design, int tooth, xPolyData& mesh);
/// What was made, with what is wrong with it, and with the ways back to where that is mended.
QWidget* MakeAbutmentReview(AbutmentReconstruction& workflow, TMainForm& form, QWidget* parent);
/// To the step of the scan bodies, where that tooth's implant can be found anew or replaced. The other teeth keep their
/// abutments.
void GoToScanBody(AbutmentReconstruction& workflow, TWorkflowPage& page, int tooth, bool replace);
