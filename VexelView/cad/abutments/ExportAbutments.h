#pragma once

#include "VexelView/cad/abutments/AbutmentPanel.h"

class TMainForm;

/// Asks for a name and writes the closed abutments, and the crowns that stand on them, each into a file for its tooth.
/// Milling partners read more beside each abutment.
enum class AbutmentFiles { Meshes, Metadata, HyperDent };
void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form, AbutmentFiles files);
/// Tells of what wasn't written, and why; empty when everything was.
QString AbutmentsLeftOut(const QStringList& missing, const QStringList& outside);
