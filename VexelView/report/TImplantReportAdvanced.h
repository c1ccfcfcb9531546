#pragma once

#include <QCoreApplication>

#include "VexelView/report/ReportPlan.h"
#include "foundation/Result.h"

class QPagedPaintDevice;

/// What the user tells about patient, study and planned operation. Empty texts are left out of the report.
struct ReportAnswers {
    QString patientName, dateOfBirth, doctorName, drugTherapy, generalHealth;
    QString examDate, sliceThickness, description, projectName, lastModified;
    int numberOfImages = 0;
    QString implantType, immediateLoading, typeOfGuide, typeOfFixation, flaplessSurgery, boneRegeneration, sinusGraft,
        nasalGraft;
    QString notes;
    QImage logo;
    bool showBoneDensity = true, densityInside = false;
};

/// The implant report: pages of A4 across, for paper and PDF.
class TImplantReportAdvanced {
    Q_DECLARE_TR_FUNCTIONS(TImplantReportAdvanced)

public:
    TImplantReportAdvanced(ReportPlan plan, ReportAnswers answers);
    TImplantReportAdvanced(const TImplantReportAdvanced&) = delete;  // its pages point to it

    int PageCount() const { return int(m_pages.size()); }
    /// Onto a device of A4 size, from 0.
    void PaintPage(int page, QPainter& painter) const;
    /// Every page, onto a device that is set to A4 across without margins.
    Status Print(QPagedPaintDevice& device) const;
    /// The file is whole, or as it was before.
    Status SavePdf(const QString& path) const;

private:
    using Page = std::function<void(ReportCanvas&)>;
    struct Row {
        QString Label, Value;
        int Lines = 1;
    };

    void createFirstPage();
    void createMainTablePages();
    void createPlanningSchemePages();
    void createImplantDetailsPages();
    void createPinDetailsPages();

    void Frame(ReportCanvas& canvas, int page) const;
    void Block(ReportCanvas& canvas, QPointF corner, const QString& heading, const std::vector<Row>& rows) const;
    void addImplantTableHeader(ReportCanvas& canvas, double top) const;
    void addImplantTableLine(ReportCanvas& canvas, double top, int row) const;
    void DensityPart(ReportCanvas& canvas, const QRectF& place, const TImplantReportImplantData& implant) const;

    ReportPlan m_plan;
    ReportAnswers m_answers;
    std::vector<Page> m_pages;
};

/// Measures and colours that all pages share.
namespace page {

constexpr double Left = 14, Width = 269, Top = 26, Bottom = 192;
const QColor Ink(0x24, 0x2b, 0x33), Quiet(0x6b, 0x76, 0x82), Accent(0x1f, 0x6f, 0x8b), Shade(0xf1, 0xf4, 0xf6),
    Edge(0xd3, 0xda, 0xe0);

}  // namespace page
