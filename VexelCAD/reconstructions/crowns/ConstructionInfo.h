#pragma once

#include <QByteArray>

#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

/// What the program of a milling partner reads beside the mesh of a finished crown, as XML: its tooth, margin and
/// insertion direction, and how its inside was made. All lies in the frame of the mesh. `waxup`: it was modelled in
/// wax. `onBases`: it belongs to a workflow whose crowns all stand on the bases of implants.
QByteArray MakeConstructionInfo(const CrownDesign& design, int tooth, const QString& meshFile,
                                ConstructionFormat format = ConstructionFormat::ProductionMetadata, bool waxup = false,
                                bool onBases = false);
/// How the inside of a tooth's part was milled.
void WriteInside(ConstructionWriter& writer, QDomElement& used, const TMilledBottomParams& params);
/// The curves along which a tool has milled the body, and the direction that it came from; then those along which
/// attachments are joined to it.
void WriteMilling(ConstructionWriter& writer, const CrownDesign& design, int body);
/// The same for an abutment on the prepared tooth, which carries a crown of its own. `verification`: its measures, if
/// the implant's maker wants them.
QByteArray MakeTelescopeInfo(const CrownDesign& design, int tooth, const QString& meshFile,
                             ConstructionFormat format = ConstructionFormat::ProductionMetadata,
                             const QString& verification = {});
