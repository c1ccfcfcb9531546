#pragma once

#include <QByteArray>

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

class ConstructionWriter;

/// What the program of a milling partner reads beside the mesh of a finished abutment, or of a crown in its place, as
/// XML: its tooth and margin, its screw channel and notch. All lies in the frame of the mesh. `coded`: the implant is
/// known by a coded healing abutment.
QByteArray MakeAbutmentInfo(const AbutmentDesign& design, int tooth, const QString& meshFile, bool coded = false);
/// The same for HyperDENT.
QByteArray MakeAbutmentPart(const AbutmentDesign& design, int tooth);

/// What restorations on implants tell of each tooth.
namespace AbutmentInfo {

/// Which implant it is, and how its files lie in the frame of the mesh.
void WriteImplant(ConstructionWriter& writer, QDomElement& own, const xMarkerRegistration& found);
void WriteChannel(ConstructionWriter& writer, QDomElement& own, const abutments::Plan& plan);
/// The sizes that the implant's maker limits, a line each; empty when he doesn't want them. `body`: the finished one,
/// or null.
QString MakeVerification(int tooth, const xMarkerRegistration& implant, abutments::Plan plan, xPolyData* body);

}  // namespace AbutmentInfo
