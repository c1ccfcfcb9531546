#pragma once

class QString;
class TMainForm;
class xReconstruction;

/// Puts the scans or models that a workflow made into the plan, from where they are exported. What it put there before
/// is replaced.
void ToPlan(const xReconstruction& workflow, TMainForm& form, const QString& name);
