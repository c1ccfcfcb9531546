/*
 * Builds a release form as HTML, lets QTextDocument lay it out and writes it as an A4 PDF. The
 * caller's fields go into fixed, translated wording, and the outcome comes back as a Status.
 */
#include "VexelOpen/browser/cloud/LiabilityForm.h"

#include <QCoreApplication>
#include <QPdfWriter>
#include <QSaveFile>
#include <QTextDocument>

namespace {
QString Text(const char* text) {
    return QCoreApplication::translate("TLiabilityForm", text);
}
}  // namespace

Status LiabilityForm::Print(const QString& path) const {
    const QString title = Text("Quvero%1 Procedure Liability Release Form").arg(QChar(0x2122));
    // The four placeholders are filled further down by one arg call with four strings. It replaces
    // them in a single pass, so a %1 typed into a name stays as it is.
    const QString rows = Text("Doctor") + ": %1<br>" + Text("Patient") + ": %2<br>" + Text("Project") + ": %3, %4";
    const QString text = Text(
        "I have planned this project and checked it: the images and scans are those of this patient, and the "
        "positions and dimensions are right. The plan and the treatment are my responsibility as the treating "
        "doctor. The production center makes what I order after this plan, and isn't liable for the choice of the "
        "treatment, for the plan, or for what follows from them.");
    QTextDocument document;
    document.setDefaultStyleSheet(
        "body { font-size: 11pt; } p { margin-bottom: 16px; } "
        ".title { font-size: 16pt; font-weight: bold; }");
    document.setHtml("<body><p class=\"title\" align=\"center\">" + title + "</p><p align=\"right\">" + Text("Date, ") +
                     today + "</p><p>" +
                     rows.arg(doctor.toHtmlEscaped(), patient.toHtmlEscaped(), project.toHtmlEscaped(), date) +
                     "</p><p>" + text + "</p><p><br><br>" + Text("Date, signature") + ": " + QString(40, '_') +
                     "</p><p><br><br>" + address.toHtmlEscaped() + "</p></body>");
    // QSaveFile replaces the target at commit, so a failure before that leaves an earlier form as
    // it was.
    QSaveFile file(path);
    // The writer lives in this block so that it is done with the file before commit.
    if (file.open(QIODevice::WriteOnly)) {
        QPdfWriter writer(&file);
        writer.setTitle(title);
        writer.setPageSize(QPageSize(QPageSize::A4));
        writer.setPageMargins({5, 5, 5, 5}, QPageLayout::Millimeter);
        document.print(&writer);
    }
    // After a failed open, isOpen is false and commit isn't tried.
    if (file.isOpen() && file.commit()) return {};
    return Fail(Failure::Kind::Io, "The file can't be written: " + path.toStdString());
}
