/*
 * Builds the rows of the implant and pin tables, and the pages that hold the main implant table. A
 * table line takes its warning text and colour from ConflictsOf, has Cells add a row of items to
 * the page, and then restyles the items it gets back. createMainTablePages moves down the page in
 * percent of its height, and begins a new page with a table header of its own when the next row
 * would stand too low.
 */
#include <algorithm>
#include <array>

#include "VexelView/items/TItem3D.h"
#include "VexelView/items/WhatIsChecked.h"
#include "VexelView/report/TImplantReportAdvanced.h"

namespace {

// Percent of the page height. The difference of 0.26 is the gap between two rows.
constexpr double RowStep = 6.8, RowHeight = 6.54;
const QColor HeaderShade(200, 218, 225), EvenShade(240, 241, 241), OddShade(230, 231, 232), Clear(213, 230, 169),
    Warning(229, 123, 133), Unchecked(250, 214, 120);

// The code goes in brackets on a line of its own; without a code there are no empty brackets.
QString WithCode(const QString& text, const QString& code) {
    return code.isEmpty() ? text : text + "\n[" + code + "]";
}

struct Conflicts {
    QString Text;
    QColor Mark;
};
// Turns the status bits and the nerve flags into the text and colour of one cell. All findings are
// listed, but there is one colour for them together.
Conflicts ConflictsOf(const TImplantReportImplantData& implant) {
    const int status = implant.collisionStatus;
    // Outside the class its tr() isn't at hand, so the context is named here to find the same
    // translations.
    const auto tr = [](const char* text) { return QCoreApplication::translate("TImplantReportAdvanced", text); };
    // The order matters: the last bit found sets the colour. The zone stands first, so its dark
    // yellow stays when it is alone, while zone and nerve together give two messages and the
    // warning colour.
    const std::pair<int, QString> messages[] = {{_ZONE_COLLISION, tr("Implant too near\nto another implant")},
                                                {_IMPLANT_COLLISION, tr("Collision with implant")},
                                                {_SLEEVE_COLLISION, tr("Collision between sleeves")},
                                                {_NERVE_COLLISION, tr("Implant too near\nto the nerve")},
                                                {_ANATOMY_COLLISION, tr("Sleeve collision with\nanatomy")},
                                                {_OUTSIDE_IMAGES, tr("Outside the images")}};
    QStringList found;
    QColor mark = Clear;
    for (const auto& [bit, text] : messages) {
        if (!(status & bit)) continue;
        found << text;
        mark = bit == _ZONE_COLLISION ? QColor(Qt::darkYellow) : Warning;
    }
    if (!implant.nerveChecked) {
        found << (implant.nerveProposed ? tr("Nerve not confirmed") : tr("Nerve not checked"));
        // A collision that was found outranks a missing check and keeps its colour, though the
        // text tells of both.
        if (mark == Clear) mark = Unchecked;
    }
    // The good news carries its limits with it, so that a clear cell isn't read as a check of
    // roots and bone.
    return {found.isEmpty() ? tr("No collision") + '\n' + tr("Roots and bone\nnot checked") : found.join('\n'), mark};
}

/// Cells side by side. They start at the same place for all tables.
template <std::size_t N>
std::array<TImplantReportItem*, N> Cells(TImplantReportPage& page, const std::array<QString, N>& texts, double top,
                                         double step, double height, double font, const QColor& shade) {
    // The page owns the items; these pointers just let the caller restyle single cells. With eight
    // columns of 11.25 the last one runs from 84.25 to 95.25 percent, as 0.25 of each step is left
    // as a gap.
    std::array<TImplantReportItem*, N> cells;
    for (std::size_t i = 0; i < N; ++i)
        cells[i] = &page.addItem(ReportItemTableCell)
                        .setPosition({5.5 + step * double(i), top, step - 0.25, height})
                        .setFontSize(font)
                        .setBackground(shade)
                        .setBorder(Qt::white)
                        .setAlignment(Qt::AlignCenter | Qt::TextWordWrap)
                        .setTextContent(texts[i]);
    return cells;
}

}  // namespace

void TImplantReportAdvanced::addImplantTableHeader(TImplantReportPage& page, double top, bool sleeveTopHeight) const {
    Cells<8>(page,
             {tr("Position"), tr("Manufacturer"), tr("Model"), tr("Size"), tr("Abutment"), tr("Abutment size"),
              tr("Sleeve"), sleeveTopHeight ? tr("Sleeve top height") : tr("Collision warnings")},
             top, 11.25, RowStep, 2 * baseFontSize, HeaderShade);
}

