/*
 * Builds one page without pictures, replacing the places that AddItem finds with fixed rectangles.
 * The cells' ContentType lets AutoPopulate fill them later.
 */
#include "VexelView/reporteditor/pages/Report.h"

Report StandardReport() {
    Report report;
    report.AddItem(0, PageItemType::Header)->Rect = {100, 100, 1400, 250};
    report.AddItem(0, PageItemType::Logo)->Rect = {1550, 100, 450, 250};
    const auto picture = [&](const char* type, const QRectF& place, bool fits) {
        // AddItem makes an ImageCell for this type, so the cast holds; the same goes for the grid
        // below.
        auto* const cell = static_cast<ImageCell*>(report.AddItem(0, PageItemType::Image));
        cell->Rect = place;
        cell->ContentType = type;
        cell->FitZoom = fits;
    };
    picture("CPR", {100, 400, 1900, 600}, false);
    picture("AXIAL", {100, 1050, 930, 900}, false);
    picture("3D", {1070, 1050, 930, 900}, true);
    auto* const grid = static_cast<TCrossSection*>(report.AddItem(0, PageItemType::CrossSection));
    grid->Rect = {100, 2000, 1900, 450};
    grid->SetGrid(1, 4);
    report.AddItem(0, PageItemType::Comment)->Rect = {100, 2500, 1900, 370};
    return report;
}
