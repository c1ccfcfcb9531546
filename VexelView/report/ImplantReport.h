#pragma once

#include <QString>
#include <vector>

class TImplant;
class TMainForm;
class TPin;

/// Gives every planning window the tab from which the user makes the implant report.
void RegisterImplantReport();

/// The live implants with a place, in the order of their numbers.
std::vector<TImplant*> ImplantsOf(const TMainForm& form);
std::vector<TPin*> PinsOf(const TMainForm& form);
/// Those that stand in a jaw: 1 the upper one, -1 the lower one.
std::vector<TImplant*> InJaw(const std::vector<TImplant*>& implants, int jaw);
/// The tooth that the implant stands for, or its name.
QString PositionOf(const TImplant& implant);
