#pragma once

#include <QString>

class TMainForm;
class xVolumeAddTextWidget;

/// What a printed piece is marked with until the user writes something else: the patient's name, or the project's.
QString FirstText(const TMainForm& form);
/// In the panel of the tool that has been started.
void TypeFirstText(xVolumeAddTextWidget& tool, const TMainForm& form);
