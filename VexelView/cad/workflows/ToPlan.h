#pragma once

class QString;
class TMainForm;
class xReconstruction;

/// Puts the scans or models that a workflow made into the plan, from where they are exported. What it put there before
/// is replaced. Then tells `done`; or, with the plan as it was, that nothing is left to put there.
void ToPlan(const xReconstruction& workflow, TMainForm& form, const QString& name, const QString& done);
