/*
 * Builds the pages of an implant report from two documents, one with settings and patient data,
 * the other with the results for implants and pins. The constructor does all of it in order: it
 * reads the data into members, creates the pages from them, and numbers the pages at the end.
 * Print then paints the finished pages on a device, and SavePdf does so into a file.
 */
#include "VexelView/report/TImplantReportAdvanced.h"

#include <QPagedPaintDevice>
#include <QPainter>
#include <algorithm>

#include "VexelView/report/PdfFile.h"
#include "foundation/settings/xIni.h"

/// From left to right as the picture shows them.
static std::vector<const TImplantReportImplantData*> ForScheme(std::vector<const TImplantReportImplantData*> items) {
    // Items at the same x keep the order in which they came.
    std::stable_sort(items.begin(), items.end(),
                     [](auto* a, auto* b) { return a->schemePosition.x() < b->schemePosition.x(); });
    return items;
}

TImplantReportAdvanced::TImplantReportAdvanced(const xVarororAzerudiDocument& settings,
                                               const xVarororAzerudiDocument& report)
    : m_settings(settings), m_report(report) {
    // The pages use the font, the logo and the lists, so reading has to be finished before the
    // first page is created.
    readDoctorPatientData();
    readGeneralImplantData();
    readGeneralPinData();

    createFirstPage();
    createMainTablePages();
    // Gives four calls: both jaws with text, then both without. The lists hold pointers into
    // implants, which must not grow while they are in use.
    for (const bool text : {true, false}) {
        for (const bool opposite : {false, true}) {
            std::vector<const TImplantReportImplantData*> jaw;
            for (const auto& implant : implants)
                if (implant.oppositeScheme == opposite) jaw.push_back(&implant);
            createPlanningSchemePages(ForScheme(std::move(jaw)), false, text);
        }
    }
    // Pins share one scheme, whichever jaw they belong to.
    std::vector<const TImplantReportImplantData*> all;
    for (const auto& pin : pins) all.push_back(&pin);
    createPlanningSchemePages(ForScheme(std::move(all)), true, false);
    createImplantDetailsPages();
    createPinDetailsPages();
    // Numbering needs the total, so it has to follow the last page.
    setPageNumbers();
}

// What the documents tell.

QString TImplantReportAdvanced::Setting(const TagPath& key) const {
    QString text;
    m_settings.GetData(key, text);
    return text;
}

QImage TImplantReportAdvanced::Picture(const QString& key) const {
    QImage image;
    // A picture that the report doesn't have gives a null image.
    if (m_report.TagExists(key)) m_report.GetImage(key, &image);
    return image;
}

void TImplantReportAdvanced::readDoctorPatientData() {
    patientName = Setting("PatientName");
    dateOfBirth = Setting("DOB");
    projectName = Setting("ProjectName");
    m_settings.GetData("FontSize", baseFontSize);
    // Other font sizes are multiples of this one, so the limits hold the whole layout in bounds: 3
    // becomes 6 and 40 becomes 30.
    baseFontSize = std::clamp(baseFontSize, 6, 30);
    // A text that names no colour leaves the default in place.
    if (const QColor color(Setting("FontColor")); color.isValid()) fontColor = color;
    const QString answers[] = {tr("Yes"), tr("No"), tr("To be evaluated during the surgery")};
    // Turns a stored code into words: 0 is Yes, 1 is No, 2 leaves it to the surgery. Another code,
    // or the initial -1, gives an empty text.
    const auto answer = [&](const char* key) {
        int code = -1;
        m_settings.GetData(key, code);
        return code >= 0 && code < 3 ? answers[code] : QString();
    };
    immediateLoadingText = answer("ImmediateLoading");
    boneRegenerationText = answer("IsBoneRegeneration");
    // If the file can't be loaded, the logo stays null, and the page header then moves its text
    // into the corner.
    logo.load(ReadStringSetting("ReportLogo", "ReportLogoFile",
                                QCoreApplication::applicationDirPath() + "/../Resources/implantReportLogo.png"));
}

