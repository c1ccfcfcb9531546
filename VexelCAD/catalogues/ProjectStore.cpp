/*
 * Keeps a sorted list in memory in step with a folder of small project files. LoadDatabase fills
 * the list from the folder. After that Add, Replace and Remove work on the files first and touch
 * the list only when that has succeeded. WriteFiles builds the project and calls back for its
 * content, while Open finds the same element again and hands it to a reader.
 */
#include "VexelCAD/catalogues/ProjectStore.h"

#include <QCoreApplication>
#include <QDebug>
#include <QDir>
#include <algorithm>

#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

namespace {

Status Refuse(Failure::Kind kind, const char* text) {
    return Fail(kind, QCoreApplication::translate("QObject", text).toStdString());
}

// Names that differ only in case are equal here, so whichever came first stays first, both in the
// stable sort and in Insert.
bool IsBefore(const ProjectStore::Entry& a, const ProjectStore::Entry& b) {
    return QString::compare(a.name, b.name, Qt::CaseInsensitive) < 0;
}

// The caller holds the document, so that the element returned still has its tree. A buffer that
// can't be parsed becomes an empty document, and the lookups in it end in a null element.
QDomElement Describe(QDomDocument& document, xLoadProject& project, const char* element) {
    document = ReadXml(project.GetProjectBuffer()).value_or(QDomDocument());
    return document.documentElement().firstChildElement(element);
}

}  // namespace

Status ProjectStore::LoadDatabase(Job& job) {
    std::vector<Entry> read;
    const QString suffix = xLoadSaveProject::GetModeProjectExtension(m_mode);
    const QStringList files = QDir(m_folder).entryList({"*" + suffix}, QDir::Files);
    for (int i = 0; i < files.size(); ++i) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(double(i) / files.size());
        Entry entry{{}, files[i].chopped(suffix.size())};
        xLoadProject project(m_folder, entry.file, m_mode);
        QDomDocument document;
        // The name starts empty and stays so when the project doesn't open. The test below takes
        // an empty name as the sign of damage.
        if (project.Open(true))
            xSerializeLibrary::ReadString(Describe(document, project, m_element).firstChildElement("Name"), entry.name);
        if (entry.name.isEmpty())
            qWarning("%s is damaged.", qUtf8Printable(QDir(m_folder).filePath(files[i])));
        else
            read.push_back(std::move(entry));
    }
    std::stable_sort(read.begin(), read.end(), IsBefore);
    // Swapped in only now, so that a cancelled load keeps the previous entries.
    m_entries = std::move(read);
    return {};
}

bool ProjectStore::Exists(const QString& name) const {
    return std::any_of(m_entries.begin(), m_entries.end(), [&](const Entry& one) { return one.name == name; });
}

Status ProjectStore::Open(const Entry& entry, const Read& read) const {
    xLoadProject project(m_folder, entry.file, m_mode);
    if (const Status opened = project.Open(false); !opened) return opened;
    QDomDocument document;
    QDomElement element = Describe(document, project, m_element);
    // The null test comes first, so the callback is never run without an element.
    const bool sound = !element.isNull() && read(element, project);
    // Waited for after a failed read too, before the project goes out of scope.
    project.AwaitAsyncTasks();
    if (sound) return {};
    return Fail(Failure::Kind::BadFile,
                QCoreApplication::translate("QObject", "The file of %1 is damaged.").arg(entry.name).toStdString());
}

Status ProjectStore::Check(const QString& name) const {
    if (name.isEmpty()) return Refuse(Failure::Kind::BadInput, "Invalid name!");
    if (Exists(name)) return Refuse(Failure::Kind::BadInput, "Saved object with the given name already exists!");
    return {};
}

Result<QString> ProjectStore::WriteFiles(const QString& name, const Write& write) const {
    QString base = name;
    xFileUtils::ValidateFileName(base);
    // A taken file name gets a number: with Crown and Crown_1 in the folder, the next one is
    // Crown_2.
    QString file = base;
    // Different names can give the same one.
    for (int n = 1; QFile::exists(xLoadSaveProject(m_folder, file, m_mode).GetProjectFileName()); ++n)
        file = QString("%1_%2").arg(base).arg(n);

    xSaveProject project(m_folder, file, m_mode, false);
    if (const Status opened = project.Open(); !opened) return tl::unexpected(opened.error());
    QDomDocument document;
    xSerializeLibrary::CreateProcessingInstruction(document);
    QDomElement root = document.createElement("Quvero");
    document.appendChild(root);
    xSerializeLibrary::SetTimestamp(root);
    xSerializeLibrary::SetVersion(root);
    QDomElement own = document.createElement(m_element);
    root.appendChild(own);
    xSerializeLibrary::WriteString(document, own, "Name", name);
    xSerializeLibrary::WriteString(document, own, "FileName", file);
    // Has to run before the document is turned into bytes below, or what the callback adds to it
    // would not be stored.
    write(document, own, project);
    project.AddProject(document.toByteArray(1));
    return project.Close().map([&] { return file; });
}

void ProjectStore::Insert(Entry entry) {
    // Relies on the list being sorted already. A new entry goes behind those that compare equal.
    m_entries.insert(std::upper_bound(m_entries.begin(), m_entries.end(), entry, IsBefore), std::move(entry));
}

Status ProjectStore::Add(const QString& name, const Write& write) {
    if (const Status fits = Check(name); !fits) return fits;
    return WriteFiles(name, write).map([&](const QString& file) { Insert({name, file}); });
}

Status ProjectStore::Replace(const Entry& entry, const QString& name, const Write& write) {
    if (const Status fits = Check(name); !fits) return fits;
    // The old entry still counts in Check, so its own name is refused too. The new file is
    // complete before the old one is touched; if the old one can't be removed, the new one is
    // deleted again.
    const auto file = WriteFiles(name, write);
    if (!file) return tl::unexpected(file.error());
    // From here on `entry` must not be read, as it may refer to an element that Remove has just
    // erased.
    if (const Status gone = Remove(entry); !gone) {
        xLoadSaveProject(m_folder, *file, m_mode).Delete();
        return Refuse(Failure::Kind::Io, "Failed to rename!");
    }
    Insert({name, *file});
    return {};
}

Status ProjectStore::Remove(const Entry& entry) {
    const QString file = entry.file;  // the entry may be one of ours
    const xLoadSaveProject project(m_folder, file, m_mode);
    project.Delete();
    // The absence of the file decides, so an entry whose file had already vanished is dropped as
    // well.
    if (QFile::exists(project.GetProjectFileName()))
        return Refuse(Failure::Kind::Io, "The object can't be removed from the library.");
    std::erase_if(m_entries, [&](const Entry& one) { return one.file == file; });
    return {};
}
