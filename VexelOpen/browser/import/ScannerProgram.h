#pragma once

#include <QStringList>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// How a scanner's program is asked for scans, and how it names them.
enum class ScannerProtocol {
    Named,    ///< "Project-Jaw-Kind.stl"
    Project,  ///< jaw and kind come fifth and sixth, beside a project file that tells which jaw is the antagonist
};

struct HandedScans {
    QStringList files;            ///< meshes under the names by which the planner knows their kind
    QStringList refused;          ///< names that don't follow the protocol
    QStringList projects;         ///< of the scanner's program
    bool areProjectsRead = true;  ///< one that can't be read tells nothing of the antagonist
};

/// Runs the scanner's program until the user closes it. It leaves its scans in `folder`.
Status RunScannerProgram(const QString& program, ScannerProtocol protocol, const QString& folder,
                         const QString& studyId, Job& job);

/// Gives the scans in the folder their names.
Result<HandedScans> NameHandedScans(const QString& folder, ScannerProtocol protocol);
