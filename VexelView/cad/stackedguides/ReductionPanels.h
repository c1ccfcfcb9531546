#pragma once

class TMainForm;
class xReconstruction;

/// What only sets for taking bone away have.
void RegisterReductionPanels();

/// Among the prostheses of the project, or from a file. False when there is none then.
bool ChooseBoneProsthesis(xReconstruction& workflow, TMainForm& form);
