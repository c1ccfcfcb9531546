#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;
class xReconstruction;

/// Puts the surfaces that a workflow made into the plan, from where they are exported, each role under its name. What
/// the workflow put there before is replaced. Then tells `done`; or, with the plan as it was, that nothing of the first
/// role is left to put there.
void ToPlan(const xReconstruction& workflow, TMainForm& form, const std::vector<std::pair<Role, QString>>& what,
            const QString& done);
