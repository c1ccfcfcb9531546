#pragma once

#include <optional>

#include "VexelCAD/tools/articulator/xArticulatorMovementWidget.h"

class TMainForm;
class xReconstruction;

/// Where a scan that lies in the patient was in its file, as what leads from there. Nothing when neither the plan nor
/// the project has it as it came.
std::optional<teeth::ToothPose> FindFilePlace(const TMainForm& form, xPolyData& scan);

/// From the frame of a workflow's recordings to the patient. Nothing before their marker was registered.
std::optional<teeth::ToothPose> FindRecorderPlace(const xReconstruction& workflow);
/// Nothing while there is none, or its place isn't known.
std::optional<JawRecording> FindRecording(const xReconstruction& workflow);
