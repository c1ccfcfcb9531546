#pragma once

#include <QList>
#include <QString>
#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;
class TObject3D;
class xReconstruction;

/// The number by which the plan knows what a workflow gave it. No other workflow gets it.
int PlanNumber(const xReconstruction& workflow);
/// What it gave the plan, of that type.
QList<TObject3D*> FindGiven(const xReconstruction& workflow, const TMainForm& form, int type);

/// A surface of the workflow where the plan has it now: the images may have been turned since it was begun.
MeshPtr InPlan(const xReconstruction& workflow, const MeshPtr& mesh);

/// Puts the surfaces that a workflow made into the plan, from where they are exported, each role under its name. What
/// the workflow put there before is replaced. Then tells `done`; or, with the plan as it was, that nothing of the first
/// role is left to put there. `tellsJaw`: also in the names of files.
void ToPlan(const xReconstruction& workflow, TMainForm& form, const std::vector<std::pair<Role, QString>>& what,
            const QString& done, bool tellsJaw = false);

/// Before separated teeth go into the plan: whether the project is to be saved with them, which is then done. False
/// when the user wants to stay.
bool AskToSaveSegmentation(TMainForm& form);
