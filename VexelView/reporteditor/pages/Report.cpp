/*
 * Arranges, fills and paints the pages of a report. Header and logo are single objects that the
 * pages hold together, while other items belong to one page. AddItem finds a place for a new item
 * through LowestHeader and FindRoom. AutoPopulate puts pictures into empty cells and hands stacks
 * to FillSections, which may erase and add pages behind the current one. Cells point at pictures
 * in Images without owning them, so a picture has to leave the cells before it leaves the list.
 */
#include "VexelView/reporteditor/pages/Report.h"

#include <QPainter>
#include <algorithm>

// Pages and items.

std::shared_ptr<TPageItem> Report::FindShared(PageItemType type) const {
    // The first page is enough to search, because AddItem puts a shared item on each page and
    // AddPage passes it on.
    for (const auto& item : Pages.front().Items)
        if (item->Type == type) return item;
    return {};
}

// The new page gets the same header and logo objects, not copies. The returned reference holds
// only until Pages changes again.
TPageData& Report::AddPage(int after) {
    TPageData page;
    for (const PageItemType type : {PageItemType::Header, PageItemType::Logo})
        if (auto item = FindShared(type)) page.Items.push_back(item);
    return *Pages.insert(Pages.begin() + after + 1, std::move(page));
}

void Report::RemovePage(int page) {
    if (Pages.size() < 2) return;
    Pages.erase(Pages.begin() + page);
    Pages.front().AutoCreated = false;  // a template needs one
}

void Report::Clear() {
    Pages.assign(1, {});
}

/// Below header and logo.
double Report::LowestHeader(int page) const {
    // Without shared items the content starts at 100. A header that ends at 350 moves it to 400.
    double bottom = 100;
    for (const auto& item : Pages[std::size_t(page)].Items)
        if (item->IsShared()) bottom = std::max(bottom, item->Rect.bottom() + 50);
    return bottom;
}

// Tries the wanted place, then moves straight down from below the header in steps of 50. With a
// top of 400 and a height of 600 on a page of 2970, the last try is at 2300. If nothing is free
// the item keeps the wanted place and overlaps.
QRectF Report::FindRoom(int page, QRectF rect) const {
    const auto taken = [&](const QRectF& place) {
        return std::ranges::any_of(Pages[std::size_t(page)].Items,
                                   [&](const auto& item) { return item->Rect.intersects(place); });
    };
    if (!taken(rect)) return rect;
    QRectF place = rect;
    for (double top = LowestHeader(page); top + rect.height() <= PageSize.height() - 50; top += 50) {
        place.moveTop(top);
        if (!taken(place)) return place;
    }
    return rect;
}

// `direction` is 1 or -1. With `layout`, going forward from page 0 past two AutoCreated pages
// gives page 3.
int Report::PageBeside(int page, int direction, bool layout) const {
    const int count = int(Pages.size());
    for (int next = page + direction; next >= 0 && next < count; next += direction)
        if (!layout || !Pages[std::size_t(next)].AutoCreated) return next;
    return page;
}

TPageItem* Report::AddItem(int page, PageItemType type) {
    std::shared_ptr<TPageItem> item;
    const double width = PageSize.width(), height = PageSize.height(), top = LowestHeader(page);
    const auto place = [&](auto made, const QRectF& rect) {
        made->Rect = rect;
        item = std::move(made);
    };
    switch (type) {
        case PageItemType::Header:
            place(std::make_shared<THeaderItem>(), FindRoom(page, {100, top, width - 200, 250}));
            break;
        case PageItemType::Logo:
            place(std::make_shared<TLogoItem>(), FindRoom(page, {width - 600, top, 500, 200}));
            break;
        case PageItemType::Comment:
            place(std::make_shared<TCommentItem>(), FindRoom(page, {100, height - 500, width - 200, 400}));
            break;
        case PageItemType::CrossSection: {
            auto grid = std::make_shared<TCrossSection>();
            grid->Rect = FindRoom(page, {100, top, 900, 900});
            // The constructor made the cells before the grid had this rectangle, so they must be
            // placed now.
            grid->LayOut();
            item = std::move(grid);
            break;
        }
        default:
            place(std::make_shared<ImageCell>(), FindRoom(page, {100, top, 600, 600}));
    }
    if (!item->IsShared()) {
        Pages[std::size_t(page)].Items.push_back(item);
        return item.get();
    }
    // A second header or logo is refused, and the object made above is freed on return. Otherwise
    // the pages all get the same pointer.
    if (FindShared(type)) return nullptr;
    for (TPageData& each : Pages) each.Items.push_back(item);
    return item.get();
}

