#pragma once

#include "VexelView/cad/abutments/AbutmentPanel.h"

class TMainForm;

/// Asks for a name and writes the closed abutments, and the crowns that stand on them, each into a file for its tooth.
/// `metadata`: with what milling partners read beside each abutment.
void ExportAbutments(const AbutmentReconstruction& workflow, TMainForm& form, bool metadata);
