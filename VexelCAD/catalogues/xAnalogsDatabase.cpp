/*
 * Reads analog libraries from their folders and finds the entries that fit an implant. The
 * constructor turns each readable description into a library with its entries, and no mesh is
 * loaded then. Later an entry is asked with Find, which compares ids or file names, and PutInto
 * loads its bodies into an implant. Ids are matched piece by piece against the implant's name and
 * last keywords, first with two keywords and then with one.
 */
#include "VexelCAD/catalogues/xAnalogsDatabase.h"

#include <QDebug>
#include <QDir>
#include <QRegularExpression>
#include <algorithm>

#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/implants/LibraryDescription.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "foundation/paths/folders.h"

namespace {

// Looks at any depth below the root. The last element wins when there are several, and the text is
// empty when there is none.
QString LastText(const QDomElement& root, const char* tag) {
    const QDomNodeList all = root.elementsByTagName(tag);
    return all.isEmpty() ? QString() : all.at(all.size() - 1).toElement().text().trimmed();
}

xAnalogLibrary Read(const QString& folder, const QDomElement& root) {
    xAnalogLibrary library;
    library.supplier = LastText(root, "Supplier");
    library.displayInformation = LastText(root, "DisplayInformation");
    const QDomNodeList entries = root.elementsByTagName("ModelLabAnalogEntry");
    for (int i = 0; i < entries.size(); ++i) {
        const QDomElement element = entries.at(i).toElement();
        xAnalogLibraryEntry entry{folder,
                                  LastText(element, "SubtypeInfo"),
                                  LastText(element, "ModelLabAnalogFile"),
                                  LastText(element, "ModelLabAnalogRetentionFile"),
                                  {}};
        const QDomNodeList ids = element.elementsByTagName("string");
        for (int id = 0; id < ids.size(); ++id) entry.compatibleImplants << ids.at(id).toElement().text();
        // An entry without an analog file has nothing to put into an implant and is dropped.
        if (!entry.analogFile.isEmpty()) library.entries.push_back(std::move(entry));
    }
    return library;
}

// The id needs as many pieces as there are keys, so "*" alone doesn't stand for a whole implant.
// Each piece has to match its key from end to end, in either case.
bool Means(const QString& id, const QStringList& keys) {
    const QStringList pieces = id.split(':');
    return pieces.size() == keys.size() &&
           std::equal(pieces.begin(), pieces.end(), keys.begin(), [](const QString& piece, const QString& key) {
               // Escaping comes first, so a dot stands for itself, and then just the escaped stars
               // are opened again: "acme.s*" becomes "acme\.s.*".
               const QString pattern = QRegularExpression::escape(piece.trimmed()).replace("\\*", ".*");
               return QRegularExpression(QRegularExpression::anchoredPattern(pattern),
                                         QRegularExpression::CaseInsensitiveOption)
                   .match(key)
                   .hasMatch();
           });
}

}  // namespace

// Tries all ids with both keywords before it drops one, so an exact id wins over a shorter one
// that stands earlier. For the keys x, narrow and 3.5, the ids "x:3.5" and "x:narrow:3.5" give 1,
// not 0.
int FindCompatibleId(const xImplantLibraryEntry& implant, const QStringList& ids) {
    QStringList keys = implant.keywords.mid(std::max(implant.keywords.size() - 2, 0));
    keys.prepend(implant.GetName());
    const auto find = [&] {
        const auto found = std::find_if(ids.begin(), ids.end(), [&](const QString& id) { return Means(id, keys); });
        return found == ids.end() ? -1 : static_cast<int>(found - ids.begin());
    };
    const int found = find();
    if (found >= 0 || keys.size() < 3) return found;
    // Leaves the name and the last keyword. The search sees this because it holds the keys by
    // reference.
    keys.removeAt(1);
    return find();
}

bool xAnalogLibraryEntry::Find(const xImplantLibraryEntry& implant) const {
    // File names are compared without folder and last suffix. An implant without a body file can't
    // fit this way.
    const QString& body = implant.Filename(ImplantPart::Implant);
    return FindCompatibleId(implant, compatibleImplants) >= 0 ||
           (!body.isEmpty() && QFileInfo(body).completeBaseName() == QFileInfo(analogFile).completeBaseName());
}

Status xAnalogLibraryEntry::PutInto(xImplantLibraryEntry& implant) const {
    // Both bodies go into a copy first, so a failure at the second one doesn't leave the implant
    // with half of the change.
    xImplantLibraryEntry with = implant;
    const QDir own(folder);
    if (Status done = with.Replace(ImplantPart::Analog, own.filePath(analogFile)); !done) return done;
    // Without a file of its own, the entry passes an empty name, so that a retention from an
    // earlier analog doesn't stay.
    const QString retention = retentionFile.isEmpty() ? QString() : own.filePath(retentionFile);
    if (Status done = with.Replace(ImplantPart::Retention, retention); !done) return done;
    implant = std::move(with);
    return {};
}

xAnalogsDatabase::xAnalogsDatabase(const QStringList& folders) {
    for (const QString& folder : FindLibraryFolders(folders))
        if (const auto document = ReadLibraryDescription(folder))
            m_libraries.push_back(Read(folder, document->documentElement()));
        else
            qWarning("The analog library has no readable description: %s", qUtf8Printable(folder));
}

QStringList xAnalogsDatabase::Folders() {
    return LibraryFolders("cad_analog_libraries")
           << QString::fromStdString(getCADAnalogAssetDir())
           << QString::fromStdString(getCADUserLibrariesDir()) + "/cad_analog_libraries";
}
