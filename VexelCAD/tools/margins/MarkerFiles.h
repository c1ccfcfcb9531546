#pragma once

#include <QStringList>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

/// Where a scanner or another program says that an implant is.
struct StoredMarker {
    int tooth = 0;             ///< 11 to 48
    QString geometry{};        ///< the file of the base by which a catalogue knows the implant
    QStringList names{};       ///< in a catalogue, from general to special
    teeth::ToothPose place{};  ///< from that file's coordinates to those of the scan's file; not scaled
};

/// The implants of a folder: from its "scaninfo" files, or else from "constructioninfo" or "implantposition". What is
/// damaged is left out. Fails when nothing is found.
Result<std::vector<StoredMarker>> ReadMarkerFiles(const QString& folder);
