#pragma once

#include <QByteArray>

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

/// What the program of a milling partner reads beside the mesh of a finished abutment, or of a crown in its place, as
/// XML: its tooth and margin, its screw channel and notch. All lies in the frame of the mesh.
QByteArray MakeAbutmentInfo(const AbutmentDesign& design, int tooth, const QString& meshFile);
/// The same for HyperDENT.
QByteArray MakeAbutmentPart(const AbutmentDesign& design, int tooth);