// The last column shows either the sleeve top height or the warnings, and has to be called with
// the same choice as the header above it. A missing height leaves the cell empty instead of a bare
// unit.
void TImplantReportAdvanced::addImplantTableLine(TImplantReportPage& page, int row,
                                                 const TImplantReportImplantData& implant, double top,
                                                 bool sleeveTopHeight) const {
    const Conflicts conflicts = ConflictsOf(implant);
    const auto cells = Cells<8>(
        page,
        {implant.number, implant.manufacturer, implant.model, WithCode(implant.size, implant.implantSellingCode),
         implant.abutmentModel, WithCode(implant.abutmentName, implant.abutmentSellingCode),
         WithCode(implant.sleeve, implant.sleeveSellingCode),
         !sleeveTopHeight                    ? conflicts.Text
         : implant.sleeveTopHeight.isEmpty() ? QString()
                                             : implant.sleeveTopHeight + " mm"},
        top, 11.25, RowHeight, 1.8 * baseFontSize, row % 2 ? OddShade : EvenShade);
    for (TImplantReportItem* const cell : cells) cell->setTextColor(fontColor).setBold(true);
    // Comes after Cells, as it replaces the row's shade in this one cell.
    cells[7]->setBackground(sleeveTopHeight ? EvenShade : conflicts.Mark);
}

void TImplantReportAdvanced::addPinTableHeader(TImplantReportPage& page, double top) const {
    Cells<6>(page,
             {tr("Position"), tr("Manufacturer"), tr("Model"), tr("Size"), tr("Sleeve"), tr("Collision warnings")}, top,
             6.9, RowStep, 2 * baseFontSize, HeaderShade);
}

// Takes no row number: pin lines all have the same shade, apart from the warning cell.
void TImplantReportAdvanced::addPinTableLine(TImplantReportPage& page, const TImplantReportImplantData& pin,
                                             double top) const {
    const Conflicts conflicts = ConflictsOf(pin);
    const auto cells = Cells<6>(page, {pin.number, pin.manufacturer, pin.model, pin.size, pin.sleeve, conflicts.Text},
                                top, 6.9, RowHeight, 1.8 * baseFontSize, EvenShade);
    for (TImplantReportItem* const cell : cells) cell->setTextColor(fontColor).setBold(true);
    cells[5]->setBackground(conflicts.Mark);
}

void TImplantReportAdvanced::TellWhatIsChecked(TImplantReportPage& page) const {
    // A pointer to the flag serves as the test for both lists. An empty list passes, so a plan
    // without pins depends on its implants alone; a single unchecked item makes the answer false.
    const auto traced = &TImplantReportImplantData::nerveChecked;
    page.addItem(ReportItemText)
        .setPosition({5.2, 10.6, 70, 2.6})
        .setFontSize(1.7 * baseFontSize)
        .setTextColor(fontColor)
        .setAlignment(Qt::AlignLeft | Qt::AlignVCenter)
        .setTextContent(WhatIsChecked(std::ranges::all_of(implants, traced) && std::ranges::all_of(pins, traced)));
}

// The layout's names don't tell what stands there: "AXIAL" takes the CPR picture, "SCOUT" the
// notes, "SAGITTAL" the title, and "CORONAL" gives the height at which the table starts. Without
// implants the page still comes, with a header and no rows.
void TImplantReportAdvanced::createMainTablePages() {
    TImplantReportPage* page = &addPageWithHeader();
    TellWhatIsChecked(*page);
    page->addItem(ReportItemSchemeImage).setPosition(findItemInXML(1, "AXIAL")).setImageContent(Picture("CPR_IMAGE"));
    page->addItem(ReportItemText)
        .setPosition(findItemInXML(1, "SCOUT"))
        .setBorder(Qt::black)
        .setFontSize(2.3 * baseFontSize)
        .setAlignment(Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap)
        .setTextContent(tr("Notes: ") + "\n" + Setting("PlanningOverview"));
    Title(*page, findItemInXML(1, "SAGITTAL"), tr("Planning scheme: Implants"));

    // A row that starts here ends at 88 percent.
    constexpr double lowest = 81.46;  // for a row above the foot of the page
    double top = findItemInXML(1, "CORONAL").y();
    addImplantTableHeader(*page, top, false);
    top += RowStep + 0.3;
    int row = 0;
    for (const TImplantReportImplantData& implant : implants) {
        // Tested before a row is added, so no page is opened that stays without rows. A further
        // page has its rows from 27 to 81.4, which makes nine.
        if (top > lowest) {
            page = &addPageWithHeader();
            TellWhatIsChecked(*page);
            addImplantTableHeader(*page, 19, false);
            top = 27;
            // The shades start anew below each header.
            row = 0;
        }
        addImplantTableLine(*page, row++, implant, top, false);
        top += RowStep;
    }
}
