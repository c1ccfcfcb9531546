#pragma once

#include <QRectF>
#include <QString>
#include <QTransform>
#include <memory>
#include <vector>

#include "VexelView/reporteditor/pages/PageLook.h"

class ImageCell;
class QPainter;
class TImageList;
class xVarororAzerudiDocument;
struct HeaderData;
struct TListItem;

enum class PageItemType { Image, Header, CrossSection, Comment, Logo };

/// What an item knows of the page on which it is drawn.
struct PageContext {
    const PageLook& Look;
    const HeaderData& Header;
    int Number = 0, Count = 1;
    enum class Use { Screen, Layout, Paper } For = Use::Paper;  ///< Layout: while a template is edited
    std::vector<const TListItem*> Shown = {};                   ///< the pictures on all pages
};

/// A rectangle on a page, and what it shows.
class TPageItem {
public:
    explicit TPageItem(PageItemType type) : Type(type) {}
    virtual ~TPageItem() = default;
    TPageItem(const TPageItem&) = delete;

    const PageItemType Type;
    QRectF Rect;

    /// One object serves all pages.
    bool IsShared() const { return Type == PageItemType::Header || Type == PageItemType::Logo; }
    virtual void Paint(QPainter& painter, const PageContext& page) const = 0;
    virtual std::vector<ImageCell*> Cells() { return {}; }

    /// `key` ends without "::". A template holds no pictures: `images` is null when it is read.
    virtual void SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const;
    virtual void LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                             const TImageList* images);

protected:
    void PaintFrame(QPainter& painter, const PageContext& page) const;
    /// Its size, while the template is edited.
    void PaintSize(QPainter& painter, const PageContext& page, const QString& more = {}) const;
};

/// Shows a part of a picture: at 100 % the patient's own size on paper.
class ImageCell : public TPageItem {
public:
    ImageCell() : TPageItem(PageItemType::Image) {}

    QString ContentType;  ///< which pictures find their place here by themselves
    TListItem* Image = nullptr;
    double Zoom = 100;  ///< percent
    bool FitZoom = false;
    bool ShowObjects = true;
    QPointF Center;        ///< the pixel in the middle
    bool InStack = false;  ///< of a grid of sections

    void Show(TListItem& image);
    void Clear() { Image = nullptr; }
    void SetZoom(double percent);
    void SetFitZoom(bool on);
    /// What is seen: of a picture without a scale nobody can say how large it is.
    double ShownZoom() const;
    QTransform ToPage() const;  ///< from pixels of the picture
    void Pan(const QPointF& onPage);

    void Paint(QPainter& painter, const PageContext& page) const override;
    std::vector<ImageCell*> Cells() override { return {this}; }
    void SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const override;
    void LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                     const TImageList* images) override;
    void SaveContent(xVarororAzerudiDocument& document, const QString& key) const;
    void LoadContent(const xVarororAzerudiDocument& document, const QString& key, const TImageList& images);

private:
    double PixelOnPage() const;
    void PaintPicture(QPainter& painter) const;
    void PaintTexts(QPainter& painter, const PageContext& page) const;
    void PaintRuler(QPainter& painter, const PageContext& page) const;
    void PaintScouts(QPainter& painter, const PageContext& page) const;
    void PaintOutdated(QPainter& painter, const PageContext& page) const;
    void PaintEmpty(QPainter& painter, const PageContext& page) const;
};
