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
/// The tooth that the implant stands for, or its name.
QString PositionOf(const TImplant& implant);
/// The same tooth as the other numbering calls it, such as "US 19" for 36; empty when it isn't a tooth's number.
QString OtherNumber(const QString& position);
