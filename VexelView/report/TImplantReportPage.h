#pragma once

#include <QColor>
#include <QImage>
#include <QRectF>
#include <QString>
#include <memory>
#include <optional>
#include <vector>

class QPainter;

/// What an item is there for. It says nothing about how the item is drawn.
enum TImplantReportItemType {
    ReportItemLogo = 0,
    ReportItemDetailText = 2,
    ReportItemSchemeImage = 3,
    ReportItemTableCell = 5,
    ReportItemDetailImage = 10,
    ReportItemPageNumber = 12,
    ReportItemText = 13
};

/// One element of a report page: a text, a picture or a rule. Its place is in percent of the page, so that one layout
/// serves every paper and printer.
class TImplantReportItem {
public:
    explicit TImplantReportItem(TImplantReportItemType kind) : m_kind(kind) {}

    TImplantReportItem& setPosition(const QRectF& percent) { return m_place = percent, *this; }
    /// Text wins over an image. What is too long for its place is set smaller, and cut when that isn't enough.
    TImplantReportItem& setTextContent(const QString& text) { return m_text = text, *this; }
    TImplantReportItem& setImageContent(const QImage& image) { return m_image = image, *this; }
    TImplantReportItem& setFontSize(double points) { return m_fontSize = points, *this; }
    TImplantReportItem& setBold(bool on) { return m_bold = on, *this; }
    TImplantReportItem& setAlignment(int flags) { return m_alignment = flags, *this; }
    TImplantReportItem& setTextColor(const QColor& color) { return m_textColor = color, *this; }
    TImplantReportItem& setBackground(const QColor& color) { return m_background = color, *this; }
    TImplantReportItem& setBorder(const QColor& color) { return m_border = color, *this; }
    TImplantReportItem& setShaded(bool on) { return m_shaded = on, *this; }
    TImplantReportItem& setRounded(bool on) { return m_rounded = on, *this; }
    /// Marks a pixel of the item's own image.
    TImplantReportItem& setLittleCircle(const QPointF& pixel) { return m_circle = pixel, *this; }
    /// Points at a pixel of another item's image. The target lives as long as this item.
    TImplantReportItem& setArrow(const QPointF& pixel, const TImplantReportItem& target);

    TImplantReportItemType Kind() const { return m_kind; }
    const QRectF& Place() const { return m_place; }
    const QString& Text() const { return m_text; }

    /// `page`: its size in the painter's units.
    void drawSender(QPainter& painter, const QSizeF& page) const;

private:
    QRectF Pixels(const QSizeF& page) const;
    QRectF ImagePlace(const QSizeF& page) const;
    QPointF OnImage(const QPointF& pixel, const QSizeF& page) const;
    void DrawBody(QPainter& painter, const QRectF& box) const;
    void DrawText(QPainter& painter, const QRectF& box) const;
    void DrawArrow(QPainter& painter, const QSizeF& page) const;

    TImplantReportItemType m_kind;
    QRectF m_place;
    QString m_text;
    QImage m_image;
    double m_fontSize = 20;
    int m_alignment = Qt::AlignCenter;
    QColor m_textColor = Qt::black, m_background = Qt::white, m_border;
    bool m_bold = false, m_shaded = false, m_rounded = false;
    std::optional<QPointF> m_circle;
    const TImplantReportItem* m_target = nullptr;
    QPointF m_targetPixel;
};

/// A page of the report. Items are drawn in the order in which they were added.
class TImplantReportPage {
public:
    /// At this resolution the fixed lengths of items and the points of their type have their size.
    static constexpr int Dpi = 180;
    static QSizeF Size() { return QSizeF(297, 210) * (Dpi / 25.4); }

    TImplantReportItem& addItem(TImplantReportItemType kind);
    TImplantReportItem* getFirstItem(TImplantReportItemType kind) const;
    const std::vector<std::unique_ptr<TImplantReportItem>>& Items() const { return m_items; }

    /// Over the whole device, as large as the page's shape allows.
    void repaintAll(QPainter& painter) const;

private:
    std::vector<std::unique_ptr<TImplantReportItem>> m_items;
};
