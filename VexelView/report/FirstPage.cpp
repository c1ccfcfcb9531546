/*
 * Lays out the first page of the implant report: a title, three blocks of labelled text and four
 * pictures with captions. Places come from the XML layout and are percentages of the page. The
 * blocks are built from members and settings, measured at falling font sizes until they fit, and
 * then written with the same measure, so that the heights behind the choice are the heights drawn.
 * The pictures come last and use nothing that the blocks have worked out.
 */
#include <QFontMetricsF>
#include <cmath>

#include "VexelView/report/TImplantReportAdvanced.h"

namespace {

constexpr double kLabel = 15.5;  // percent of the page's width

// A heading with its pairs of label and value. Place is in percent of the page, as kLabel is, so
// widths must be turned into pixels before a text can be measured.
struct Block {
    QRectF Place;
    QString Heading;
    std::vector<std::pair<QString, QString>> Lines;

    /// Percent of the page's height that a line takes. Long texts are broken.
    double HeightOf(const std::pair<QString, QString>& line, double fontSize) const {
        QFont font("Roboto");
        // Points become pixels at 96 to the inch: a size of 23 gives 30.67, rounded to 31.
        font.setPixelSize(int(std::lround(fontSize * 96 / 72)));
        const QFontMetricsF letters(font);
        const QSizeF page = TImplantReportPage::Size();
        const auto height = [&](const QString& text, double width) {
            // The cell is measured 14 pixels narrower than it is, so the result errs towards more
            // lines, not fewer.
            const QRectF room(0, 0, width / 100 * page.width() - 14, page.height());
            // An empty text is measured as a dash, so that it has the height of one row instead of
            // none.
            return letters.boundingRect(room, Qt::TextWordWrap, text.isEmpty() ? "-" : text).height();
        };
        const double tallest = std::max(height(line.first, kLabel), height(line.second, Place.width() - kLabel));
        // On a page 800 pixels high, a taller cell of 34 gives (34 + 6) / 800 * 100 = 5 percent.
        return (tallest + 6) / page.height() * 100;
    }
    double Height(double fontSize) const {
        double height = 0;
        for (const auto& line : Lines) height += HeightOf(line, fontSize);
        return height;
    }
};

}  // namespace

void TImplantReportAdvanced::createFirstPage() {
    TImplantReportPage& page = addPageWithHeader();
    const double font = baseFontSize;
    const QRectF patient = findItemInXML(0, "3D"), exam = findItemInXML(0, "CPR"),
                 planning = findItemInXML(0, "SCREEN_CAPTURE");
    Title(page, {patient.x(), patient.y() - 15.5, patient.width() + 6, 7}, tr("Implant Report"));

    // Here -1 stands for no answer: if GetData leaves it, the value stays blank instead of reading
    // as No. ImplantReportDialog::Settings stores 1 for yes and 0 for no.
    const auto yes = [&](const char* key) {
        int answer = -1;
        m_settings.GetData(key, answer);
        return answer < 0 ? QString() : answer ? tr("Yes") : tr("No");
    };
    const Block blocks[] = {{patient,
                             tr("Patient Information"),
                             {{tr("Name: "), patientName},
                              {tr("Date of birth: "), dateOfBirth},
                              {tr("Clinician: "), Setting("DoctorName")},
                              {tr("Drug therapies: "), Setting("DrugTherapy")},
                              {tr("General health status: "), Setting("GeneralHealth")}}},
                            {exam,
                             tr("Exam Information"),
                             {{tr("Exam Date: "), Setting("ExamDate")},
                              {tr("Images: "), Setting("NumberOfImages")},
                              {tr("Slice thickness: "), Setting("SliceThickness")},
                              {tr("Description: "), Setting("Description")},
                              {tr("Project name: "), projectName},
                              {tr("Last modified: "), Setting("LastModified")}}},
                            {planning,
                             tr("Planning Information"),
                             {{tr("Implants type: "), Setting("ImplantType")},
                              {tr("Number of implants: "), Setting("NoOfImplants")},
                              {tr("Immediate loading: "), immediateLoadingText},
                              {tr("Type of guide: "), Setting("TypeOfGuide")},
                              {tr("Type of fixation: "), Setting("TypeOfFixation")},
                              {tr("Flapless surgery: "), yes("IsFlaplessSurgery")},
                              {tr("Bone regeneration: "), boneRegenerationText},
                              {tr("Add Sinus Graft/Lift: "), yes("IsSinusGraft")},
                              {tr("Add Nasal Graft/Lift: "), yes("IsNasalGraft")}}}};
    // One size for all, in which the fullest block has room.
    constexpr double top = 3.5;
    // At a base size of 10 this starts at 23 and falls by 0.5. The loop ends once the size is 10
    // or less, whether or not the blocks fit, so a start of 13.8 can end at 9.8.
    double size = 2.3 * font;
    // Holds size by reference, so that the loop below measures with the reduced value at each
    // turn. The strip for the heading is taken off the height first.
    const auto fits = [&](const Block& block) { return block.Height(size) <= block.Place.height() - top; };
    while (size > 10 && !std::all_of(std::begin(blocks), std::end(blocks), fits)) size -= 0.5;
    for (const Block& block : blocks) {
        const QRectF& place = block.Place;
        page.addItem(ReportItemText)
            .setPosition({place.x(), place.y() - 1, place.width(), 4})
            .setFontSize(3 * font)
            .setTextColor(fontColor)
            .setAlignment(Qt::AlignLeft)
            .setTextContent(block.Heading);
        // With a place at 20, the heading covers 19 to 23 and the first line starts at 23.5.
        double y = place.y() + top;
        for (const auto& line : block.Lines) {
            // Label and value share the taller height, so the next line starts below both,
            // whichever of them wraps.
            const double height = block.HeightOf(line, size);
            // Hands back the item so that the label can be given its colour afterwards; the value
            // is written without one.
            const auto write = [&](const QRectF& at, const QString& text) -> TImplantReportItem& {
                return page.addItem(ReportItemText)
                    .setPosition(at)
                    .setFontSize(size)
                    .setAlignment(Qt::AlignLeft | Qt::TextWordWrap)
                    .setTextContent(text);
            };
            write({place.x(), y, kLabel, height}, line.first).setTextColor(fontColor);
            write({place.x() + kLabel, y, place.width() - kLabel, height}, line.second);
            y += height;
        }
    }

    // The slot says where in the layout a picture goes, the key which picture it is. They don't
    // match by name: AXIAL holds the frontal view.
    const std::tuple<const char*, const char*, QString> views[] = {{"AXIAL", "FRONTAL", tr("Frontal view")},
                                                                   {"SCOUT", "OCCUSAL", tr("Occlusal view")},
                                                                   {"CORONAL", "LEFT", tr("Left view")},
                                                                   {"SAGITTAL", "RIGHT", tr("Right view")}};
    for (const auto& [slot, key, caption] : views) {
        // The caption is placed from the shifted rectangle, so it moves down by 4 percent together
        // with its picture.
        const QRectF place = findItemInXML(0, slot).translated(0, 4);
        page.addItem(ReportItemText)
            .setPosition({place.x(), place.bottom() + 0.3, place.width(), 2.6})
            .setFontSize(1.85 * font)
            .setAlignment(Qt::AlignRight)
            .setTextContent(caption);
        page.addItem(ReportItemText)
            .setPosition(place)
            .setBackground(Qt::black)
            .setBorder(Qt::black)
            .setImageContent(Picture(key));
    }
}
