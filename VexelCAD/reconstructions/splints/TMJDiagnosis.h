#pragma once

#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

/// The diagnosis of the jaw joint: the user moves the lower jaw in an articulator and keeps the place where the joint
/// is at ease. A splint or a mock-up can be made for it there and then. Its only design is the lower jaw's.
namespace TMJDiagnosis {

enum Step : int { Diagnosis = 0, BiteSplint = 1, Mockup = 2, OrthoticBite = 3 };
/// Ways out of the diagnosis. The last three lead out of the workflow.
enum Choice : int {
    WithBiteSplint = 0,
    WithMockup = 1,
    WithSmileSetup = 2,
    SaveMandibleObjects = 3,
    ExitWithoutSaving = 4,
    WithOrthoticBite = 5
};

extern const Workflow<SetupDesign> Table;

/// The lower jaw stays there. The articulator's needle is as long again as in the first bite.
Act<SetupDesign> MoveMandible(const teeth::ToothPose& by);
/// Which teeth the splint or the mock-up is for, of both jaws.
Act<SetupDesign> ChooseTeeth(const std::vector<int>& teeth);

void Register();

}  // namespace TMJDiagnosis
