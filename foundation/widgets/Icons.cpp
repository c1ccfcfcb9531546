/*
 * Draws pictures by name as white shapes and colours them afterwards. Render() picks the source:
 * an existing file is read and scaled, while other names go through the icon table to Draw(),
 * which paints a font glyph or an SVG fragment. Tinted() then replaces the white and keeps the
 * transparency. PictureEngine puts these steps behind QIcon and runs them on demand, so size, mode
 * and theme colour are settled at paint time; IconPixmap() and IconFile() run them once for a
 * fixed colour.
 */
#include "foundation/widgets/Icons.h"

#include <QDebug>
#include <QFileInfo>
#include <QGuiApplication>
#include <QIconEngine>
#include <QImageReader>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QRegularExpression>
#include <QSet>
#include <QSvgRenderer>
#include <QTemporaryDir>

#include "foundation/widgets/IconTable.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

const IconEntry& Neutral() {
    static const IconEntry entry = {0, R"(<rect x="8" y="8" width="16" height="16" rx="3"/>)", {32, 32}};
    return entry;
}

void DrawGlyph(QPainter& painter, uint code, QRectF box) {
    QFont font("Material Design Icons");
    font.setPixelSize(std::max(1, qRound(box.height())));
    const QRawFont raw = QRawFont::fromFont(font);
    const auto glyphs = raw.glyphIndexesForString(QString(QChar(code)));
    // Index 0 is the font's mark for a missing character, so an unknown code leaves the image
    // transparent.
    if (glyphs.isEmpty() || glyphs[0] == 0) return;
    // Centres the span from ascent to descent, not the ink of the glyph. In a box 32 high with
    // ascent 26 and descent 4, leading is 1 and the baseline lies 27 below the top.
    const qreal leading = (box.height() - raw.ascent() - raw.descent()) / 2;
    const qreal side = (box.width() - raw.advancesForGlyphIndexes(glyphs).value(0).x()) / 2;
    painter.fillPath(raw.pathForGlyph(glyphs[0]).translated(box.x() + side, box.y() + leading + raw.ascent()),
                     Qt::white);
}

void DrawSvg(QPainter& painter, const IconEntry& entry, QRectF box) {
    // The drawing is filled in last, so a "%1" inside it isn't taken for a placeholder.
    QSvgRenderer renderer(
        QString(R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 %1 %2"><g fill="none" stroke="#fff"
                               stroke-width="2" stroke-linecap="round" stroke-linejoin="round">%3</g></svg>)")
            .arg(entry.size.width())
            .arg(entry.size.height())
            .arg(QString::fromUtf8(entry.drawing))
            .toUtf8());
    renderer.render(&painter, box);
}

/// White on transparent; `size` is in device pixels.
QImage Draw(const IconEntry& entry, QSize size) {
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    // The largest box of the entry's proportions that fits, centred: a 32x32 entry asked for at
    // 64x32 covers x from 16 to 48.
    QRectF box(QPointF(), QSizeF(entry.size).scaled(size, Qt::KeepAspectRatio));
    box.moveCenter(QRectF(image.rect()).center());
    // Turning an axis round sends the picture to negative coordinates; the shift by the full width
    // or height brings it back, so that x becomes width - x.
    if (entry.mirrored || entry.flipped)
        painter.setTransform(QTransform(entry.mirrored ? -1 : 1, 0, 0, entry.flipped ? -1 : 1,
                                        entry.mirrored ? size.width() : 0, entry.flipped ? size.height() : 0));
    if (entry.glyph)
        DrawGlyph(painter, entry.glyph, box);
    else
        DrawSvg(painter, entry, box);
    return image;
}

const IconEntry& Known(const QString& name) {
    if (const IconEntry* entry = FindIcon(name)) return *entry;
    // Painting asks for the same name again and again, so each name is logged once.
    static QSet<QString> told;
    if (!told.contains(name)) {
        told.insert(name);
        qWarning() << "No picture for" << name;
    }
    return Neutral();
}

bool IsFile(const QString& name) {
    // The slash is required so that a plain name doesn't match a file in the working directory.
    return name.contains('/') && QFileInfo(name).isFile();
}

QImage Render(const QString& name, QSize size) {
    if (!IsFile(name)) return Draw(Known(name), size);
    QImageReader reader(name);
    reader.setAutoTransform(true);
    const QImage image = reader.read();
    // A file keeps its proportions without padding: 64x32 asked for at 32x32 gives 32x16. One that
    // can't be decoded becomes the neutral mark.
    return image.isNull() ? Draw(Neutral(), size) : image.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}

