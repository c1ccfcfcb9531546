/*
 * Places items on a page and, for picture cells, decides which part of a picture is seen and how
 * large. Page lengths are tenths of a millimetre, while Center counts pixels of the picture;
 * PixelOnPage joins the two, and ToPage, Pan and ShownZoom build on it. Places are stored as parts
 * of the page size, so an entry also fits a page of another size. A cell doesn't own its picture
 * but points into the TImageList, which has to be filled before LoadFromXML looks the picture up
 * by name.
 */
#include "VexelView/reporteditor/pages/TPageItem.h"

#include <QCoreApplication>
#include <QPainter>
#include <algorithm>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/TImageList.h"

static QString tr(const char* text) {
    return QCoreApplication::translate("TPageItem", text);
}

void TPageItem::PaintFrame(QPainter& painter, const PageContext& page) const {
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(page.Look.Border, 2));
    painter.drawRect(Rect);
}

void TPageItem::PaintSize(QPainter& painter, const PageContext& page, const QString& more) const {
    if (page.For != PageContext::Use::Layout) return;
    painter.setFont(PageFont(page.Look, 0.8));
    painter.setPen(page.Look.Font);
    const QRectF inside = Rect.adjusted(10, 10, -10, -10);
    // A Rect of 1050 by 1000 reads as 105mm and 100mm.
    painter.drawText(inside, Qt::AlignLeft | Qt::AlignBottom,
                     tr("Width: ") + QString::number(qRound(Rect.width() / 10)) + "mm\n" + tr("Height: ") +
                         QString::number(qRound(Rect.height() / 10)) + "mm");
    painter.drawText(inside, Qt::AlignLeft | Qt::AlignTop | Qt::TextWordWrap, more);
}

// The edges are stored as parts of the page, under keys that say something else.
void TPageItem::SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool) const {
    // WIDTH and HEIGHT hold the right and bottom edges, not extents. LoadFromXML crosses the keys
    // in the same way, so both must change together. A left edge at 525 on a page 2100 wide is
    // written to TOP as 0.25.
    document.SetData(key + "::RECT::TOP", Rect.left() / page.width());
    document.SetData(key + "::RECT::LEFT", Rect.top() / page.height());
    document.SetData(key + "::RECT::WIDTH", Rect.right() / page.width());
    document.SetData(key + "::RECT::HEIGHT", Rect.bottom() / page.height());
}

void TPageItem::LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                            const TImageList*) {
    double left = 0.1, top = 0.1, right = 0.4, bottom = 0.3;
    document.GetData(key + "::RECT::TOP", left);
    document.GetData(key + "::RECT::LEFT", top);
    document.GetData(key + "::RECT::WIDTH", right);
    document.GetData(key + "::RECT::HEIGHT", bottom);
    // Edges stored in the wrong order are swapped here, so that width and height don't come out
    // negative.
    Rect =
        QRectF(QPointF(left * page.width(), top * page.height()), QPointF(right * page.width(), bottom * page.height()))
            .normalized();
}

// Pictures.

void ImageCell::Show(TListItem& image) {
    // The list holds its entries by unique_ptr, so this pointer outlives additions to the list,
    // but not the removal of the picture.
    Image = &image;
    Center = image.Focus;
}

void ImageCell::SetZoom(double percent) {
    Zoom = std::clamp(percent, 5., 1000.);
    FitZoom = false;
}

void ImageCell::SetFitZoom(bool on) {
    // ShownZoom reads FitZoom, so it has to be asked before the flag changes. The picture then
    // keeps its size on the page when fitting ends.
    if (!on) Zoom = ShownZoom();
    FitZoom = on;
    // Fitting shows the whole picture only while its middle lies in the middle of the cell.
    if (on && Image) Center = QRectF(Image->Picture.rect()).center();
}

