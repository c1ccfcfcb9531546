/*
 * Leads the user from a question to a report, either at his own request or after a crash. Both
 * ways ask through the same dialog, collect the files that were ticked and write an event with the
 * crash handler. Send then uploads them together with the event's report or, without a server
 * address, lets Keep save them as an archive. The functions by which the crash handler pictures
 * windows are installed here too.
 */
#include "foundation/reports/dialogs/reportIssue.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QPixmap>

#include "foundation/reports/CompressUtil.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/dialogs/CrashUploadProgressDialog.h"
#include "foundation/reports/dialogs/ReportIssueDialog.h"
#include "foundation/widgets/xError.h"

namespace {

// Free functions have no tr(), so the texts are looked up in the context of the dialog's class.
QString Text(const char* text) {
    return QCoreApplication::translate("ReportIssueDialog", text);
}

/// Without a server the user gets the report as a file, and sends it as he likes.
bool Keep(QWidget* parent, const QStringList& files) {
    std::vector<std::string> paths;
    for (const QString& file : files) paths.push_back(file.toStdString());
    const auto archive = CompressUtil::CompressQVProjectFiles(paths);
    QString path;
    if (archive) {
        path = QFileDialog::getSaveFileName(parent, Text("Save Report"), QDir::homePath() + "/Quvero report.zip",
                                            "ZIP (*.zip)");
        // "case" becomes "case.zip", while "case.txt" keeps the suffix the user typed.
        if (!path.isEmpty() && QFileInfo(path).suffix().isEmpty()) path += ".zip";
    }
    // QFile::copy doesn't overwrite, so an existing file has to go first. The path can only be
    // filled when there is an archive, so reading *archive is valid here.
    const bool saved = !path.isEmpty() && (!QFile::exists(path) || QFile::remove(path)) && QFile::copy(*archive, path);
    if (archive) QFileInfo(*archive).dir().removeRecursively();
    if (archive && path.isEmpty()) return false;  // the user has changed his mind
    xError::ShowError(saved ? Text("The report was saved as %1. Please send it to your support.").arg(path)
                            : Text("The report could not be saved."),
                      Text("Report Issue"), false, parent);
    return saved;
}

/// The event's own text is always part of what is sent.
bool Send(QWidget* parent, const QString& event, QStringList files) {
    files.prepend(CrashHandler::reportPath(event));
    if (CrashHandler::serverAddress().isEmpty()) return Keep(parent, files);
    // The event's id is also the one under which the server files the upload.
    XVexelProject project{{}, event.toStdString()};
    for (const QString& file : files) project.files.push_back(file.toStdString());
    CrashUploadProgressDialog dialog(parent);
    dialog.showDialog();
    return dialog.uploadAttachmentsExec(std::move(project));
}

}  // namespace

void ReportIssue(QWidget* parent) {
    ReportIssueDialog dialog(parent);
    const auto answer = dialog.execDialogWithResult();
    if (!answer) return;
    QStringList files;
    if (answer->includeScreenshot) {
        // Taken only after the user has agreed and the question has closed.
        CrashHandler::saveMainWindowScreenshot();
        files << CrashHandler::screenshotPath();
    }
    if (answer->includeProject) files << CrashHandler::getProjectFiles();
    const auto event = CrashHandler::sendEvent("Issue", QString("User issue reported: %1").arg(answer->description));
    // Without an event there is no report to send. The result of sending isn't needed here, since
    // Send has already told the user of a failure.
    if (event) Send(parent, *event, files);
    CrashHandler::clearMainWindowScreenshot();
}

void OfferCrashReport(QWidget* parent) {
    const auto crash = CrashHandler::lastCrash();
    if (!crash) return;
    ReportIssueDialog dialog(parent);
    dialog.setQuestion(
        CrashHandler::serverAddress().isEmpty()
            ? Text("Quvero ended unexpectedly the last time. Do you want to save a report of it, to send it to your "
                   "support? If you can, please describe what you were doing.")
            : Text("Quvero ended unexpectedly the last time. May we send a report of it to the development "
                   "team? If you can, please describe what you were doing."));
    const auto answer = dialog.execDialogWithResult();
    // Refusing counts as done, so the crash isn't offered again. It stays false when no event
    // could be written, when sending failed or when the user cancelled saving; the crash and its
    // evidence are then kept for another offer.
    bool done = true;
    if (answer) {
        // The crash's own report travels as an attachment, because the new event below carries
        // only what the user writes now.
        QStringList files{crash->report};
        if (answer->includeScreenshot) files << crash->screenshot;
        if (answer->includeProject) files << crash->projectFiles;
        const auto event = CrashHandler::sendEvent("Crash", answer->description);
        done = event && Send(parent, *event, files);
    }
    if (!done) return;
    CrashHandler::forgetLastCrash();
    CrashHandler::forgetEvidence();
}

void InstallCrashPictures() {
    CrashHandler::Pictures pictures;
    // Without a target the active window is pictured; if there is none either, no file is written.
    pictures.one = [](QWidget* target, const QString& path) {
        QWidget* widget = target ? target : QApplication::activeWindow();
        if (widget) widget->grab().save(path);
    };
    pictures.all = [](const QString& folder) {
        QStringList paths;
        for (QWidget* widget : QApplication::topLevelWidgets()) {
            if (!widget->isVisible()) continue;
            const QString path = QString("%1/%2.png").arg(folder, widget->objectName());
            // Only pictures that were really saved are listed.
            if (widget->grab().save(path)) paths << path;
        }
        return paths;
    };
    CrashHandler::setPictures(std::move(pictures));
}
