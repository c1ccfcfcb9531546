/*
 * Reads the libraries once, in the constructor, and afterwards only searches them. Both searches
 * ask the libraries in the order in which they were read, and the first match wins. The pointers
 * they return lead into m_libraries, so they must not outlive the database.
 */
#include "VexelCAD/io/implants/xImplantsDatabase.h"

#include <QDebug>
#include <QDir>

#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/implants/LibraryDescription.h"
#include "foundation/paths/folders.h"

using Type = xImplantLibraryEntry::TImplantLibraryEntryType;

xImplantsDatabase::xImplantsDatabase(const QStringList& folders, std::optional<Type> type) {
    // The slash at the end makes the prefix stop at a whole folder name: with "/data/cad/" a
    // library in "/data/cad2/x" doesn't count as downloaded.
    const QString downloaded = QString::fromStdString(getCADAssetDir()) + '/';
    for (const QString& folder : FindLibraryFolders(folders))
        if (auto library = xImplantLibraryEntry::Read(
                folder, type.value_or(QDir(folder).absolutePath().startsWith(downloaded) ? Type::Cloud : Type::None)))
            m_libraries.push_back(std::move(*library));
        else
            qWarning("%s", library.error().text.c_str());
}

QStringList xImplantsDatabase::Folders() {
    return LibraryFolders("cad_implant_libraries")
           << QString::fromStdString(getCADImplantAssetDir())
           << QString::fromStdString(getCADUserLibrariesDir()) + "/cad_implant_libraries";
}

const xImplantLibraryEntry* xImplantsDatabase::FindBySupportFilename(const QString& name) const {
    for (const xImplantLibraryEntry& library : m_libraries)
        if (const auto* const found = library.FindBySupportFilename(name)) return found;
    return nullptr;
}

// Two libraries may share a folder name; when the first has no entry for the path, the search goes
// on to the next.
const xImplantLibraryEntry* xImplantsDatabase::FindByDisplayInformations(const QStringList& path) const {
    for (const xImplantLibraryEntry& library : m_libraries)
        if (const auto* const found = library.FindByDisplayInformations(path)) return found;
    return nullptr;
}