QImage Tinted(QImage image, const QColor& colour) {
    QPainter painter(&image);
    // SourceIn takes the colour from the fill and multiplies its alpha by that of the image, so
    // soft edges stay soft.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(image.rect(), colour);
    return image;
}

/// One picture for each mode and state that has its own, else the first one.
class PictureEngine : public QIconEngine {
public:
    PictureEngine(const QString& name, bool themed) : m_themed(themed) {
        // This look keeps m_looks from ever being empty, which Find() needs for its fallback to
        // front().
        m_looks.push_back({QIcon::Normal, QIcon::Off, name, {}});
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        const Look& look = Find(mode, state);
        if (!look.pixmap.isNull()) return look.pixmap.scaled(size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
        const QImage image = Render(look.name, size);
        if (!m_themed || IsFile(look.name)) return QPixmap::fromImage(image);
        // The colour follows the mode asked for, not that of the look found, so a disabled icon
        // without a look of its own shows the normal picture in DisabledColor.
        const auto member = mode == QIcon::Disabled ? &TColorScheme::DisabledColor : &TColorScheme::TextColor;
        return QPixmap::fromImage(Tinted(image, SchemeColor(member)));
    }
    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        const qreal ratio = painter->device()->devicePixelRatioF();
        // Asks for device pixels and then tags the result with the ratio: a 16x16 rect at ratio 2
        // gets 32x32 pixels that still cover 16x16.
        QPixmap drawn = pixmap(rect.size() * ratio, mode, state);
        drawn.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), drawn);
    }
    void addPixmap(const QPixmap& pixmap, QIcon::Mode mode, QIcon::State state) override {
        Set({mode, state, {}, pixmap});
    }
    void addFile(const QString& file, const QSize&, QIcon::Mode mode, QIcon::State state) override {
        Set({mode, state, file, {}});
    }
    QString key() const override { return "picture"; }
    QIconEngine* clone() const override { return new PictureEngine(*this); }

private:
    struct Look {
        QIcon::Mode mode;
        QIcon::State state;
        QString name;
        QPixmap pixmap;
    };

    const Look& Find(QIcon::Mode mode, QIcon::State state) const {
        const auto is = [&](const Look& look) { return look.mode == mode && look.state == state; };
        const auto found = std::find_if(m_looks.begin(), m_looks.end(), is);
        return found == m_looks.end() ? m_looks.front() : *found;
    }
    void Set(Look look) {
        for (Look& known : m_looks)
            if (known.mode == look.mode && known.state == look.state) {
                // Replacing in place keeps one look for each mode and state, and keeps the first
                // look at the front.
                known = std::move(look);
                return;
            }
        m_looks.push_back(std::move(look));
    }

    std::vector<Look> m_looks;
    bool m_themed;
};

}  // namespace

QIcon Icon(const QString& name) {
    return name.isEmpty() ? QIcon() : QIcon(new PictureEngine(name, false));
}
QIcon ThemedIcon(const QString& name) {
    return name.isEmpty() ? QIcon() : QIcon(new PictureEngine(name, true));
}

QPixmap IconPixmap(const QString& name, QSize size, const QColor& colour) {
    const qreal ratio = qApp->devicePixelRatio();
    const QImage image = Render(name, size * ratio);
    QPixmap pixmap = QPixmap::fromImage(IsFile(name) ? image : Tinted(image, colour));
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}

QString IconFile(const QString& name, QSize size, const QColor& colour) {
    static const QTemporaryDir folder;
    // Size and colour are part of the name, so each combination gets its own file: "TB_18_a" at
    // 16x16 in opaque white becomes "TB_18_a-16x16-ffffffff.png".
    const QString base = QString("%1-%2x%3-%4")
                             .arg(QFileInfo(name).baseName())
                             .arg(size.width())
                             .arg(size.height())
                             .arg(colour.rgba(), 0, 16);
    const QString path = folder.filePath(base + ".png");
    if (QFileInfo::exists(path)) return path;
    // Qt picks up the "@2x" file by itself on dense screens. It is written first because the test
    // above looks only for the plain one.
    Tinted(Render(name, size * 2), colour).save(folder.filePath(base + "@2x.png"));
    Tinted(Render(name, size), colour).save(path);
    return path;
}

QSize IconSize(const QString& name) {
    if (IsFile(name)) return QImageReader(name).size();
    const IconEntry* const entry = FindIcon(name);
    if (!entry) return {};
    static const QRegularExpression folder("/(\\d+)x(\\d+)/");
    const auto match = folder.match(name);
    // A glyph scales freely, so a folder such as "/32x32/" in the path decides its size; a drawing
    // keeps the size of its entry.
    if (entry->glyph && match.hasMatch()) return {match.captured(1).toInt(), match.captured(2).toInt()};
    return entry->size;
}
