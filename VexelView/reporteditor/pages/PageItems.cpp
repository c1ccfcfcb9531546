/*
 * Paints, stores and loads the items of a page: the header, the logo, comments and grids of
 * sections. They paint in page units, with Rect as their place, and PageContext says whether hints
 * and sizes may appear or only what belongs on paper. Storing goes through the base class first
 * and then adds the item's own keys below the same prefix. A grid owns its cells and passes
 * painting and picture content on to them.
 */
#include "VexelView/reporteditor/pages/PageItems.h"

#include <QAbstractTextDocumentLayout>
#include <QBuffer>
#include <QCoreApplication>
#include <QPainter>
#include <QTextDocument>
#include <QTextFrame>
#include <algorithm>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/HeaderData.h"
#include "VexelView/reporteditor/pages/TImageList.h"

static QString tr(const char* text) {
    return QCoreApplication::translate("THeaderItem", text);
}

void THeaderItem::Paint(QPainter& painter, const PageContext& page) const {
    painter.save();
    painter.setClipRect(Rect, Qt::IntersectClip);
    painter.setFont(PageFont(page.Look));
    painter.setPen(page.Look.Font);
    const double line = QFontMetricsF(painter.font()).height() * 1.1;
    const QRectF inside = Rect.adjusted(20, 14, -20, -10);
    // The left column takes 60% of the width and the right one the rest. Each shrinks from the top
    // as lines are written, so its top is always where the next line goes.
    QRectF left = inside, right = inside;
    left.setWidth(inside.width() * 0.6);
    right.setLeft(left.right());
    painter.drawText(right, Qt::AlignRight | Qt::AlignTop,
                     tr("Page ") + QString::number(page.Number + 1) + tr(" of ") + QString::number(page.Count));
    // The page number has used the first line at the right, so the study fields there start one
    // line lower.
    right.setTop(right.top() + line);
    for (std::size_t i = 0; i < HeaderData::Fields.size(); ++i) {
        const HeaderData::Field& field = HeaderData::Fields[i];
        const QString& text = page.Header.*field.Text;
        // A field that is empty or switched off takes no line; those after it move up.
        if (text.isEmpty() || !page.Header.Visible[i]) continue;
        // A reference, so that setTop below moves the column itself and not a copy.
        QRectF& place = i < 4 ? left : right;
        const QString shown =
            QFontMetricsF(painter.font()).elidedText(tr(field.Label) + text, Qt::ElideRight, place.width());
        painter.drawText(place, i < 4 ? Qt::AlignLeft : Qt::AlignRight, shown);
        place.setTop(place.top() + line);
    }
    painter.restore();
    PaintFrame(painter, page);
}

// The logo.

void TLogoItem::Paint(QPainter& painter, const PageContext& page) const {
    if (!Logo.isNull()) {
        // The largest size that fits without distortion, placed at the top left: a square logo in
        // a space of 400 by 200 becomes 200 by 200.
        const QSizeF size = QSizeF(Logo.size()).scaled(Rect.size(), Qt::KeepAspectRatio);
        painter.setRenderHint(QPainter::SmoothPixmapTransform);
        // The size in device pixels. A logo with more pixels than that is smoothly shrunk
        // beforehand; a smaller one is left for the painter to enlarge.
        const QSize pixels = (size * painter.deviceTransform().m11()).toSize().expandedTo({1, 1});
        const bool smaller = pixels.width() < Logo.width();
        painter.drawImage(QRectF(Rect.topLeft(), size),
                          smaller ? Logo.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : Logo);
    }
    if (page.For == PageContext::Use::Paper) return;
    if (Logo.isNull() && page.For == PageContext::Use::Screen) {
        painter.setFont(PageFont(page.Look, 0.8));
        painter.setPen(page.Look.Font);
        painter.drawText(Rect, Qt::AlignCenter | Qt::TextWordWrap, QCoreApplication::translate("TLogoItem", "Logo"));
    }
    PaintSize(painter, page);
    PaintFrame(painter, page);
}

void TLogoItem::SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page, bool withReport) const {
    TPageItem::SaveToXML(document, key, page, withReport);
    document.SetData(key + "::TYPE", "LOGO");
    // The picture is encoded as PNG in memory. Without a logo, or when encoding fails, no
    // LOGO_DATA is written.
    QByteArray bytes;
    QBuffer buffer(&bytes);
    if (!Logo.isNull() && buffer.open(QIODevice::WriteOnly) && Logo.save(&buffer, "PNG"))
        document.SetData(key + "::LOGO_DATA", bytes.constData(), bytes.size());
}

void TLogoItem::LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                            const TImageList* images) {
    TPageItem::LoadFromXML(document, key, page, images);
    document.GetImage(key + "::LOGO_DATA", &Logo);
}

// Comments.

/// Its points are those of the paper: a pixel of this one is a tenth of a millimetre.
static QImage& Paper() {
    // Only the resolution matters, so one pixel is enough. It is static because the layouts keep a
    // pointer to it. At 10 dots per millimetre, or 254 per inch, 12 points come to about 42 units,
    // which is 4.2 mm on every device.
    static QImage paper = [] {
        QImage image(1, 1, QImage::Format_RGB32);
        image.setDotsPerMeterX(10000);
        image.setDotsPerMeterY(10000);
        return image;
    }();
    return paper;
}

