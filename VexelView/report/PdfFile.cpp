/*
 * Lets a callback print into a PDF that reaches its path only when commit succeeds; a failed print
 * returns before that, so QSaveFile drops its temporary file.
 */
#include "VexelView/report/PdfFile.h"

#include <QObject>
#include <QPdfWriter>
#include <QSaveFile>

Status WritePdf(const QString& path, const QString& title, const QPageLayout& paper,
                const std::function<Status(QPagedPaintDevice&)>& print) {
    QSaveFile file(path);
    const auto failed = [&file] {
        return Fail(Failure::Kind::Io,
                    (QObject::tr("The report can't be written: ") + file.errorString()).toStdString());
    };
    if (!file.open(QIODevice::WriteOnly)) return failed();
    {
        // The writer ends the document when it is destroyed, so this scope must close before the
        // file is flushed and committed.
        QPdfWriter writer(&file);
        writer.setTitle(title);
        writer.setCreator("Quvero");
        writer.setResolution(1200);
        writer.setPageLayout(paper);
        if (const Status printed = print(writer); !printed) return printed;
    }
    return file.flush() && file.commit() ? Status() : failed();
}
