#pragma once

#include <QStringList>
#include <vector>

class TSurface;
class TMainForm;
class xReconstruction;
class xReconstructionBase;
class xVisualObject;

/// What of the plan a workflow was begun on, and what changed there since.
namespace designsources {

/// Also keeps the planned implants that its first design stands on, and what the designs were made of whose scans it
/// takes.
void Begin(xReconstruction& workflow, const std::vector<TSurface*>& surfaces, const TMainForm& form,
           const std::vector<const xReconstructionBase*>& designs = {});
/// What is no longer as `made` says, by name. It may also be that the module shows the plan otherwise than it lay then.
QStringList Changes(const xReconstructionBase& workflow, const QString& made, const TMainForm& form);
/// Before the next step; asks once about each change.
bool MayGoOn(const xReconstructionBase& workflow, TMainForm& form);
/// Before files of it leave the program.
bool MayLeave(const xReconstructionBase& workflow, TMainForm& form);
bool MayLeave(const std::vector<xVisualObject*>& objects, TMainForm& form);

}  // namespace designsources
