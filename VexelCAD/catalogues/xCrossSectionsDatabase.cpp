#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"

#include <QCoreApplication>
#include <QDir>
#include <algorithm>

#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "foundation/paths/folders.h"

using namespace xSerializeLibrary;

namespace {

constexpr TMode Mode = TMode::CAD_CROSS_SECTION_LIBRARY;
constexpr char Description[] = "meta_data", Missing[] = "There is no cross-section %1.";
constexpr int ThumbnailWidth = 247, ThumbnailHeight = 150;

Status Refuse(const char* text, const QString& name = {}) {
    const QString told = QCoreApplication::translate("QObject", text);
    return Fail(Failure::Kind::BadInput, (name.isEmpty() ? told : told.arg(name)).toStdString());
}

/// Opens the project and gives its root to `read`.
Status Read(const QString& folder, const QString& file, const std::function<bool(QDomElement, xLoadProject&)>& read) {
    xLoadProject project(folder, file, Mode);
    if (const Status opened = project.Open(false); !opened) return opened;
    const auto document = ReadXml(project.GetProjectBuffer());
    const bool sound = document && read(document->documentElement(), project);
    project.AwaitAsyncTasks();
    if (sound) return {};
    return Fail(Failure::Kind::BadFile, project.GetProjectFileName().toStdString() + " is damaged.");
}

Status WriteProject(const QString& folder, const QString& file,
                    const std::function<void(QDomDocument&, xSaveProject&)>& write) {
    xSaveProject project(folder, file, Mode, false);
    if (const Status opened = project.Open(); !opened) return opened;
    QDomDocument document;
    CreateProcessingInstruction(document);
    write(document, project);
    project.AddProject(document.toByteArray(1));
    return project.Close();
}

}  // namespace

QString xCrossSectionsDatabase::OwnFolder() {
    return QDir::cleanPath(QString::fromStdString(getCADAssetDir()) + "/../cross_sections");
}
QString xCrossSectionsDatabase::ConnectorFolder() {
    return QCoreApplication::applicationDirPath() + "/../Resources/database/connector_cross_sections";
}
QString xCrossSectionsDatabase::CloudFolder() {
    return QString::fromStdString(getCADCrossSectionAssetDir());
}

QStringList xCrossSectionsDatabase::GetLibraries() const {
    QStringList found;
    for (const QString& name : QDir(m_folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
        if (QFile::exists(xLoadSaveProject(m_folder + '/' + name, Description, Mode).GetProjectFileName()))
            found << name;
    return found;
}

Status xCrossSectionsDatabase::LoadDatabase() {
    Entries entries;
    m_isLoaded = !QFile::exists(xLoadSaveProject(m_folder, Description, Mode).GetProjectFileName());
    if (m_isLoaded) return m_entries = {}, Status();
    return Read(m_folder, Description,
                [&](const QDomElement& root, xLoadProject& project) {
                    for (QDomElement one = root.firstChildElement("CrossSectionEntry"); !one.isNull();
                         one = one.nextSiblingElement("CrossSectionEntry")) {
                        Entry entry;
                        ReadString(one.firstChildElement("Name"), entry.name);
                        ReadString(one.firstChildElement("FileName"), entry.file);
                        if (const QDomElement picture = one.firstChildElement("Thumbnail"); !picture.isNull())
                            ReadImage(picture, entry.thumbnail, &project);
                        if (!entry.name.isEmpty()) entries.push_back(std::move(entry));
                    }
                    return !root.isNull();
                })
        .map([&] {
            m_entries = std::move(entries);
            m_isLoaded = true;
        });
}

xCrossSectionsDatabase::Entries::const_iterator xCrossSectionsDatabase::Find(const QString& name) const {
    return std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& one) { return one.name == name; });
}

Result<xParametricCrossSection> xCrossSectionsDatabase::GetCrossSection(const QString& name) const {
    const auto entry = Find(name);
    if (entry == m_entries.end()) return tl::unexpected(Refuse(Missing, name).error());
    xParametricCrossSection section;
    return Read(m_folder, entry->file,
                [&](const QDomElement& root, xLoadProject& project) {
                    return root.tagName() == "ParametricCrossSection" && section.ReadData(root, project);
                })
        .map([&] { return section; });
}

