#pragma once

#include "VexelCAD/catalogues/xParametricCrossSection.h"
#include "foundation/Result.h"

/// From a flat drawing (*.igs *.iges *.stp *.step), or from a text file with a point a line. It keeps its place beside
/// the origin unless that lies outside. Fails when there isn't exactly one closed outline.
Result<xParametricCrossSection> ImportCrossSection(const QString& path);
