#pragma once

#include <QCoreApplication>
#include <QPointF>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/report/TImplantReportPage.h"
#include "foundation/Result.h"

class QPagedPaintDevice;

/// One implant or pin as the report shows it.
struct TImplantReportImplantData {
    QString number, manufacturer, model, size, implantSellingCode;
    QString abutmentModel, abutmentName, abutmentSellingCode;
    QString sleeve, sleeveSellingCode, sleeveTopHeight;
    QString keyPrefix;  ///< of its entries in the report document
    QImage densityGraphOutside, densityGraphInside;
    QPointF schemePosition;       ///< a pixel of the planning scheme
    bool oppositeScheme = false;  ///< it stands in the other jaw, which has a scheme of its own
    int collisionStatus = 0;
    bool nerveChecked = true;    ///< or nothing tells how near the canal is
    bool nerveProposed = false;  ///< by the program, and confirmed by nobody
};

/// The implant report: pages of A4 across, for paper and PDF. It is built from two documents: what the user answered
/// in the report's dialog, and what the plan tells.
class TImplantReportAdvanced {
    Q_DECLARE_TR_FUNCTIONS(TImplantReportAdvanced)

public:
    TImplantReportAdvanced(const xVarororAzerudiDocument& settings, const xVarororAzerudiDocument& report);
    TImplantReportAdvanced(const TImplantReportAdvanced&) = delete;

    const std::vector<std::unique_ptr<TImplantReportPage>>& Pages() const { return m_pages; }
    /// Every page, onto a device that is set to A4 across without margins.
    Status Print(QPagedPaintDevice& device) const;
    /// The file is whole, or as it was before.
    Status SavePdf(const QString& path) const;

    /// Pixels of the pictures that the report's pages have room for.
    struct Dimensions {
        QSizeF axial, crossSection, density, threeD, screenCapture, scout, cpr;
    };
    static Dimensions getDimensionsInPixels();

private:
    using Item = TImplantReportItem;

    void readDoctorPatientData();
    void readGeneralImplantData();
    void readGeneralPinData();
    void readConflicts(TImplantReportImplantData& data) const;
    QString Setting(const TagPath& key) const;
    QImage Picture(const QString& key) const;

    TImplantReportPage& addPageWithHeader();
    void setPageNumbers();
    void createFirstPage();
    void createMainTablePages();
    void createPlanningSchemePages(const std::vector<const TImplantReportImplantData*>& items, bool pins, bool text);
    void createImplantDetailsPages();
    void createPinDetailsPages();
    void addImplantTableHeader(TImplantReportPage& page, double top, bool sleeveTopHeight) const;
    void addImplantTableLine(TImplantReportPage& page, int row, const TImplantReportImplantData& implant, double top,
                             bool sleeveTopHeight) const;
    void addPinTableHeader(TImplantReportPage& page, double top) const;
    void addPinTableLine(TImplantReportPage& page, const TImplantReportImplantData& pin, double top) const;
    Item& Title(TImplantReportPage& page, const QRectF& place, const QString& text) const;
    /// Below the title of pages that tell of conflicts.
    void TellWhatIsChecked(TImplantReportPage& page) const;

    const xVarororAzerudiDocument &m_settings, &m_report;
    QString patientName, dateOfBirth, projectName, immediateLoadingText, boneRegenerationText;
    QColor fontColor = Qt::black;
    int baseFontSize = 10;
    QImage logo;
    std::vector<TImplantReportImplantData> implants, pins;
    std::vector<std::unique_ptr<TImplantReportPage>> m_pages;
};

/// The place that the layout file gives an element, in percent; empty when it has none. Elements of every page are
/// "LOGO" and "HEADER"; the others belong to one of the page templates.
QRectF findItemInXML(int page, const QString& name);
