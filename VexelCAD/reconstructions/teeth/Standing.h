#pragma once

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

class xTeethDatabase;

namespace SetupWorkflow {

/// Teeth with that role, as they are: the chosen ones or, where none are, all.
Act<SetupDesign> TakeStanding(const Role& from);
/// Teeth of the library for those of these that don't stand yet.
Status StandMissing(SetupDesign& design, const std::set<int>& wanted, Job& job);
/// That the tooth was taken from. Null when it isn't installed any more.
const xTeethLibrary* LibraryOf(const xTeethDatabase& known, const ToothSources& sources, int tooth);

}  // namespace SetupWorkflow
