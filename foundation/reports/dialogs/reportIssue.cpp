#include "foundation/reports/dialogs/reportIssue.h"

#include <QApplication>
#include <QPixmap>

#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/dialogs/CrashUploadProgressDialog.h"
#include "foundation/reports/dialogs/ReportIssueDialog.h"
#include "foundation/widgets/xError.h"

namespace {

QString Text(const char* text) {
    return QCoreApplication::translate("ReportIssueDialog", text);
}

/// The event's own text is always part of what is sent.
bool Send(QWidget* parent, const QString& event, QStringList files) {
    files.prepend(CrashHandler::reportPath(event));
    if (CrashHandler::serverAddress().isEmpty()) {
        xError::ShowError(Text("No report server is set up. The report was saved as %1").arg(files.first()),
                          Text("Report Issue"), false, parent);
        return false;
    }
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
        CrashHandler::saveMainWindowScreenshot();
        files << CrashHandler::screenshotPath();
    }
    if (answer->includeProject) files << CrashHandler::getProjectFiles();
    const auto event = CrashHandler::sendEvent("Issue", QString("User issue reported: %1").arg(answer->description));
    if (event) Send(parent, *event, files);
    CrashHandler::clearMainWindowScreenshot();
}

void OfferCrashReport(QWidget* parent) {
    const auto crash = CrashHandler::lastCrash();
    if (!crash) return;
    ReportIssueDialog dialog(parent);
    dialog.setQuestion(
        Text("Quvero ended unexpectedly the last time. May we send a report of it to the development "
             "team? If you can, please describe what you were doing."));
    const auto answer = dialog.execDialogWithResult();
    bool done = true;
    if (answer) {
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
    pictures.one = [](QWidget* target, const QString& path) {
        QWidget* widget = target ? target : QApplication::activeWindow();
        if (widget) widget->grab().save(path);
    };
    pictures.all = [](const QString& folder) {
        QStringList paths;
        for (QWidget* widget : QApplication::topLevelWidgets()) {
            if (!widget->isVisible()) continue;
            const QString path = QString("%1/%2.png").arg(folder, widget->objectName());
            if (widget->grab().save(path)) paths << path;
        }
        return paths;
    };
    CrashHandler::setPictures(std::move(pictures));
}