void TImplantReportAdvanced::readGeneralImplantData() {
    int count = 0;
    m_report.GetData("IMPLANT_COUNT", count);
    for (int i = 0; i < count; ++i) {
        TImplantReportImplantData data;
        // Kept in the record, since later reads need it too. The third implant's number, for
        // example, is under IMPLANT_2::NUMBER.
        data.keyPrefix = QStringLiteral("IMPLANT_%1::").arg(i);
        const auto text = [&](const char* key) {
            QString value;
            m_report.GetData(data.keyPrefix + key, value);
            return value;
        };
        const auto model = [&](const char* key) { return text(key).remove("generic ", Qt::CaseInsensitive); };
        int custom = 0;
        m_report.GetData(data.keyPrefix + "IS_CUSTOM", custom);
        data.number = text("NUMBER");
        data.model = model("MODEL");
        // A custom implant takes its manufacturer from the settings, not from the report.
        data.manufacturer = custom ? Setting("ImplantType") : text("MANUFACTURER");
        data.size = text("SIZE").replace("phi", QChar(0x3a6));
        data.implantSellingCode = text("IMPLANT_SELLING_CODE");
        data.abutmentModel = model("ABUTMENT_MODEL");
        // Removes the replacement character that stands where text could not be decoded.
        data.abutmentName = text("ABUTMENT_NAME").remove(QChar(0xfffd));
        data.abutmentSellingCode = text("ABUTMENT_SELLING_CODE");
        data.sleeve = text("SLEEVE");
        data.sleeveSellingCode = text("SLEEVE_SELLING_CODE");
        data.sleeveTopHeight = text("SLEEVE_TOP_HEIGHT");
        data.densityGraphOutside = Picture(data.keyPrefix + "DENSITY_GRAPH_OUTSIDE");
        data.densityGraphInside = Picture(data.keyPrefix + "DENSITY_GRAPH_INSIDE");
        readConflicts(data);
        double at[3] = {};
        m_report.GetVector(data.keyPrefix + "PLANNING_SCHEME::IMPLANT_POSITION", at, 3);
        // Three coordinates are read, but the scheme is flat and uses the first two.
        data.schemePosition = {at[0], at[1]};
        // The tag's presence decides, whatever its value.
        data.oppositeScheme = m_report.TagExists(data.keyPrefix + "PLANNING_SCHEME::OPPOSITE");
        implants.push_back(std::move(data));
    }
}

void TImplantReportAdvanced::readConflicts(TImplantReportImplantData& data) const {
    m_report.GetData(data.keyPrefix + "COLLISION_STATUS", data.collisionStatus);
    // These starting values hold where the report supplies none: the nerve then counts as checked,
    // and nothing as proposed.
    int checked = 1, proposed = 0;
    m_report.GetData(data.keyPrefix + "NERVE_CHECKED", checked);
    m_report.GetData(data.keyPrefix + "NERVE_PROPOSED", proposed);
    data.nerveChecked = checked != 0;
    data.nerveProposed = proposed != 0;
}

// Pins use the same record as implants, so that the scheme pages can take both. Fields that a pin
// doesn't have, such as the abutment's, stay empty.
void TImplantReportAdvanced::readGeneralPinData() {
    int count = 0;
    m_report.GetData("PIN_COUNT", count);
    for (int i = 0; i < count; ++i) {
        TImplantReportImplantData data;
        data.keyPrefix = QStringLiteral("PIN_%1::").arg(i);
        m_report.GetData(data.keyPrefix + "NUMBER", data.number);
        m_report.GetData(data.keyPrefix + "MODEL", data.model);
        m_report.GetData(data.keyPrefix + "MANUFACTURER", data.manufacturer);
        m_report.GetData(data.keyPrefix + "SIZE", data.size);
        m_report.GetData(data.keyPrefix + "SLEEVE", data.sleeve);
        readConflicts(data);
        double at[3] = {};
        m_report.GetVector(data.keyPrefix + "PLANNING_SCHEME::PIN_POSITION", at, 3);
        data.schemePosition = {at[0], at[1]};
        pins.push_back(std::move(data));
    }
}

// The frame of each page.

