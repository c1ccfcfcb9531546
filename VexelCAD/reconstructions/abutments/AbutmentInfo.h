#pragma once

#include <QByteArray>

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

class ConstructionWriter;

/// What the program of a milling partner reads beside the mesh of a finished abutment, or of a crown in its place, as
/// XML: its tooth and margin, its screw channel and notch. All lies in the frame of the mesh.
QByteArray MakeAbutmentInfo(const AbutmentDesign& design, int tooth, const QString& meshFile);
/// The same for HyperDENT.
QByteArray MakeAbutmentPart(const AbutmentDesign& design, int tooth);

/// What restorations on implants tell of each tooth.
namespace AbutmentInfo {

/// Which implant it is, and how its files lie in the frame of the mesh.
void WriteImplant(ConstructionWriter& writer, QDomElement& own, const xMarkerRegistration& found);
void WriteChannel(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan);

}  // namespace AbutmentInfo
