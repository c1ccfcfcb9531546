#pragma once

#include <QImage>

#include "VexelView/reporteditor/pages/TPageItem.h"

/// Patient, study and the page's number.
class THeaderItem : public TPageItem {
public:
    THeaderItem() : TPageItem(PageItemType::Header) {}
    void Paint(QPainter& painter, const PageContext& page) const override;
};

/// The clinic's picture, as large as there is room for.
class TLogoItem : public TPageItem {
public:
    TLogoItem() : TPageItem(PageItemType::Logo) {}
    QImage Logo;
    void Paint(QPainter& painter, const PageContext& page) const override;
    void SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const override;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                     const TImageList* images) override;
};

/// Text that the user formatted, in its true size.
class TCommentItem : public TPageItem {
public:
    TCommentItem() : TPageItem(PageItemType::Comment) {}
    QString Html;
    void Paint(QPainter& painter, const PageContext& page) const override;
    void SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const override;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                     const TImageList* images) override;
};

/// A grid of sections. They are zoomed and moved together.
class TCrossSection : public TPageItem {
public:
    TCrossSection() : TPageItem(PageItemType::CrossSection) { SetGrid(2, 2); }
    TCrossSection(int rows, int columns) : TPageItem(PageItemType::CrossSection) { SetGrid(rows, columns); }

    int Rows() const { return m_rows; }
    int Columns() const { return m_columns; }
    /// The pictures move up in their order.
    void SetGrid(int rows, int columns);
    void LayOut();  ///< places the cells in the rectangle

    void Paint(QPainter& painter, const PageContext& page) const override;
    std::vector<ImageCell*> Cells() override;
    void SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const override;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                     const TImageList* images) override;

private:
    int m_rows = 0, m_columns = 0;
    std::vector<std::unique_ptr<ImageCell>> m_cells;  // row by row
};
