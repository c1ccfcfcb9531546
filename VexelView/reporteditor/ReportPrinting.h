#pragma once

#include <QPageLayout>
#include <QStringList>

#include "foundation/Result.h"

class QPagedPaintDevice;
class Report;

/// The report's paper, without margins: everything has its place from the corner of the sheet.
QPageLayout PaperOf(const Report& report);

/// Pages `first` to `last`, counted from 0, in their true size. The device has the report's paper.
Status PrintPages(const Report& report, QPagedPaintDevice& device, int first, int last);
/// All pages. The file is written whole or not at all.
Status SaveReportPdf(const Report& report, const QString& path);
/// Each page as a picture in the report's resolution: the first as `path`, the others numbered beside it.
Result<QStringList> PrintPagesToFiles(const Report& report, const QString& path);
