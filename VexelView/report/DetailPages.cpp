// The pages that show where each implant and pin stands.
#include <algorithm>

#include "VexelView/items/TItem3D.h"
#include "VexelView/report/TImplantReportAdvanced.h"
#include "foundation/settings/xIni.h"

// Lays out up to four items per page around one scheme picture; an empty list makes no page. The
// flag `pins` hides the member list of that name here, so the items must come from the parameter.
// With `text` the boxes hold words, otherwise a cross section.
void TImplantReportAdvanced::createPlanningSchemePages(const std::vector<const TImplantReportImplantData*>& items,
                                                       bool pins, bool text) {
    constexpr double labelHeight = 3.4;
    const double font = 2.3 * baseFontSize;
    for (std::size_t first = 0; first < items.size(); first += 4) {
        TImplantReportPage& page = addPageWithHeader();
        // The first item of a page picks the picture for all four, so items that share a page need
        // the same oppositeScheme.
        const QString scheme = pins                           ? "PLANNING_SCHEME::IMAGE_PIN"
                               : items[first]->oppositeScheme ? "PLANNING_SCHEME::IMAGE_OPPOSITE"
                                                              : "PLANNING_SCHEME::IMAGE";
        // Kept by reference because the arrows of the boxes point into it, so it must stay valid
        // while more items are added to the page.
        const TImplantReportItem& picture =
            page.addItem(ReportItemDetailImage).setPosition(findItemInXML(2, "AXIAL")).setImageContent(Picture(scheme));
        Title(page, findItemInXML(2, "CPR"), pins ? tr("Planning scheme: Pins") : tr("Planning scheme: Implants"));
        TellWhatIsChecked(page);
        // The boxes of either side stand beside their half of the picture, in its order.
        const std::size_t count = std::min<std::size_t>(items.size() - first, 4), left = (count + 1) / 2;
        std::vector<const TImplantReportImplantData*> shown(items.begin() + long(first),
                                                            items.begin() + long(first + count));
        const auto higher = [](auto* a, auto* b) { return a->schemePosition.y() < b->schemePosition.y(); };
        // Each side is sorted by itself, smallest y first. The side comes from the order of the
        // incoming list and not from the x position, so that list must already have the left half
        // first.
        std::sort(shown.begin(), shown.begin() + long(left), higher);
        std::sort(shown.begin() + long(left), shown.end(), higher);
        const char* const corners[] = {"SCOUT", "CORONAL", "SAGITTAL", "3D"};
        for (std::size_t i = 0; i < count; ++i) {
            const TImplantReportImplantData& item = *shown[i];
            // The first two corners serve the left side, the last two the right. With two items
            // left is 1, so i = 1 gives 2 + 1 - 1 = 2, "SAGITTAL", and "CORONAL" stays empty.
            const QRectF place = findItemInXML(2, corners[i < left ? i : 2 + i - left]);
            TImplantReportItem& box = page.addItem(ReportItemSchemeImage)
                                          .setPosition(place.adjusted(0, labelHeight, 0, 0))
                                          .setBorder(Qt::lightGray)
                                          .setArrow(item.schemePosition, picture);
            if (text) {
                box.setFontSize(font)
                    .setTextColor(fontColor)
                    .setAlignment(Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap)
                    .setTextContent(tr("Manufacturer: ") + item.manufacturer + "\n\n" + tr("Model: ") + item.model +
                                    "\n\n" + tr("Size: ") + item.size + "\n\n" + tr("Abutment: ") + item.abutmentModel +
                                    "\n\n" + tr("Abt. size: ") + item.abutmentName);
            } else {
                // Implants have three sections, numbered 0 to 2, and the middle one is shown; pins
                // have a single one without a number.
                box.setImageContent(Picture(item.keyPrefix + (pins ? "CROSS_SECTION" : "CROSS_SECTION_1")));
            }
            // Any status bit other than these two counts as a conflict. It is tested first, so a
            // conflict shows red even when the nerve was checked; green needs both no conflict and
            // a checked nerve, and yellow is left for an unchecked one.
            constexpr int conflicts = ~(_NO_COLLISION | _SLEEVE_CHANGED);
            page.addItem(ReportItemSchemeImage)
                .setPosition({place.x(), place.y(), place.width(), labelHeight})
                .setFontSize(font)
                .setBackground(item.collisionStatus & conflicts ? QColor(229, 123, 133)
                               : item.nerveChecked              ? QColor(213, 230, 169)
                                                                : QColor(250, 214, 120))
                .setTextContent((pins ? tr("Pin name: ") : tr("Implant number: ")) + item.number);
        }
    }
}

