#pragma once

class QWidget;
class TMainForm;
class xReconstruction;

/// Workflows that show both jaws get a button that opens the articulator in place of their step.
void RegisterArticulatorPanel();
/// The articulator of a workflow, from its choice to the movements of the jaw in it.
QWidget* MakeArticulatorPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent);
