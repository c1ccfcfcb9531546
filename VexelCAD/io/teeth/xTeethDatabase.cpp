#include "VexelCAD/io/teeth/xTeethDatabase.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <map>
#include <mutex>

#include "foundation/paths/folders.h"
#include "foundation/settings/xGUI.h"

namespace {

/// The teeth that were asked for, by their numbers.
class Shelf {
public:
    Result<std::shared_ptr<const teeth::LibraryTooth>> Find(int number) {
        const std::lock_guard lock(m_mutex);
        if (!m_database) m_database = std::make_unique<xTeethDatabase>(xTeethDatabase::Folders());
        const auto& all = m_database->GetTeethLibraries();
        if (all.empty()) return teeth::FindGenericTooth(number);
        const QString name = xGUI::ReadGlobalStringSetting("Options", "TeethLibrary", {});
        const xTeethLibrary* const chosen =
            m_database->GetTeethLibrary(name.isEmpty() ? QString("QV Generic JP-1") : name, true);
        if (!chosen && !name.isEmpty())
            return Fail(Failure::Kind::NotFound,
                        QObject::tr("The teeth library %1 isn't installed.").arg(name).toStdString());
        const xTeethLibrary& library = chosen ? *chosen : all.front();
        auto& tooth = m_teeth[{library.guid, number}];
        if (!tooth) {
            auto loaded = library.LoadTooth(number);
            if (!loaded) return loaded;
            tooth = *loaded;
        }
        return tooth;
    }

private:
    std::mutex m_mutex;
    std::unique_ptr<xTeethDatabase> m_database;
    std::map<std::pair<QString, int>, std::shared_ptr<const teeth::LibraryTooth>> m_teeth;
};

}  // namespace

xTeethDatabase::xTeethDatabase(const QStringList& folders) {
    for (const QString& folder : folders)
        for (const QFileInfo& entry : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            if (!QFile::exists(entry.filePath() + '/' + xTeethLibrary::Description)) continue;
            auto library = xTeethLibrary::Read(entry.filePath());
            if (!library)
                qWarning("%s", library.error().text.c_str());
            else if (!GetTeethLibrary(library->guid, false))
                m_libraries.push_back(std::move(*library));
        }
}

QStringList xTeethDatabase::Folders() {
    const QString assets = QString::fromStdString(getCADAssetDir());
    return {QDir(QCoreApplication::applicationDirPath()).filePath("../Resources/teeth_libraries"),
            assets + "/teeth_libraries", QString::fromStdString(getCADTeethAssetDir()),
            QDir::cleanPath(assets + "/../local_teeth_libraries")};
}

const xTeethLibrary* xTeethDatabase::GetTeethLibrary(const QString& key, bool byName) const {
    for (const xTeethLibrary& library : m_libraries)
        if (byName ? library.name.compare(key, Qt::CaseInsensitive) == 0 : library.guid == key) return &library;
    return nullptr;
}

void xTeethDatabase::ServeWorkflows() {
    teeth::SetToothSource([shelf = std::make_shared<Shelf>()](int number) { return shelf->Find(number); });
}