void Report::RemoveItem(int page, const TPageItem& item) {
    const auto same = [&item](const auto& one) { return one.get() == &item; };
    if (!item.IsShared()) return (void)std::erase_if(Pages[std::size_t(page)].Items, same);
    const auto kept = FindShared(item.Type);  // while the pages let go of it
    for (TPageData& each : Pages) std::erase_if(each.Items, same);
}

// Pictures.

ImageCell& Report::PlaceImage(int page, TListItem& image, const QPointF& middle) {
    auto cell = std::make_shared<ImageCell>();
    const QSizeF picture = image.Picture.size(), most(PageSize.width() - 200, 900);
    // PixelSize is in millimetres, so 500 pixels of 0.2 mm make 1000 units, which are then cut to
    // 900. The cuts treat each side on its own, so the cell may lose the picture's proportions.
    QSizeF size = image.HasScale() ? picture * (image.PixelSize * 10) : picture.scaled(900, 900, Qt::KeepAspectRatio);
    if (!image.IsPanorama()) size = size.boundedTo({900, 900});
    size = size.boundedTo(most);
    cell->Rect = QRectF({}, size);
    const double grid = Look.Grid();
    const auto snapped = [grid](double at, double room) {
        // With a grid of 50, 130 becomes 150. The limits come after the rounding, so a cell at the
        // far edge may lie off the grid but not off the page.
        return std::max(0., std::min(qRound(at / grid) * grid, room));
    };
    cell->Rect.moveTo(snapped(middle.x() - size.width() / 2, PageSize.width() - size.width()),
                      snapped(middle.y() - size.height() / 2, PageSize.height() - size.height()));
    cell->Show(image);
    cell->FitZoom = !image.HasScale();
    Pages[std::size_t(page)].Items.push_back(cell);
    return *cell;
}

int Report::FillSections(int page, TCrossSection& grid, const std::vector<TListItem*>& sections, bool morePages) {
    // Drops the AutoCreated pages directly behind this one, up to the first page of another kind.
    // Without this, filling again would pile up pages.
    const auto first = Pages.begin() + page + 1;
    Pages.erase(first, std::find_if(first, Pages.end(), [](const TPageData& one) { return !one.AutoCreated; }));
    std::vector<ImageCell*> cells = grid.Cells();
    const QSizeF cell = cells.front()->Rect.size();
    double zoom = cells.front()->Zoom;
    if (!sections.empty() && sections.front()->HasScale() && zoom == 100) {
        const QSizeF picture = QSizeF(sections.front()->Picture.size()) * (sections.front()->PixelSize * 10);
        const double fit = std::min(cell.width() / picture.width(), cell.height() / picture.height());
        // Only an untouched zoom of 100 is changed. For a cell of 450 and a picture of 800, `fit`
        // is 0.5625 and the zoom becomes 55: rounding down to a multiple of 5 keeps the whole
        // slice in view.
        if (fit < 0.7) zoom = std::max(10., std::floor(fit * 20) * 5);  // of whole slices one would see the middle only
    }
    const double top = LowestHeader(page);
    // Cells of 475 by 450 below a top of 400 give 4 columns and 5 rows on a page of 2100 by 2970.
    const int columns = std::max(1, int((PageSize.width() - 200) / cell.width()));
    const int rows = std::max(1, int((PageSize.height() - top - 100) / cell.height()));
    for (int last = page; morePages && cells.size() < sections.size(); ++last) {
        // With 4 columns and 5 rows, 22 remaining sections take a full page of 20 cells and then
        // one row of 4 on the next.
        const int rest = int(sections.size() - cells.size());
        TPageData& more = AddPage(last);
        more.AutoCreated = true;
        auto next = std::make_shared<TCrossSection>(std::min(rows, (rest + columns - 1) / columns), columns);
        const QSizeF size(columns * cell.width(), next->Rows() * cell.height());
        next->Rect = {QPointF((PageSize.width() - size.width()) / 2, top), size};
        next->LayOut();
        for (ImageCell* const one : next->Cells()) cells.push_back(one);
        more.Items.push_back(next);
    }
    // Cells beyond the last section are cleared too, so nothing of an earlier filling stays.
    for (std::size_t i = 0; i < cells.size(); ++i) {
        cells[i]->Clear();
        cells[i]->SetZoom(zoom);
        if (i < sections.size()) cells[i]->Show(*sections[i]);
    }
    return std::max(0, int(sections.size()) - int(cells.size()));
}

