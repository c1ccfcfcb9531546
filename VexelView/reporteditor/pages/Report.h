#pragma once

#include <QSizeF>
#include <memory>
#include <vector>

#include "VexelView/reporteditor/pages/HeaderData.h"
#include "VexelView/reporteditor/pages/PageItems.h"
#include "VexelView/reporteditor/pages/TImageList.h"

/// A page: its items, the topmost last.
struct TPageData {
    std::vector<std::shared_ptr<TPageItem>> Items;
    bool AutoCreated = false;  ///< for sections that had no room on the page before it; templates go without
};

/// A custom report: pictures, and the pages that show them. Its templates are reports without pictures.
class Report {
public:
    Report() : Pages(1) {}

    TImageList Images;
    HeaderData Header;
    PageLook Look;
    std::vector<TPageData> Pages;  ///< at least one
    QSizeF PageSize{2100, 2970};
    int Dpi = 300;  ///< of pages that become pictures

    // Pages and what is on them.
    TPageData& AddPage(int after);
    /// The last one stays, empty.
    void RemovePage(int page);
    /// The next or previous page that a template would have too; the same one at the ends.
    int PageBeside(int page, int direction, bool layout) const;
    /// Null: the report has its header or logo already.
    TPageItem* AddItem(int page, PageItemType type);
    void RemoveItem(int page, const TPageItem& item);
    void Clear();  ///< one empty page; the pictures stay

    // Pictures and their places.
    /// A new cell around `middle`, in the patient's own size where the page has room for it.
    ImageCell& PlaceImage(int page, TListItem& image, const QPointF& middle);
    /// The sections take the grid's cells, and pages behind this one when `morePages` is set and they need them.
    /// Returns how many found no place.
    int FillSections(int page, TCrossSection& grid, const std::vector<TListItem*>& sections, bool morePages);
    /// Empty cells take what was made for them.
    void AutoPopulate();
    /// Takes the picture off all pages, and out of the list.
    void RemoveImage(const TListItem& image);
    std::vector<ImageCell*> Cells() const;
    bool IsShown(const TListItem& image) const;

    /// In tenths of a millimetre from the page's corner.
    void Paint(QPainter& painter, int page, PageContext::Use use) const;

    // Storage.
    void SaveToXML(xVarororAzerudiDocument& document, bool withReport) const;
    /// With `withReport` everything is replaced, else the pages.
    void LoadFromXML(const xVarororAzerudiDocument& document, bool withReport);

private:
    std::shared_ptr<TPageItem> FindShared(PageItemType type) const;
    double LowestHeader(int page) const;
    /// Moves a new item away from what is on the page, where there is room.
    QRectF FindRoom(int page, QRectF rect) const;
    void SaveLook(xVarororAzerudiDocument& document, const QString& prefix) const;
    void LoadLook(const xVarororAzerudiDocument& document, const QString& prefix);
};

/// What the program offers before the user has made templates of his own.
Report StandardReport();