void TCommentItem::Paint(QPainter& painter, const PageContext& page) const {
    if (Html.isEmpty() && page.For == PageContext::Use::Paper) return;
    painter.save();
    painter.setClipRect(Rect, Qt::IntersectClip);
    if (Html.isEmpty() && page.For == PageContext::Use::Screen) {
        painter.setFont(PageFont(page.Look, 0.8));
        painter.setPen(QColor(page.Look.Font.red(), page.Look.Font.green(), page.Look.Font.blue(), 130));
        painter.drawText(Rect, Qt::AlignCenter | Qt::TextWordWrap,
                         QCoreApplication::translate("TCommentItem", "Double-click to write a comment"));
    } else {
        // Without this paint device the text would be measured at some screen's resolution and
        // wrap differently there than on paper. In layout use an empty comment comes here too and
        // draws nothing, leaving just size and frame.
        QTextDocument text;
        text.documentLayout()->setPaintDevice(&Paper());
        QFont font("Roboto");
        font.setPointSizeF(page.Look.Points());
        text.setDefaultFont(font);
        text.setDocumentMargin(20);
        text.setHtml(Html);
        text.setTextWidth(Rect.width());
        painter.translate(Rect.topLeft());
        // The palette colours only text that has no colour of its own in the HTML. The clip starts
        // at zero because the painter has already been moved to the item's corner.
        QAbstractTextDocumentLayout::PaintContext look;
        look.palette.setColor(QPalette::Text, page.Look.Font);
        look.clip = QRectF({}, Rect.size());
        text.documentLayout()->draw(&painter, look);
    }
    painter.restore();
    PaintSize(painter, page);
    PaintFrame(painter, page);
}

void TCommentItem::SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                             bool withReport) const {
    TPageItem::SaveToXML(document, key, page, withReport);
    document.SetData(key + "::TYPE", "COMMENT");
    document.SetData(key + "::COMMENT_TEXT", Html);
}

void TCommentItem::LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                               const TImageList* images) {
    TPageItem::LoadFromXML(document, key, page, images);
    document.GetData(key + "::COMMENT_TEXT", Html);
}

// Grids.

void TCrossSection::SetGrid(int rows, int columns) {
    // The limits guarantee at least one cell, on which front() and the divisions in LayOut depend.
    m_rows = std::clamp(rows, 1, 100);
    m_columns = std::clamp(columns, 1, 100);
    // Cells with pictures move to the front in their old order, so shrinking drops empty cells
    // first. From 6 cells with 3 pictures, a grid of 2 by 2 keeps all three, while 1 by 2 loses
    // the third. Pointers to dropped cells become invalid.
    std::stable_partition(m_cells.begin(), m_cells.end(), [](const auto& cell) { return cell->Image; });
    m_cells.resize(std::size_t(m_rows) * std::size_t(m_columns));
    for (auto& cell : m_cells) {
        if (cell) continue;
        cell = std::make_unique<ImageCell>();
        cell->InStack = true;
        // New cells follow the first one, so that a growing grid keeps one zoom.
        cell->Zoom = m_cells.front() ? m_cells.front()->Zoom : 100;
    }
    LayOut();
}

// Fills row by row: with 3 columns, cell 4 stands in row 1, column 1, counted from 0. The cells
// hold page positions, so this must run again whenever Rect or the grid changes.
void TCrossSection::LayOut() {
    const double width = Rect.width() / m_columns, height = Rect.height() / m_rows;
    for (std::size_t i = 0; i < m_cells.size(); ++i) {
        const int row = int(i) / m_columns, column = int(i) % m_columns;
        m_cells[i]->Rect = {Rect.left() + column * width, Rect.top() + row * height, width, height};
    }
}

void TCrossSection::Paint(QPainter& painter, const PageContext& page) const {
    for (const auto& cell : m_cells) cell->Paint(painter, page);
    PaintSize(painter, page, QCoreApplication::translate("TCrossSection", "Cross Section"));
}

// The grid keeps ownership; the pointers last only until SetGrid removes a cell.
std::vector<ImageCell*> TCrossSection::Cells() {
    std::vector<ImageCell*> cells;
    for (const auto& cell : m_cells) cells.push_back(cell.get());
    return cells;
}

void TCrossSection::SaveToXML(xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                              bool withReport) const {
    TPageItem::SaveToXML(document, key, page, withReport);
    document.SetData(key + "::TYPE", "CROSS_SECTION");
    document.SetData(key + "::ROWS", m_rows);
    document.SetData(key + "::COLUMNS", m_columns);
    // One zoom stands for the whole grid, since loading gives the same to every cell.
    document.SetData(key + "::ZOOM", m_cells.front()->Zoom);
    // A template ends here: it keeps the shape of the grid but none of its pictures.
    if (!withReport) return;
    document.SetData(key + "::IMAGEREFS", int(m_cells.size()));
    for (std::size_t i = 0; i < m_cells.size(); ++i)
        m_cells[i]->SaveContent(document, key + QStringLiteral("::IMAGES::IMAGE_%1").arg(i));
}

void TCrossSection::LoadFromXML(const xVarororAzerudiDocument& document, const QString& key, QSizeF page,
                                const TImageList* images) {
    TPageItem::LoadFromXML(document, key, page, images);
    int rows = 1, columns = 1;
    double zoom = 100;
    document.GetData(key + "::ROWS", rows);
    document.GetData(key + "::COLUMNS", columns);
    document.GetData(key + "::ZOOM", zoom);
    // Makes the cells that the loop fills, and lays them out in Rect, so the base class has to be
    // loaded before it.
    SetGrid(rows, columns);
    for (std::size_t i = 0; i < m_cells.size(); ++i) {
        m_cells[i]->SetZoom(zoom);
        // Without an image list the cells stay empty. The index in the key is the cell's place in
        // the grid, as when saving.
        if (images) m_cells[i]->LoadContent(document, key + QStringLiteral("::IMAGES::IMAGE_%1").arg(i), *images);
    }
}
