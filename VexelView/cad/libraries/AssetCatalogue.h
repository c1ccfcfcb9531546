#pragma once

#include "VexelView/cad/libraries/Catalogue.h"

/// The libraries of implants, analogs, cross-sections and teeth that were installed from archives: more can be
/// installed, and each removed.
void ShowAssetLibraries(QWidget* parent);
/// Opens them from the window of a library that they may extend.
Catalogue::Action ManageDownloads();