// Tenths of a millimetre on the page for one pixel of the picture; Image must be set. A pixel of
// 0.4 mm takes 4 units at 100 % and 6 at 150 %. Without a scale, 100 % means the size that just
// fits.
double ImageCell::PixelOnPage() const {
    const QSizeF picture = Image->Picture.size();
    const double fit = std::min(Rect.width() / picture.width(), Rect.height() / picture.height());
    if (FitZoom) return fit;
    return (Image->HasScale() ? Image->PixelSize * 10 : fit) * Zoom / 100;
}

double ImageCell::ShownZoom() const {
    if (!Image || !FitZoom) return Zoom;
    // A picture of 200 x 150 pixels of 0.4 mm in a cell of 1000 x 1000 fits at 5 units a pixel;
    // its own size would be 4, so 125 % is shown.
    return Image->HasScale() ? PixelOnPage() / (Image->PixelSize * 10) * 100 : 100;
}

QTransform ImageCell::ToPage() const {
    const double scale = PixelOnPage();
    // QTransform products apply from left to right: Center goes to the origin, is scaled there,
    // and lands in the middle of the cell.
    return QTransform::fromTranslate(-Center.x(), -Center.y()) * QTransform::fromScale(scale, scale) *
           QTransform::fromTranslate(Rect.center().x(), Rect.center().y());
}

void ImageCell::Pan(const QPointF& onPage) {
    if (!Image) return;
    const QRectF picture(Image->Picture.rect());
    // The picture follows the drag, so Center goes the other way: at 6 units a pixel, a drag of
    // -100 moves it 16.7 pixels to the right. The clamp keeps Center within the picture.
    const QPointF moved = Center - onPage / PixelOnPage();
    Center = {std::clamp(moved.x(), 0., picture.width()), std::clamp(moved.y(), 0., picture.height())};
}

// Storage.

void ImageCell::SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const {
    TPageItem::SaveToXML(document, key, page, withReport);
    document.SetData(key + "::ZOOM", Zoom);
    document.SetData(key + "::FITZOOM", int(FitZoom));
    document.SetData(key + "::CONTENT_TYPE", ContentType);
    if (withReport) SaveContent(document, key);
}

void ImageCell::LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                            const TImageList* images) {
    TPageItem::LoadFromXML(document, key, page, images);
    int fit = 0;
    document.GetData(key + "::FITZOOM", fit);
    document.GetData(key + "::ZOOM", Zoom);
    document.GetData(key + "::CONTENT_TYPE", ContentType);
    // SetZoom brings a stored value into its range but also ends fitting, so the flag can be set
    // only afterwards.
    SetZoom(Zoom);
    FitZoom = fit == 1;
    if (images) LoadContent(document, key, *images);
}

void ImageCell::SaveContent(xVarororAzerudiDocument& document, const QString& key) const {
    const double centre[2] = {Center.x(), Center.y()};
    document.SetData(key + "::ZOOM", Zoom);
    document.SetData(key + "::FITZOOM", int(FitZoom));
    document.SetData(key + "::SHOW_OBJECTS", int(ShowObjects));
    document.SetData(key + "::XMLNAME", Image ? Image->XmlName : QString());
    document.SetVector(key + "::SHOWN_CENTER", centre, 2);
}

void ImageCell::LoadContent(const xVarororAzerudiDocument& document, const QString& key, const TImageList& images) {
    QString name;
    document.GetData(key + "::XMLNAME", name);
    // An unknown name leaves the cell empty, with its place and the zoom read so far.
    Image = images.LookupImageByXMLName(name);
    if (!Image) return;
    int fit = FitZoom, objects = 1;
    double centre[2] = {Image->Focus.x(), Image->Focus.y()};
    document.GetData(key + "::ZOOM", Zoom);
    document.GetData(key + "::FITZOOM", fit);
    document.GetData(key + "::SHOW_OBJECTS", objects);
    document.GetVector(key + "::SHOWN_CENTER", centre, 2);
    SetZoom(Zoom);
    FitZoom = fit == 1;
    ShowObjects = objects == 1;
    Center = {centre[0], centre[1]};
}
