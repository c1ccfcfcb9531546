// Reports and templates in documents.
#include <algorithm>
#include <cmath>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/Report.h"

// SaveLook and LoadLook both walk these tables, so an entry added here is written and read.
// Renaming a key makes documents that hold the old one fall back to the current value.
static constexpr std::pair<const char*, QColor PageLook::*> Colours[] = {
    {"BACKGROUND_COLOR", &PageLook::Background}, {"BORDER_COLOR", &PageLook::Border}, {"FONT_COLOR", &PageLook::Font},
    {"SCOUT_COLOR", &PageLook::Scout},           {"2D_COLOR", &PageLook::Color2D},    {"3D_COLOR", &PageLook::Color3D}};
static constexpr std::pair<const char*, int PageLook::*> Numbers[] = {
    {"FONT_SIZE", &PageLook::FontSize}, {"GRID_SIZE", &PageLook::GridSize}, {"SCOUT_DENSITY", &PageLook::ScoutDensity}};
static constexpr std::pair<const char*, bool PageLook::*> Switches[] = {{"SHOW_IMAGE_INFO", &PageLook::ShowImageInfo},
                                                                        {"SHOW_2D", &PageLook::ShowObjects},
                                                                        {"SHOW_3D", &PageLook::Show3DObjects}};

// Look and size belong to the report, so each page gets the same values. LoadFromXML reads those
// of page 0 only.
void Report::SaveLook(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "WIDTH_MM", PageSize.width());  // tenths, whatever the key says
    document.SetData(prefix + "HEIGHT_MM", PageSize.height());
    // An inch has 254 tenths of a millimetre: a width of 2100 at 300 dpi gives about 2480 pixels.
    // LoadLook doesn't read the two RES values; it needs only size and dpi.
    document.SetData(prefix + "WIDTH_RES", PageSize.width() / 254 * Dpi);
    document.SetData(prefix + "HEIGHT_RES", PageSize.height() / 254 * Dpi);
    document.SetData(prefix + "DPI", Dpi);
    for (const auto& [key, colour] : Colours) document.SetData(prefix + key, (Look.*colour).name());
    for (const auto& [key, number] : Numbers) document.SetData(prefix + key, Look.*number);
    for (const auto& [key, on] : Switches) document.SetData(prefix + key, int(Look.*on));
}

void Report::LoadLook(const xVarororAzerudiDocument& document, const QString& prefix) {
    double width = 0, height = 0;
    int dpi = 0;
    document.GetData(prefix + "WIDTH_MM", width);
    document.GetData(prefix + "HEIGHT_MM", height);
    document.GetData(prefix + "DPI", dpi);
    // Accepts 20 mm to 2 m. Both sides must pass, else PageSize stays as it was; a missing key
    // leaves 0, which fails.
    const auto sound = [](double length) { return length >= 200 && length <= 20000; };
    if (sound(width) && sound(height)) PageSize = {width, height};
    if (dpi >= 50 && dpi <= 1200) Dpi = dpi;
    for (const auto& [key, colour] : Colours) {
        QString name;
        if (document.GetData(prefix + key, name) == 0 && QColor::isValidColor(name)) Look.*colour = QColor(name);
    }
    // Only 1 to 99 is taken. A GridSize of zero would make PlaceImage divide by zero.
    for (const auto& [key, number] : Numbers)
        if (int value = 0; document.GetData(prefix + key, value) == 0 && value > 0 && value < 100) Look.*number = value;
    // A missing key leaves the switch alone; a value other than 1 turns it off.
    for (const auto& [key, on] : Switches)
        if (int value = 1; document.GetData(prefix + key, value) == 0) Look.*on = value == 1;
}

void Report::SaveToXML(xVarororAzerudiDocument& document, bool withReport) const {
    if (withReport) {
        Images.SaveToXML(document);
        Header.SaveToXML(document);
    }
    // Counts the pages written, not their places in Pages. A template leaves out AutoCreated
    // pages, and the numbers must still have no gap, since loading stops at the first missing
    // page.
    int pages = 0;
    for (const TPageData& page : Pages) {
        if (page.AutoCreated && !withReport) continue;
        const QString prefix = QStringLiteral("PAGE_%1::").arg(pages);
        SaveLook(document, prefix);
        document.SetData(prefix + "AUTOCREATED", int(page.AutoCreated));
        int items = 0;
        for (const auto& item : page.Items) {
            // ITEM_ numbers count only the page's own items. Header and logo are written once,
            // with the first page, under keys of their own.
            if (!item->IsShared())
                item->SaveToXML(document, prefix + QStringLiteral("ITEM_%1").arg(items++), PageSize, withReport);
            else if (pages == 0)
                item->SaveToXML(document, item->Type == PageItemType::Header ? "HEADER" : "LOGO", PageSize, withReport);
        }
        document.SetData(prefix + "ITEM_COUNT", items);
        ++pages;
    }
    document.SetData("PAGES", pages);
}

/// More than a page has room for; a damaged count may be any.
static constexpr int MostItems = 10'000;

// The order matters. Pictures are read first because the items receive the list when they load,
// and the look comes next because they also receive PageSize. Header and logo follow before other
// pages are added, so that AddPage can pass them on.
void Report::LoadFromXML(const xVarororAzerudiDocument& document, bool withReport) {
    Clear();
    if (withReport) {
        Images.ClearAll();
        Images.ReadXML(document);
        Header.LoadFromXML(document);
    }
    LoadLook(document, "PAGE_0::");
    const auto load = [&](TPageItem* item, const QString& key) {
        item->LoadFromXML(document, key, PageSize, withReport ? &Images : nullptr);
    };
    // Clear left no header or logo, so AddItem can't return null here.
    if (document.TagExists("HEADER")) load(AddItem(0, PageItemType::Header), "HEADER");
    if (document.TagExists("LOGO")) load(AddItem(0, PageItemType::Logo), "LOGO");
    int pages = 1;
    document.GetData("PAGES", pages);
    for (int page = 0; page < pages; ++page) {
        const QString prefix = QStringLiteral("PAGE_%1::").arg(page);
        if (page > 0 && !document.TagExists(prefix.chopped(2))) break;  // damaged: the count is too high
        int items = 0, created = 0;
        document.GetData(prefix + "ITEM_COUNT", items);
        document.GetData(prefix + "AUTOCREATED", created);
        if (page > 0 && created == 1 && !withReport) continue;
        // Clear has already made page 0. When a template skips AutoCreated pages, `last` falls
        // behind `page`: if page 1 is skipped, page 2 lands at index 1.
        if (page > 0) AddPage(int(Pages.size()) - 1);
        const int last = int(Pages.size()) - 1;
        Pages.back().AutoCreated = page > 0 && created == 1;
        for (int i = 0; i < std::min(items, MostItems); ++i) {
            const QString key = prefix + QStringLiteral("ITEM_%1").arg(i);
            if (!document.TagExists(key)) continue;
            QString type;
            document.GetData(key + "::TYPE", type);
            // A missing or unknown TYPE becomes a picture cell.
            load(AddItem(last, type == "COMMENT"         ? PageItemType::Comment
                               : type == "CROSS_SECTION" ? PageItemType::CrossSection
                                                         : PageItemType::Image),
                 key);
        }
    }
}
