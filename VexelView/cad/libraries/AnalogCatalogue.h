#pragma once

#include <cstddef>

class QWidget;
class xImplantLibraryEntry;

/// How many there are in the libraries that fit the implant.
std::size_t CountAnalogs(const xImplantLibraryEntry& implant);
/// Lets the user choose among the analogs that fit the tooth's implant, which gets it. False when it stays as it was.
bool ChooseAnalog(xImplantLibraryEntry& implant, int tooth, QWidget* parent);