Status xCrossSectionsDatabase::Check(const QString& name) {
    if (const Status loaded = NeedLoaded(); !loaded) return loaded;
    if (name.isEmpty()) return Refuse("Invalid name!");
    if (ExistsCrossSection(name)) return Refuse("Cross-section with the given name already exists!");
    return {};
}

Result<xCrossSectionsDatabase::Entry> xCrossSectionsDatabase::Write(const QString& name,
                                                                    const xParametricCrossSection& section) const {
    QString base = name;
    xFileUtils::ValidateFileName(base);
    QString file = base;
    // Different names can give the same one.
    for (int n = 1; file == Description || QFile::exists(xLoadSaveProject(m_folder, file, Mode).GetProjectFileName());
         ++n)
        file = QString("%1_%2").arg(base).arg(n);
    const Status written = WriteProject(m_folder, file, [&](QDomDocument& document, xSaveProject& project) {
        section.WriteData(document, {}, project);
    });
    return written.map([&] {
        return Entry{name, file, section.GetScreenshot(ThumbnailWidth, ThumbnailHeight, QColor(0x11, 0x16, 0x20))};
    });
}

Status xCrossSectionsDatabase::Save(Entries entries) {
    return WriteProject(m_folder, Description,
                        [&](QDomDocument& document, xSaveProject& project) {
                            QDomElement root = document.createElement("CrossSectionsDatabase");
                            document.appendChild(root);
                            SetTimestamp(root);
                            SetVersion(root);
                            for (const Entry& entry : entries) {
                                QDomElement one = document.createElement("CrossSectionEntry");
                                root.appendChild(one);
                                WriteString(document, one, "Name", entry.name);
                                WriteString(document, one, "FileName", entry.file);
                                if (!entry.thumbnail.isNull())
                                    WriteImage(document, one, "Thumbnail", entry.thumbnail, &project);
                            }
                        })
        .map([&] { m_entries = std::move(entries); });
}

Status xCrossSectionsDatabase::AddCrossSection(const QString& name, const xParametricCrossSection& section) {
    if (const Status fits = Check(name); !fits) return fits;
    auto entry = Write(name, section);
    if (!entry) return tl::unexpected(entry.error());
    const QString file = entry->file;
    Entries entries = m_entries;
    entries.push_back(std::move(*entry));
    const Status saved = Save(std::move(entries));
    if (!saved) xLoadSaveProject(m_folder, file, Mode).Delete();
    return saved;
}

Status xCrossSectionsDatabase::ReplaceCrossSection(const QString& name, const xParametricCrossSection& section) {
    if (const Status loaded = NeedLoaded(); !loaded) return loaded;
    const auto old = Find(name);
    if (old == m_entries.end()) return AddCrossSection(name, section);
    auto entry = Write(name, section);
    if (!entry) return tl::unexpected(entry.error());
    const QString before = old->file, after = entry->file;
    Entries entries = m_entries;
    entries[old - m_entries.begin()] = std::move(*entry);
    const Status saved = Save(std::move(entries));
    xLoadSaveProject(m_folder, saved ? before : after, Mode).Delete();
    return saved;
}

Status xCrossSectionsDatabase::RenameCrossSection(const QString& name, const QString& newName) {
    if (const Status fits = Check(newName); !fits) return fits;
    const auto old = Find(name);
    if (old == m_entries.end()) return Refuse(Missing, name);
    Entries entries = m_entries;
    entries[old - m_entries.begin()].name = newName;
    return Save(std::move(entries));
}

Status xCrossSectionsDatabase::RemoveCrossSection(const QString& name) {
    if (const Status loaded = NeedLoaded(); !loaded) return loaded;
    const auto old = Find(name);
    if (old == m_entries.end()) return {};
    const QString file = old->file;
    Entries entries = m_entries;
    entries.erase(entries.begin() + (old - m_entries.begin()));
    return Save(std::move(entries)).map([&] { xLoadSaveProject(m_folder, file, Mode).Delete(); });
}
