#include "VexelView/reporteditor/ReportPrinting.h"

#include <QFileInfo>
#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>

#include "VexelView/reporteditor/pages/Report.h"

static QString tr(const char* text) {
    return QObject::tr(text);
}

QPageLayout PaperOf(const Report& report) {
    const QSizeF mm = report.PageSize / 10;
    const bool wide = mm.width() > mm.height();
    const QPageSize paper(wide ? mm.transposed() : mm, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
    return {paper, wide ? QPageLayout::Landscape : QPageLayout::Portrait, {}};
}

Status PrintPages(const Report& report, QPagedPaintDevice& device, int first, int last) {
    const auto failed = [] { return Fail(Failure::Kind::Io, tr("Print to file failed. Please retry!").toStdString()); };
    QPainter painter;
    if (!painter.begin(&device)) return failed();
    for (int page = first; page <= last; ++page) {
        if (page > first && !device.newPage()) return failed();
        painter.save();
        painter.scale(device.logicalDpiX() / 254., device.logicalDpiY() / 254.);
        report.Paint(painter, page, PageContext::Use::Paper);
        painter.restore();
    }
    return painter.end() ? Status() : failed();
}

Status SaveReportPdf(const Report& report, const QString& path) {
    QSaveFile file(path);
    const auto failed = [&file] {
        return Fail(Failure::Kind::Io, (tr("The report can't be written: ") + file.errorString()).toStdString());
    };
    if (!file.open(QIODevice::WriteOnly)) return failed();
    {
        QPdfWriter writer(&file);
        writer.setTitle(tr("Report"));
        writer.setCreator("Quvero");
        writer.setResolution(1200);
        writer.setPageLayout(PaperOf(report));
        if (const Status printed = PrintPages(report, writer, 0, int(report.Pages.size()) - 1); !printed)
            return printed;
    }
    return file.flush() && file.commit() ? Status() : failed();
}

Result<QStringList> PrintPagesToFiles(const Report& report, const QString& path) {
    const QSize size = (report.PageSize / 254 * report.Dpi).toSize();
    const QFileInfo target(path);
    QStringList written;
    for (int page = 0; page < int(report.Pages.size()); ++page) {
        QImage image(size, QImage::Format_RGB32);
        if (image.isNull())
            return Fail(Failure::Kind::Io,
                        tr("Not enough memory for printing.\n\nPlease use lower DPI setting (150DPI) for printing.")
                            .toStdString());
        image.setDotsPerMeterX(qRound(report.Dpi / 0.0254));
        image.setDotsPerMeterY(qRound(report.Dpi / 0.0254));
        QPainter painter(&image);
        painter.scale(report.Dpi / 254., report.Dpi / 254.);
        report.Paint(painter, page, PageContext::Use::Paper);
        painter.end();
        const QString name = page == 0 ? path
                                       : QStringLiteral("%1/%2_%3.%4")
                                             .arg(target.absolutePath(), target.completeBaseName())
                                             .arg(page + 1)
                                             .arg(target.suffix());
        QSaveFile file(name);
        if (!file.open(QIODevice::WriteOnly) || !image.save(&file, target.suffix().toLatin1()) || !file.commit())
            return Fail(Failure::Kind::Io, tr("Print to file %1 failed").arg(QFileInfo(name).fileName()).toStdString());
        written << name;
    }
    return written;
}