TImplantReportPage& TImplantReportAdvanced::addPageWithHeader() {
    // The page lives on the heap, so the reference stays valid when m_pages grows and moves its
    // pointers.
    TImplantReportPage& page = *m_pages.emplace_back(std::make_unique<TImplantReportPage>());
    const double font = baseFontSize;
    page.addItem(ReportItemText)
        .setPosition({22, 88.3, 62, 8.5})
        .setFontSize(1.3 * font)
        .setBackground(Qt::transparent)
        .setTextColor(fontColor)
        .setAlignment(Qt::AlignCenter | Qt::TextWordWrap)
        .setTextContent(tr("The image scale depends on printer settings and might not be in 1:1 ratio, check rulers on "
                           "images for reference.\nThe HU scale depends on acquisition machine calibration, please "
                           "refer to manufacturer settings and scan settings.\nPlease refer to the Implant "
                           "Manufacturer's instructional literature for information on the surgical kit and "
                           "instrumentation."));
    const QRectF corner = findItemInXML(0, "LOGO");
    page.addItem(ReportItemLogo)
        .setPosition({corner.x(), corner.y(), corner.width() * 0.8, (corner.height() + 5) * 0.8})
        .setBackground(Qt::transparent)
        .setImageContent(logo);
    const QRectF head = findItemInXML(0, "HEADER");
    // Without a logo the text moves until its right edge is at 95: a place from 40 to 70 is
    // shifted by 25, to 65 to 95.
    page.addItem(ReportItemText)
        .setPosition(logo.isNull() ? head.translated(95 - head.right(), 0) : head)
        .setFontSize(2.3 * font)
        .setAlignment(Qt::AlignRight | Qt::TextWordWrap)
        .setTextContent(tr("Patient: ") + patientName + "\n" + tr("Date of birth: ") + dateOfBirth + "\n" +
                        tr("Project: ") + projectName);
    // Has no text yet; setPageNumbers fills it in.
    page.addItem(ReportItemPageNumber)
        .setPosition({85, 93, 10, 3.2})
        .setFontSize(2.3 * font)
        .setBackground(Qt::transparent)
        .setTextColor(fontColor)
        .setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // An item of no height with a border draws as a rule above the footer.
    page.addItem(ReportItemText).setPosition({5, 88, 90, 0}).setBorder(Qt::black);
    return page;
}

void TImplantReportAdvanced::setPageNumbers() {
    // Relies on each page having a page number item, which addPageWithHeader adds; a page made
    // without it would break this call.
    for (std::size_t i = 0; i < m_pages.size(); ++i)
        m_pages[i]
            ->getFirstItem(ReportItemPageNumber)
            ->setTextContent(tr("Page ") + QStringLiteral("%1/%2").arg(i + 1).arg(m_pages.size()));
}

TImplantReportItem& TImplantReportAdvanced::Title(TImplantReportPage& page, const QRectF& place,
                                                  const QString& text) const {
    return page.addItem(ReportItemText)
        .setPosition(place)
        .setFontSize(4.5 * baseFontSize)
        .setBold(true)
        .setBackground(Qt::transparent)
        .setTextColor(fontColor)
        .setAlignment(Qt::AlignLeft | Qt::AlignVCenter)
        .setTextContent(text);
}

// Paper and files.

Status TImplantReportAdvanced::Print(QPagedPaintDevice& device) const {
    const auto failed = [] { return Fail(Failure::Kind::Io, tr("Print to file failed. Please retry!").toStdString()); };
    QPainter painter;
    if (!painter.begin(&device)) return failed();
    for (const auto& page : m_pages) {
        // The device already stands on its first page when painting begins, so a new one is asked
        // for before each page but the first. Otherwise the file would open with a blank sheet.
        if (page != m_pages.front() && !device.newPage()) return failed();
        page->repaintAll(painter);
    }
    // Ending the painter finishes the output and can fail as well, so its result counts.
    return painter.end() ? Status() : failed();
}

// WritePdf supplies the device and calls back to Print, whose status tells it whether painting
// succeeded. The empty margins leave the whole sheet to the page layout.
Status TImplantReportAdvanced::SavePdf(const QString& path) const {
    return WritePdf(path, tr("Implant Report"), {QPageSize(QPageSize::A4), QPageLayout::Landscape, {}},
                    [this](QPagedPaintDevice& device) { return Print(device); });
}