std::vector<ImageCell*> Report::Cells() const {
    std::vector<ImageCell*> cells;
    for (const TPageData& page : Pages)
        for (const auto& item : page.Items)
            for (ImageCell* const cell : item->Cells()) cells.push_back(cell);
    return cells;
}

bool Report::IsShown(const TListItem& image) const {
    return std::ranges::any_of(Cells(), [&](const ImageCell* cell) { return cell->Image == &image; });
}

void Report::AutoPopulate() {
    // Single cells come first. IsShown is asked anew for each candidate, so a picture that has
    // just been placed isn't taken twice.
    for (ImageCell* const cell : Cells()) {
        if (cell->Image || cell->InStack || cell->ContentType.isEmpty()) continue;
        for (const auto& image : Images.Items()) {
            const QString type = image->FilterType == "SCT" ? QStringLiteral("SCOUT") : image->ImageType;
            if (image->Stack || type != cell->ContentType || IsShown(*image)) continue;
            cell->Show(*image);
            if (!image->HasScale()) cell->SetFitZoom(true);
            break;
        }
    }
    for (std::size_t page = 0; page < Pages.size(); ++page) {
        // FillSections erases and inserts pages, so the loop goes by index and over a copy of the
        // items; iterators into Pages would not survive it.
        for (const auto& item : std::vector(Pages[page].Items)) {
            const auto grid = std::dynamic_pointer_cast<TCrossSection>(item);
            if (!grid || std::ranges::any_of(grid->Cells(), [](const ImageCell* cell) { return cell->Image; }))
                continue;
            for (const auto& image : Images.Items()) {
                if (!image->Stack || !image->Selected || IsShown(*image)) continue;
                std::vector<TListItem*> stack = Images.StackOf(*image);
                // Slices that aren't selected are left out. One stack fills one grid, and the next
                // empty grid takes the next stack.
                std::erase_if(stack, [](const TListItem* one) { return !one->Selected; });
                FillSections(int(page), *grid, stack, true);
                break;
            }
        }
    }
}

// Cells hold plain pointers, so they are cleared before the list deletes the picture. `image` is
// gone afterwards.
void Report::RemoveImage(const TListItem& image) {
    for (ImageCell* const cell : Cells())
        if (cell->Image == &image) cell->Clear();
    Images.Remove(image);
}

// Drawing.

void Report::Paint(QPainter& painter, int page, PageContext::Use use) const {
    const QRectF paper({}, PageSize);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing);
    painter.fillRect(paper, Look.Background);
    PageContext context{Look, Header, page, int(Pages.size()), use};
    // Collects what is shown anywhere in the report, not just on this page, in the order of the
    // list.
    for (const auto& image : Images.Items())
        if (IsShown(*image)) context.Shown.push_back(image.get());
    for (const auto& item : Pages[std::size_t(page)].Items) item->Paint(painter, context);
}
