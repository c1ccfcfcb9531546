#pragma once

#include <QStringList>

class TMainForm;
class TSTLLibraryWizard;

/// Teeth of the planned jaw that wait for an implant: those that were marked, or else the gaps of the arch without its
/// wisdom teeth.
QStringList TeethWithoutImplant(const TMainForm& form);

/// Places implants of the library for teeth where the bone has room for them, away from the nerves. Returns what the
/// user should know, or nothing after a cancel.
QStringList PlaceImplantsAutomatically(TMainForm& form, TSTLLibraryWizard& library, const QStringList& teeth);
