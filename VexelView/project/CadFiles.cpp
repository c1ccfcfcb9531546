/*
 * Copies a CAD design under a new name, file by file for each known project and binary suffix, and
 * stops at the first failure.
 */
#include "VexelView/project/CadFiles.h"

#include <QFile>

#include "foundation/projects/ProjectFileSuffixes.h"

using namespace ProjectFileSuffixes;

Status cadfiles::Copy(const QString& folder, const QString& name, const QString& target, const QString& targetName) {
    for (const auto* const suffixes : {&GetCadProjectFileSuffixes(), &GetCadBinaryFileSuffixes()})
        for (const QString& suffix : *suffixes) {
            const QString from = QString("%1/%2.%3").arg(folder, name, suffix);
            const QString to = QString("%1/%2.%3").arg(target, targetName, suffix);
            QFile file(from);
            // The old file must go first, since QFile::copy doesn't overwrite. A source that
            // doesn't exist is no failure, but its counterpart is still removed, so no leftover
            // mixes with the new design.
            if ((QFile::exists(to) && !QFile::remove(to)) || (file.exists() && !file.copy(to)))
                return Fail(Failure::Kind::Io, "The CAD design can't be copied to " + to.toStdString() + ": " +
                                                   file.errorString().toStdString());
        }
    return {};
}
