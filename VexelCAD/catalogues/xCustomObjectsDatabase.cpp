#include "VexelCAD/catalogues/xCustomObjectsDatabase.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

namespace {

constexpr TMode mode = TMode::CAD_CUSTOM_OBJECTS_LIBRARY;
constexpr char element[] = "CustomObjectsLibrary";

Status Refuse(Failure::Kind kind, const char* text) {
    return Fail(kind, QCoreApplication::translate("QObject", text).toStdString());
}

bool IsBefore(const xCustomObjectsDatabase::Entry& a, const xCustomObjectsDatabase::Entry& b) {
    return QString::compare(a.name, b.name, Qt::CaseInsensitive) < 0;
}

QDomElement Describe(QDomDocument& document, xLoadProject& project) {
    if (!document.setContent(project.GetProjectBuffer())) return {};
    return document.documentElement().firstChildElement(element);
}

}  // namespace

Status xCustomObjectsDatabase::LoadDatabase(Job& job) {
    std::vector<Entry> read;
    const QString suffix = xLoadSaveProject::GetModeProjectExtension(mode);
    const QStringList files = QDir(m_folder).entryList({"*" + suffix}, QDir::Files);
    for (int i = 0; i < files.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(double(i) / files.size());
        Entry entry{{}, files[i].chopped(suffix.size())};
        xLoadProject project(m_folder, entry.file, mode);
        QDomDocument document;
        if (project.Open(true))
            xSerializeLibrary::ReadString(Describe(document, project).firstChildElement("Name"), entry.name);
        if (entry.name.isEmpty())
            qWarning("%s is damaged.", qUtf8Printable(QDir(m_folder).filePath(files[i])));
        else
            read.push_back(std::move(entry));
    }
    std::stable_sort(read.begin(), read.end(), IsBefore);
    m_entries = std::move(read);
    return {};
}

bool xCustomObjectsDatabase::Exists(const QString& name) const {
    return std::any_of(m_entries.begin(), m_entries.end(), [&](const Entry& one) { return one.name == name; });
}

Result<std::shared_ptr<xMeshLabel>> xCustomObjectsDatabase::GetMeshLabel(const Entry& entry) const {
    xLoadProject project(m_folder, entry.file, mode);
    if (const Status opened = project.Open(false); !opened) return tl::unexpected(opened.error());
    QDomDocument document;
    QDomElement label = Describe(document, project).firstChildElement("MeshLabel");
    auto object = std::make_shared<xMeshLabel>();
    const bool sound = !label.isNull() && object->xSerialize::ReadData(label, &project, true);
    project.AwaitAsyncTasks();
    if (sound && object->GetMesh()->HasPointsPolys()) return object;
    return Fail(Failure::Kind::BadFile,
                QCoreApplication::translate("QObject", "The file of %1 is damaged.").arg(entry.name).toStdString());
}

Status xCustomObjectsDatabase::Check(const QString& name) const {
    if (name.isEmpty()) return Refuse(Failure::Kind::BadInput, "Invalid name!");
    if (Exists(name)) return Refuse(Failure::Kind::BadInput, "Saved object with the given name already exists!");
    return {};
}

Result<QString> xCustomObjectsDatabase::Write(const QString& name, const xMeshLabel& object) const {
    QString base = name;
    xFileUtils::ValidateFileName(base);
    QString file = base;
    // Different names can give the same one.
    for (int n = 1; QFile::exists(xLoadSaveProject(m_folder, file, mode).GetProjectFileName()); ++n)
        file = QString("%1_%2").arg(base).arg(n);

    xSaveProject project(m_folder, file, mode, false);
    if (const Status opened = project.Open(); !opened) return tl::unexpected(opened.error());
    QDomDocument document;
    xSerializeLibrary::CreateProcessingInstruction(document);
    QDomElement root = document.createElement("Quvero");
    document.appendChild(root);
    xSerializeLibrary::SetTimestamp(root);
    xSerializeLibrary::SetVersion(root);
    QDomElement own = document.createElement(element);
    root.appendChild(own);
    xSerializeLibrary::WriteString(document, own, "Name", name);
    xSerializeLibrary::WriteString(document, own, "FileName", file);
    xMeshLabel(&object, -1, true).WriteData(document, own, &project);
    project.AddProject(document.toByteArray(1));
    return project.Close().map([&] { return file; });
}

void xCustomObjectsDatabase::Insert(Entry entry) {
    m_entries.insert(std::upper_bound(m_entries.begin(), m_entries.end(), entry, IsBefore), std::move(entry));
}

Status xCustomObjectsDatabase::AddObject(const QString& name, const xMeshLabel& object) {
    if (const Status fits = Check(name); !fits) return fits;
    return Write(name, object).map([&](const QString& file) { Insert({name, file}); });
}

Status xCustomObjectsDatabase::RenameObject(const Entry& entry, const QString& name) {
    if (const Status fits = Check(name); !fits) return fits;
    const Entry old = entry;
    const auto object = GetMeshLabel(old);
    if (!object) return tl::unexpected(object.error());
    const auto file = Write(name, **object);
    if (!file) return tl::unexpected(file.error());
    if (const Status gone = RemoveObject(old); !gone) {
        xLoadSaveProject(m_folder, *file, mode).Delete();
        return Refuse(Failure::Kind::Io, "Failed to rename!");
    }
    Insert({name, *file});
    return {};
}

Status xCustomObjectsDatabase::RemoveObject(const Entry& entry) {
    const QString file = entry.file;
    const xLoadSaveProject project(m_folder, file, mode);
    project.Delete();
    if (QFile::exists(project.GetProjectFileName()))
        return Refuse(Failure::Kind::Io, "The object can't be removed from the library.");
    std::erase_if(m_entries, [&](const Entry& one) { return one.file == file; });
    return {};
}
