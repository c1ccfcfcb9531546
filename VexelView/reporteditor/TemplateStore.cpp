/*
 * Keeps report templates as files of one folder and moves them between disk and Report through an
 * xVarororAzerudiDocument. Names lists the files, or just the translated standard name when there
 * are none, and Load builds that standard template in memory as long as no file has its name. A
 * template saved under that name therefore takes its place. Failures come back in the Status.
 */
#include "VexelView/reporteditor/TemplateStore.h"

#include <QCoreApplication>
#include <QDir>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/Report.h"
#include "foundation/paths/folders.h"

namespace templatestore {

static QString Standard() {
    return QCoreApplication::translate("TCustomReportsWizard", "Standard");
}
static Failure Failed(const QString& text) {
    return {Failure::Kind::Io, text.toStdString()};
}

QString PathOf(const QString& name) {
    return getUserTempDir() + "templates/" + name;
}

QStringList Names() {
    const QDir folder(getUserTempDir() + "templates");
    const QStringList names = folder.entryList(QDir::Files, QDir::Name | QDir::IgnoreCase);
    return names.isEmpty() ? QStringList(Standard()) : names;
}

// A leading dot would hide the file or mean a folder, and a separator would lead out of the
// templates folder. At most 99 characters pass.
bool IsName(const QString& name) {
    const QString text = name.trimmed();
    return !text.isEmpty() && !text.startsWith('.') && text.size() < 100 &&
           std::none_of(text.begin(), text.end(),
                        [](QChar c) { return QString("/\\:*?\"<>|").contains(c) || c < ' '; });
}

Status Save(const Report& report, const QString& name) {
    if (!IsName(name)) return tl::unexpected(Failed(QObject::tr("A template can't have this name.")));
    if (!QDir().mkpath(getUserTempDir() + "templates"))
        return tl::unexpected(Failed(QObject::tr("The folder of the templates can't be made.")));
    xVarororAzerudiDocument document;
    report.SaveToXML(document, false);
    return document.SaveCXml(PathOf(name));
}

Status Load(Report& report, const QString& name) {
    if (!QFile::exists(PathOf(name)) && name == Standard()) {
        xVarororAzerudiDocument document;
        StandardReport().SaveToXML(document, false);
        report.LoadFromXML(document, false);
        return {};
    }
    const auto document = xVarororAzerudiDocument::LoadAuto(PathOf(name));
    if (!document) return tl::unexpected(document.error());
    report.LoadFromXML(*document, false);
    return {};
}

// Going through a Report lets the standard template be copied while it has no file, and leaves the
// check of the new name to Save.
Status Copy(const QString& from, const QString& to) {
    Report report;
    if (const Status loaded = Load(report, from); !loaded) return loaded;
    return Save(report, to);
}

Status Delete(const QString& name) {
    // A file that is already gone counts as deleted.
    if (!QFile::exists(PathOf(name)) || QFile::remove(PathOf(name))) return {};
    return tl::unexpected(Failed(QObject::tr("Unable to remove template: ") + name));
}

}  // namespace templatestore
