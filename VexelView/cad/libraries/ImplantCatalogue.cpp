#include "VexelView/cad/libraries/ImplantCatalogue.h"

#include <QDir>
#include <QFileDialog>

#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

namespace {

std::shared_ptr<const xImplantsDatabase> known;

/// Also those below the folder that the user named.
std::shared_ptr<const xImplantsDatabase> ReadLibraries() {
    QStringList folders = xImplantsDatabase::Folders();
    const QString own = ReadStringSetting("ImplantLibrary", "Path", "");
    if (!own.isEmpty() && !folders.contains(own)) folders << own;
    return std::make_shared<const xImplantsDatabase>(folders);
}

class ImplantCatalogue : public Catalogue {
public:
    Texts GetTexts() const override {
        return {.title = QObject::tr("Implant Library"),
                .columns = {QObject::tr("Folder Name"), QObject::tr("Display Information"),
                            QObject::tr("Implant Display Information"), QObject::tr("Sub Implant Display Information")},
                .empty = QObject::tr("There is no implant library. Set the folder that contains them."),
                .add = QObject::tr("Set The Root Folder That Contains All Library Folders")};
    }

    Result<std::vector<QStringList>> Read(Job&) override {
        known = ReadLibraries();
        m_libraries = known;
        m_implants.clear();
        std::vector<QStringList> entries;
        for (const xImplantLibraryEntry& library : m_libraries->GetImplantLibraries())
            for (const xImplantLibraryEntry* const implant : library.Leaves()) {
                m_implants.push_back(implant);
                entries.push_back(PathOf(*implant));
            }
        return entries;
    }

    static QStringList PathOf(const xImplantLibraryEntry& implant) {
        const QStringList& texts = implant.displayInformations;
        return {implant.GetName(), texts.size() > 1 ? texts.first() : QString(),
                texts.mid(1, std::max(texts.size() - 2, 0)).join(", "),
                texts.isEmpty() ? implant.keywords.join(' ') : texts.last()};
    }
    /// Of a line as far as all its sizes share it.
    static QStringList PathOfLine(const xImplantLibraryEntry& line) {
        const auto leaves = line.Leaves();
        QStringList path = PathOf(*leaves.front());
        if (leaves.size() > 1) path.removeLast();
        return path;
    }

    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        xImplantLibraryEntry implant = *m_implants[entry];
        if (const Status loaded = implant.LoadMeshes(); !loaded) return tl::unexpected(loaded.error());
        std::vector<Body> bodies;
        for (const auto& [part, color] :
             {std::pair{ImplantPart::Marker, xColor(0.3f, 0.65f, 0.6f)}, {ImplantPart::Implant, {0.6f, 0.62f, 0.66f}}})
            if (const auto& mesh = implant.Mesh(part)) bodies.push_back({mesh, color});
        return bodies;
    }

    QString GetDetails(std::size_t entry) const override {
        const xImplantLibraryEntry& implant = *m_implants[entry];
        return implant.producer + ' ' + implant.systemName + '\n' +
               QObject::tr("Platform size %1, connection %2")
                   .arg(implant.GetPlatformSize(true),
                        GetAbutmentConnectionTypeTag(implant.GetAbutmentConnectionType()));
    }

    std::optional<QStringList> Add(QWidget* parent) override {
        const QString folder = QFileDialog::getExistingDirectory(
            parent, GetTexts().add, ReadStringSetting("ImplantLibrary", "Path", QDir::homePath()));
        if (folder.isEmpty()) return {};
        WriteStringSetting("ImplantLibrary", "Path", folder);
        return QStringList();
    }

    const xImplantLibraryEntry& Get(std::size_t entry) const { return *m_implants[entry]; }

private:
    std::shared_ptr<const xImplantsDatabase> m_libraries;
    std::vector<const xImplantLibraryEntry*> m_implants;
};

}  // namespace

std::shared_ptr<const xImplantsDatabase> ImplantLibraries() {
    if (!known)
        (void)RunWithProgress(QObject::tr("Load") + ' ' + QObject::tr("Implant Library"),
                              [](Job&) { return known = ReadLibraries(), Status(); }, {.cancelable = false});
    return known ? known : std::make_shared<const xImplantsDatabase>(QStringList());
}

std::optional<xImplantLibraryEntry> ChooseImplant(const xImplantLibraryEntry* first, const QString& hint,
                                                  QWidget* parent) {
    ImplantCatalogue implants;
    const QStringList path = first ? ImplantCatalogue::PathOfLine(*first) : QStringList();
    const auto chosen = TCatalogueWidget(implants, parent).Choose(path, hint);
    return chosen ? std::optional(implants.Get(*chosen)) : std::nullopt;
}
