/*
 * Turns a report into paper output, either as a PDF or as one picture for each page. Both ways let
 * Report::Paint draw in tenths of a millimetre and scale the painter so that 254 units make one
 * inch of the target. For the PDF, PaperOf gives the writer its sheet and the writer calls back
 * into PrintPages; the picture way sets up an image of its own for each page.
 */
#include "VexelView/reporteditor/ReportPrinting.h"

#include <QFileInfo>
#include <QPagedPaintDevice>
#include <QPainter>
#include <QSaveFile>

#include "VexelView/report/PdfFile.h"
#include "VexelView/reporteditor/pages/Report.h"
#include "foundation/settings/xIni.h"

static QString tr(const char* text) {
    return QObject::tr(text);
}

QPageLayout PaperOf(const Report& report) {
    // PageSize is in tenths of a millimetre. A sheet of 2970 x 2100 becomes 297 x 210 mm, counts
    // as wide and is handed over as 210 x 297 with Landscape, because QPageLayout turns the size
    // itself.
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
    // end() can fail as well, so the output counts as done only after its answer.
    return painter.end() ? Status() : failed();
}

Status SaveReportPdf(const Report& report, const QString& path) {
    return WritePdf(path, tr("Report"), PaperOf(report), [&report](QPagedPaintDevice& device) {
        return PrintPages(report, device, 0, int(report.Pages.size()) - 1);
    });
}

Result<QStringList> PrintPagesToFiles(const Report& report, const QString& path) {
    // At 300 DPI a sheet of 2100 x 2970 gives 2480 x 3508 pixels.
    const QSize size = (report.PageSize / 254 * report.Dpi).toSize();
    const QFileInfo target(path);
    const bool grey = ReadIntegerSetting("GUISettings", "SaveToSDX", 0) != 0;  // for printers of films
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
        if (grey) image = image.convertToFormat(QImage::Format_Grayscale8);
        // With out/scan.png as the path, the second page goes to out/scan_2.png.
        const QString name = page == 0 ? path
                                       : QStringLiteral("%1/%2_%3.%4")
                                             .arg(target.absolutePath(), target.completeBaseName())
                                             .arg(page + 1)
                                             .arg(target.suffix());
        // The file gets its name only at commit(), so a failed page leaves no half picture. Pages
        // written before it stay on the disk.
        QSaveFile file(name);
        if (!file.open(QIODevice::WriteOnly) || !image.save(&file, target.suffix().toLatin1()) || !file.commit())
            return Fail(Failure::Kind::Io, tr("Print to file %1 failed").arg(QFileInfo(name).fileName()).toStdString());
        written << name;
    }
    return written;
}