void TImplantReportAdvanced::createImplantDetailsPages() {
    // These start values apply when the settings hold no entry: density is shown, measured outside
    // the implant.
    int inside = 0, density = 1;
    m_settings.GetData("ShowDensityBoneMapInside", inside);
    m_settings.GetData("ShowBoneDensity", density);
    const QString title = inside ? tr("Bone density inside the implant volume")
                                 : tr("Bone density outside the implant volume") + " (" +
                                       QString::number(ReadFloatSetting("BoneDensity", "thickness", 2)) + " mm " +
                                       tr("thickness") + ")";
    for (const TImplantReportImplantData& implant : implants) {
        TImplantReportPage& page = addPageWithHeader();
        const auto picture = [&](const QRectF& place, const char* key) -> TImplantReportItem& {
            return page.addItem(ReportItemDetailImage)
                .setPosition(place)
                .setImageContent(Picture(implant.keyPrefix + key));
        };
        const QRectF screenshot = findItemInXML(3, "SCOUT").translated(2, 0), graph = findItemInXML(3, "CORONAL");
        QRectF notes = findItemInXML(3, "SAGITTAL");
        if (density) {
            page.addItem(ReportItemDetailImage)
                .setPosition(graph.translated(0, 1.5))
                .setImageContent(inside ? implant.densityGraphInside : implant.densityGraphOutside);
            page.addItem(ReportItemDetailText)
                .setPosition({graph.x(), graph.y() - 0.5, graph.width(), 2.4})
                .setFontSize(1.8 * baseFontSize)
                .setTextContent(title);
        } else {
            // Without a graph its room goes to the notes. setLeft moves only the left edge, so the
            // box grows to 1.1 beside the screenshot, whose shift by 2 is already included.
            notes.setLeft(screenshot.right() + 1.1);
        }
        QImage preview;
        const QString name = implant.keyPrefix + "NAME";
        QString key;
        // The report's name entry is the key under which the settings keep this implant's
        // screenshot and notes, so both lookups must come after it.
        m_report.GetData(name, key);
        m_settings.GetImage("ImplantScreenshot::" + key, &preview);
        page.addItem(ReportItemDetailImage).setPosition(screenshot).setImageContent(preview);
        page.addItem(ReportItemDetailText)
            .setPosition(notes)
            .setFontSize(2.3 * baseFontSize)
            .setBorder(Qt::lightGray)
            .setAlignment(Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap)
            .setTextContent(tr("Notes: ") + "\n" + Setting("ImplantNotes::" + key));
        TImplantReportItem& view = picture(findItemInXML(3, "3D"), "3D_VIEW");
        double at[3];
        // Zero means that the vector was read. `at` has no start values, so it may be used only in
        // that case; the third coordinate isn't needed on a flat picture.
        if (m_report.GetVector(implant.keyPrefix + "3D_VIEW_IMPLANT_POSITION", at, 3) == 0)
            view.setLittleCircle({at[0], at[1]});
        picture(findItemInXML(3, "SCREEN_CAPTURE"), "TANGENT_VIEW");
        Title(page, findItemInXML(3, "CROSS_SECTION"), implant.number).setFontSize(6 * baseFontSize);
        const QRectF sections = findItemInXML(3, "CPR");
        for (int i = 0; i < 3; ++i) {
            const double width = sections.width() / 3;
            // Each picture is a full third wide and the gaps of 0.1 come on top, so the row ends
            // 0.2 beyond its slot: for a width of 30 they start at 0, 10.1 and 20.2. The temporary
            // key string lives until the call ends, which is long enough because the lambda uses
            // it at once.
            picture({sections.x() + i * (width + 0.1), sections.y(), width, sections.height()},
                    ("CROSS_SECTION_" + std::to_string(i)).c_str());
        }
        const double top = findItemInXML(3, "AXIAL").y();
        addImplantTableHeader(page, top, true);
        addImplantTableLine(page, 0, implant, top + 7.1, true);
    }
}

// Puts three pins on a page, one below the other. Index 0 opens the first page, so `page` is never
// null when used, and without pins no page is made.
void TImplantReportAdvanced::createPinDetailsPages() {
    TImplantReportPage* page = nullptr;
    for (std::size_t i = 0; i < pins.size(); ++i) {
        if (i % 3 == 0) {
            page = &addPageWithHeader();
            Title(*page, {5, 4.5, 20, 7}, tr("Pins"));
            TellWhatIsChecked(*page);
        }
        const TImplantReportImplantData& pin = pins[i];
        const auto picture = [&](const char* slot, const char* key) -> TImplantReportItem& {
            const QRectF place = findItemInXML(4, slot);
            return page->addItem(ReportItemDetailImage)
                .setPosition(place.translated(0, 1.1 * place.height() * double(i % 3)))
                .setImageContent(Picture(pin.keyPrefix + key));
        };
        TImplantReportItem& view = picture("SCOUT", "3D_VIEW");
        double at[3];
        if (m_report.GetVector(pin.keyPrefix + "3D_VIEW_PIN_POSITION", at, 3) == 0)
            view.setLittleCircle({at[0], at[1]});
        picture("CORONAL", "AXIAL");
        picture("SAGITTAL", "CROSS_SECTION");
        // Place already contains the row's shift, so header and line follow their pin without
        // adding it again. The line sits 7 below the header.
        addPinTableHeader(*page, view.Place().y() + 2.5);
        addPinTableLine(*page, pin, view.Place().y() + 9.5);
    }
}
