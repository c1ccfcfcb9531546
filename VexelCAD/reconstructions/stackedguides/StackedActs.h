#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// What is done on the ways between the steps.
namespace StackedGuideWorkflow {

Status NeedPlane(StackedGuideDesign& design, Job& job);
/// The guides come off upright to the plane, so undercuts are filled for that way, too.
Status FollowPlane(StackedGuideDesign& design, Job& job);
/// The bone as it is and as it will be, with the holes for analogs and pins. Only a closed body can be printed.
Status CreateBoneModels(StackedGuideDesign& design, Job& job);
/// The shell is cut into the guides.
/// The set's own prosthesis, until the user chooses another one.
Status InitializeAppliance(StackedGuideDesign& design, Job& job);
Status CreateGuides(StackedGuideDesign& design, Job& job);
Status InitializePinSupports(StackedGuideDesign& design, Job& job);
Status AttachPinSupports(StackedGuideDesign& design, Job& job);
Status InitializeImplantSupports(StackedGuideDesign& design, Job& job);
Status NeedSleeve(StackedGuideDesign& design, Job& job);
Status NeedProsthesis(StackedGuideDesign& design, Job& job);
/// What is lengthened to the carrier guide has to be open there; a closed one has to reach it.
Status NeedProsthesisDown(StackedGuideDesign& design, Job& job);
/// That of the bone's reduction, so much higher.
xPolyDataPtr RaisedPlane(const StackedGuideDesign& design, double height);
/// Runs an act that blocks out the scan of a design for another surface, with settings of its own.
Status BlockOutOther(StackedGuideDesign& design, TBlockoutParams StackedGuideDesign::*params, const Role& scan,
                     const Role& surface, const Act<StackedGuideDesign>& act, Job& job);
/// Where the outline is drawn.
Status ShowCarrierPlane(StackedGuideDesign& design, Job& job);
/// The plate becomes part of the carrier guide, and carries the sleeves.
Status AttachOutline(StackedGuideDesign& design, Job& job);
/// Makes that body of the platform: the piece with the sleeves' columns from a height on upwards, and what joins them.
Status AttachSupports(StackedGuideDesign& design, int body, xPolyData* piece, const std::vector<xPolyData*>& joined,
                      double from, Job& job);
Status NeedOutline(StackedGuideDesign& design, Job& job);
/// What the prosthesis stands on has to pass through the carrier guide to the implants.
Status OpenCarrier(StackedGuideDesign& design, Job& job);
/// Without cones both stay as they are.
Status AttachCarrierCones(StackedGuideDesign& design, Job& job);
/// The reduced jaw gets the holes of its analogs and pins last, so that nothing grows into them.
Status OpenReducedModel(StackedGuideDesign& design, Job& job);
/// Cuts the texts into their pieces, or joins them.
Status AttachTexts(StackedGuideDesign& design, Job& job);
/// Frees what the user's edits have closed, and asks about what is still wrong.
Status FinishPieces(StackedGuideDesign& design, Job& job);
Act<StackedGuideDesign> SetKind(int choice);
/// The number under which the user's settings of a support are kept: each kind of guides has its own.
int SettingsOf(const StackedGuideDesign& design, int site);

/// The supports' bodies, as they are shown. Those of pins end in the jaw.
Status MakeSupports(StackedGuideDesign& design, bool pins, Job& job);
/// A printed body with the holes for its analogs and pins.
Result<xPolyDataPtr> Drill(const StackedGuideDesign& design, const Role& piece, xPolyData* body, Job& job);
/// A jaw, a little wider: what stands beside it keeps off it, also beneath its lower end.
Result<xPolyDataPtr> MakeClearance(xPolyData* jaw, const stacked::GuideLevels& levels, Job& job);
/// Bodies that lie apart, as one object.
xPolyDataPtr Merge(const std::vector<xPolyDataPtr>& bodies);
stacked::ConnectingCone ConeOf(const StackedCone& cone);

}  // namespace StackedGuideWorkflow
