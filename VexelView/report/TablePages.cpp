#include <array>

#include "VexelView/items/TItem3D.h"
#include "VexelView/report/TImplantReportAdvanced.h"

using namespace page;

namespace {

constexpr double RowHeight = 10.5, HeaderHeight = 7.5;
constexpr std::array<double, 8> Widths{20, 35, 37, 33, 33, 33, 33, 45};

QString WithCode(const QString& text, const QString& code) {
    return code.isEmpty() ? text : text + "\n[" + code + "]";
}

const QColor Clear(0xd5, 0xe6, 0xa9), Near(0xf3, 0xd9, 0x8b), Hit(0xe5, 0x7b, 0x85);

}  // namespace

void TImplantReportAdvanced::addImplantTableHeader(ReportCanvas& canvas, double top) const {
    const QString titles[] = {tr("Position"), tr("Manufacturer"),  tr("Model"),  tr("Size"),
                              tr("Abutment"), tr("Abutment size"), tr("Sleeve"), tr("Collision warnings")};
    canvas.Fill({Left, top, Width, HeaderHeight}, Accent);
    double x = Left;
    for (std::size_t i = 0; i < Widths.size(); x += Widths[i++])
        canvas.Text({x + 1.5, top, Widths[i] - 3, HeaderHeight}, titles[i],
                    {8, true, Qt::white, Qt::AlignLeft | Qt::AlignVCenter});
}

void TImplantReportAdvanced::addImplantTableLine(ReportCanvas& canvas, double top, int row) const {
    const TImplantReportImplantData& implant = m_plan.implants[std::size_t(row)];
    const std::pair<int, QString> messages[] = {{_ZONE_COLLISION, tr("Implant too near to another implant")},
                                                {_IMPLANT_COLLISION, tr("Collision with implant")},
                                                {_SLEEVE_COLLISION, tr("Collision between sleeves")},
                                                {_NERVE_COLLISION, tr("Implant too near to the nerve")},
                                                {_ANATOMY_COLLISION, tr("Sleeve collision with anatomy")}};
    QStringList warnings;
    QColor mark = Clear;
    for (const auto& [bit, text] : messages) {
        if (!(implant.collisionStatus & bit)) continue;
        warnings << text;
        mark = bit == _ZONE_COLLISION ? Near : Hit;
    }
    if (warnings.isEmpty()) warnings << tr("No collision");

    const QString cells[] = {implant.number + (implant.otherNumber.isEmpty() ? "" : "\n" + implant.otherNumber),
                             implant.manufacturer,
                             implant.model,
                             WithCode(implant.size, implant.sellingCode),
                             implant.abutmentModel,
                             WithCode(implant.abutmentName, implant.abutmentSellingCode),
                             implant.sleeve + (implant.sleeve.isEmpty() ? "" : "\n" + implant.sleeveTopHeight),
                             warnings.join('\n')};
    if (row % 2 == 0) canvas.Fill({Left, top, Width, RowHeight}, Shade);
    canvas.Fill({Left + Width - Widths.back(), top + 0.4, Widths.back(), RowHeight - 0.8}, mark);
    double x = Left;
    for (std::size_t i = 0; i < Widths.size(); x += Widths[i++])
        canvas.Text({x + 1.5, top + 0.6, Widths[i] - 3, RowHeight - 1.2}, cells[i],
                    {8.5, i == 0, Ink, Qt::AlignLeft | Qt::AlignVCenter});
    canvas.Line({Left, top + RowHeight}, {Left + Width, top + RowHeight}, Edge);
}

void TImplantReportAdvanced::createMainTablePages() {
    constexpr double tableTop = 104;
    const int count = int(m_plan.implants.size());
    const auto fitting = [](double top) { return int((Bottom - top - HeaderHeight) / RowHeight); };
    const auto rows = [this](ReportCanvas& canvas, double top, int first, int last) {
        addImplantTableHeader(canvas, top);
        for (int i = first; i < last; ++i) addImplantTableLine(canvas, top + HeaderHeight + (i - first) * RowHeight, i);
    };
    int next = std::min(count, fitting(tableTop));
    m_pages.push_back([=, this](ReportCanvas& canvas) {
        canvas.Picture({Left, Top, 190, 66}, m_plan.panorama);
        const QRectF notes(Left + 195, Top, Width - 195, 66);
        canvas.Fill(notes, Shade);
        canvas.Text(notes.adjusted(3, 2.5, -3, 0), tr("Notes: "), {9, true, Accent});
        canvas.Text(notes.adjusted(3, 8, -3, -2), m_answers.notes, {8.5, false, Ink});
        canvas.Text({Left, tableTop - 9, Width, 8}, tr("Planning scheme: Implants"),
                    {13, true, Ink, Qt::AlignLeft | Qt::AlignVCenter});
        rows(canvas, tableTop, 0, next);
    });
    while (next < count) {
        const int first = next;
        next = std::min(count, first + fitting(Top));
        m_pages.push_back([=](ReportCanvas& canvas) { rows(canvas, Top, first, next); });
    }
}
