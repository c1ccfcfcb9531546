#pragma once

#include <QString>

class QWidget;
class xImplantLibraryEntry;

/// How many there are in the libraries that fit the implant.
std::size_t CountAnalogs(const xImplantLibraryEntry& implant);
/// Lets the user choose among the analogs that fit the tooth's implant. The path of its mesh, or empty when cancelled.
QString ChooseAnalog(const xImplantLibraryEntry& implant, int tooth, QWidget* parent);
