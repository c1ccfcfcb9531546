#include "VexelView/report/TImplantReportAdvanced.h"

#include <QPainter>
#include <QPdfWriter>
#include <QSaveFile>

using namespace page;

TImplantReportAdvanced::TImplantReportAdvanced(ReportPlan plan, ReportAnswers answers)
    : m_plan(std::move(plan)), m_answers(std::move(answers)) {
    createFirstPage();
    createMainTablePages();
    createPlanningSchemePages();
    createImplantDetailsPages();
    createPinDetailsPages();
}

void TImplantReportAdvanced::PaintPage(int page, QPainter& painter) const {
    painter.save();
    // Other paper gets the whole page, a little smaller.
    const QPaintDevice& device = *painter.device();
    const double fit = std::min(device.width() * 25.4 / device.logicalDpiX() / 297,
                                device.height() * 25.4 / device.logicalDpiY() / 210);
    if (fit < 0.995) painter.scale(fit, fit);
    ReportCanvas canvas(painter);
    Frame(canvas, page);
    m_pages[std::size_t(page)](canvas);
    painter.restore();
}

/// Head and foot, the same on each page.
void TImplantReportAdvanced::Frame(ReportCanvas& canvas, int page) const {
    if (!m_answers.logo.isNull()) canvas.Image({Left, 8, 40, 12}, m_answers.logo);
    const QRectF head(Left + 110, 8, Width - 110, 6);
    canvas.Text(head, m_answers.patientName, {11, true, Ink, Qt::AlignRight | Qt::AlignVCenter});
    QStringList line;
    if (!m_answers.dateOfBirth.isEmpty()) line << tr("Date of birth: ") + m_answers.dateOfBirth;
    if (!m_answers.projectName.isEmpty()) line << tr("Project: ") + m_answers.projectName;
    if (!m_answers.lastModified.isEmpty()) line << tr("Last modified: ") + m_answers.lastModified;
    canvas.Text(head.translated(0, 6), line.join(QStringLiteral("   \u00b7   ")),
                {8, false, Quiet, Qt::AlignRight | Qt::AlignVCenter});
    canvas.Line({Left, 22}, {Left + Width, 22}, Accent, 0.4);

    canvas.Line({Left, 195}, {Left + Width, 195}, Edge);
    canvas.Text({Left, 196, 225, 9},
                tr("The image scale depends on printer settings and might not be in 1:1 ratio, check rulers on images "
                   "for reference.\nThe HU scale depends on acquisition machine calibration, please refer to "
                   "manufacturer settings and scan settings.\nPlease refer to the Implant Manufacturer's instructional "
                   "literature for information on the surgical kit and instrumentation."),
                {6, false, Quiet});
    canvas.Text({Left + Width - 40, 196, 40, 5}, tr("Page ") + QStringLiteral("%1/%2").arg(page + 1).arg(PageCount()),
                {8.5, true, Ink, Qt::AlignRight | Qt::AlignVCenter});
}

Status TImplantReportAdvanced::Print(QPagedPaintDevice& device) const {
    QPainter painter;
    if (!painter.begin(&device))
        return Fail(Failure::Kind::Io, tr("Print to file failed. Please retry!").toStdString());
    for (int page = 0; page < PageCount(); ++page) {
        if (page > 0 && !device.newPage())
            return Fail(Failure::Kind::Io, tr("Print to file failed. Please retry!").toStdString());
        PaintPage(page, painter);
    }
    painter.end();
    return {};
}

Status TImplantReportAdvanced::SavePdf(const QString& path) const {
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        return Fail(Failure::Kind::Io, (tr("The report can't be written: ") + file.errorString()).toStdString());
    {
        QPdfWriter writer(&file);
        writer.setTitle(tr("Implant Report"));
        writer.setCreator("Quvero");
        writer.setResolution(1200);
        writer.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Landscape, {}});
        if (const Status printed = Print(writer); !printed) return printed;
    }
    if (!file.flush() || !file.commit())
        return Fail(Failure::Kind::Io, (tr("The report can't be written: ") + file.errorString()).toStdString());
    return {};
}
