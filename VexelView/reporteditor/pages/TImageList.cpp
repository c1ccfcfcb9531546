/*
 * Holds a report's pictures and moves them to and from documents. New, imported and loaded
 * pictures all enter through AddImage, which gives them an entry name and PNG bytes where these
 * are missing, so SaveToXML can write the bytes as they are. Each picture has its own place on the
 * heap, so pointers to it last while the list grows, until it is removed. ReadXML loads the
 * pictures before the objects drawn on them, because each object looks up its owner by entry name.
 */
#include "VexelView/reporteditor/pages/TImageList.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QFileInfo>
#include <algorithm>
#include <cstring>

#include "VexelView/document/xVarororAzerudiDocument.h"

// Translations must be listed under the context TListItem to be found.
static QString tr(const char* text) {
    return QCoreApplication::translate("TListItem", text);
}

// The first case that fits wins, so a stack with a Thickness is still captioned as a stack. Type
// AXIAL, filter MIP and a Thickness of 10 give "AXIAL MIP 10 mm".
QString TListItem::Caption() const {
    if (Imported) return ImageName;
    const QString offset = DistanceFromStart ? QString::number(*DistanceFromStart, 'f', 0) + " mm" : QString();
    if (Stack) return StackImageType + ' ' + tr("Stack") + ' ' + offset;
    if (Thickness > 0) return ImageType + ' ' + FilterType + ' ' + QString::number(Thickness, 'f', 0) + " mm";
    if (IsPanorama() && DistanceFromStart)
        return ImageType + ' ' + (*DistanceFromStart == 0 ? tr("ORIGINAL") : offset + ' ' + tr("offset"));
    return FilterType == "SCT" ? ImageType + " SCOUT" : QString(ImageType).replace('_', ' ');
}

TListItem& TImageList::AddImage(TListItem item) {
    if (item.XmlName.isEmpty()) item.XmlName = QStringLiteral("IMAGES::IMAGE_%1").arg(m_next);
    // Loading an entry that ends in _7 raises m_next to at least 8, so the next new picture
    // doesn't take its name. The line below keeps the highest stack number in the same way.
    m_next = std::max(m_next, item.XmlName.section('_', -1).toInt() + 1);
    m_lastStack = std::max(m_lastStack, item.Stack);
    // Pictures from a file, from raw samples or from another format arrive without bytes and are
    // encoded once, here.
    if (item.Stored.isEmpty()) {
        QBuffer buffer(&item.Stored);
        buffer.open(QIODevice::WriteOnly);
        item.Picture.save(&buffer, "PNG");
    }
    m_items.push_back(std::make_unique<TListItem>(std::move(item)));
    return *m_items.back();
}

TListItem* TImageList::ImportImage(const QString& path) {
    TListItem item;
    if (!item.Picture.load(path)) return nullptr;
    item.Imported = true;
    item.ImageName = QFileInfo(path).completeBaseName();
    item.Focus = QRectF(item.Picture.rect()).center();
    return &AddImage(std::move(item));
}

// Cells that show the picture must let go of it first, as Report::RemoveImage sees to.
void TImageList::Remove(const TListItem& item) {
    std::erase_if(m_items, [&](const auto& one) { return one.get() == &item; });
}

TListItem* TImageList::LookupImageByXMLName(const QString& name) const {
    const auto found = std::ranges::find_if(m_items, [&](const auto& one) { return one->XmlName == name; });
    return found == m_items.end() ? nullptr : found->get();
}

// The result is in list order and includes `item` itself. Stack 0 means no stack and gives an
// empty result.
std::vector<TListItem*> TImageList::StackOf(const TListItem& item) const {
    std::vector<TListItem*> stack;
    for (const auto& one : m_items)
        if (item.Stack > 0 && one->Stack == item.Stack) stack.push_back(one.get());
    return stack;
}

// Storage.

static constexpr const char* Sides[] = {"TOP_LABEL", "BOTTOM_LABEL", "LEFT_LABEL", "RIGHT_LABEL"};
// Runs parallel to Sides: the same index pairs a key with its text, so both must keep one order.
static constexpr QString TListItem::*SideTexts[] = {&TListItem::TopLabel, &TListItem::BottomLabel,
                                                    &TListItem::LeftLabel, &TListItem::RightLabel};
static constexpr std::pair<const char*, QString TListItem::*> Texts[] = {
    {"IMAGE_NAME", &TListItem::ImageName},
    {"IMAGE_TYPE", &TListItem::ImageType},
    {"FILTER_TYPE", &TListItem::FilterType},
    {"STACK_IMAGE_TYPE", &TListItem::StackImageType},
    {"PLAN", &TListItem::Plan}};

void TImageList::SaveToXML(xVarororAzerudiDocument& document) const {
    // This is the bound for entry numbers, not the count of pictures. If only IMAGE_0 and IMAGE_5
    // remain, it must be at least 6 for ReadXML to reach the last one.
    document.SetData("IMAGES::IMAGE_COUNT", m_next);
    for (const auto& one : m_items) {
        const TListItem& item = *one;
        const QString prefix = item.XmlName + "::";
        for (const auto& [key, text] : Texts) document.SetData(prefix + key, item.*text);
        for (int i = 0; i < 4; ++i) document.SetData(prefix + "AXIS_LABELS::" + Sides[i], item.*SideTexts[i]);
        document.SetData(prefix + "QIMAGE", item.Stored.constData(), item.Stored.size());
        const double size[3] = {item.PixelSize, item.PixelSize, item.PixelSize};
        const double offset[3] = {item.Plane.Offset.x(), item.Plane.Offset.y(), 0};
        const double focus[2] = {item.Focus.x(), item.Focus.y()};
        const int dims[2] = {item.Picture.width(), item.Picture.height()};
        // A picture without a scale gets no key at all. On loading only the first of the three
        // equal values is used.
        if (item.HasScale()) document.SetVector(prefix + "PIXEL_SIZE", size, 3);
        document.SetVector(prefix + "IMAGE_ORIGIN_3D", item.Plane.Origin.v, 3);
        document.SetVector(prefix + "IMAGE_ORIGIN_2D", offset, 3);
        document.SetVector(prefix + "IMAGE_DIMENSION", dims, 2);
        document.SetVector(prefix + "Z_AXIS", item.Plane.Normal.v, 3);
        document.SetVector(prefix + "Y_AXIS", item.Plane.Y.v, 3);
        document.SetVector(prefix + "X_AXIS", item.Plane.X.v, 3);
        document.SetVector(prefix + "FOCUS", focus, 2);
        document.SetData(prefix + "WINDOW_LEVEL", item.WindowLevel);
        document.SetData(prefix + "WINDOW_WIDTH", item.WindowWidth);
        if (item.DistanceFromStart) document.SetData(prefix + "DISTANCE_FROM_START", *item.DistanceFromStart);
        document.SetData(prefix + "IMPORTED", int(item.Imported));
        // ReadImage looks for this key in the same spelling.
        document.SetData(prefix + "MIP_THICKENSS", item.Thickness);
        document.SetData(prefix + "IS_STACK", item.Stack);
        document.SetData(prefix + "SELECTED", int(item.Selected));
        // The points are written as they lie in memory, so a change to VolumePoint makes stored
        // curves unreadable.
        if (!item.Curve.empty())
            document.SetData(prefix + "CURVE", reinterpret_cast<const char*>(item.Curve.data()),
                             int(item.Curve.size() * sizeof(VolumePoint)));
        for (const TPageItemObject& object : item.Objects) object.SaveToXML(document, item.XmlName, item.Plane);
    }
}

/// A slice's values as its window shows them. Empty when they don't fill the picture.
static QImage Decoded(const QByteArray& samples, const int (&dims)[2], double width, double level) {
    // Each sample takes two bytes, so 512 by 512 needs 524288. The product is formed in 64 bits,
    // as large sides would overflow an int.
    if (dims[0] < 1 || dims[1] < 1 || qint64(dims[0]) * dims[1] * 2 > samples.size()) return {};
    QImage image(dims[0], dims[1], QImage::Format_Grayscale8);
    // A width of 2000 around a level of 500 starts at -500, and a value of 500 becomes grey 127.
    // The minimum of 1 avoids a division by zero.
    const double low = level - width / 2, scale = 255 / std::max(1., width);
    for (int y = 0; y < dims[1]; ++y) {
        for (int x = 0; x < dims[0]; ++x) {
            std::int16_t value;
            // Copying avoids reading a 16-bit number from an address that may not be aligned for
            // it.
            std::memcpy(&value, samples.constData() + 2 * (qint64(y) * dims[0] + x), 2);
            image.scanLine(y)[x] = uchar(std::clamp((value - low) * scale, 0., 255.));
        }
    }
    return image;
}

// Only a missing or unreadable picture gives an empty result; other absent keys leave defaults.
// `prefix` ends in "::", which is cut off to get the entry's name.
std::optional<TListItem> TImageList::ReadImage(const xVarororAzerudiDocument& document, const QString& prefix) {
    TListItem item;
    item.XmlName = prefix.chopped(2);
    for (const auto& [key, text] : Texts) document.GetData(prefix + key, item.*text);
    for (int i = 0; i < 4; ++i) document.GetData(prefix + "AXIS_LABELS::" + Sides[i], item.*SideTexts[i]);
    for (QString TListItem::*const side : SideTexts) item.*side = (item.*side).trimmed();
    document.GetData(prefix + "WINDOW_LEVEL", item.WindowLevel);
    document.GetData(prefix + "WINDOW_WIDTH", item.WindowWidth);
    QByteArray samples;
    int dims[2] = {0, 0};
    document.GetVector(prefix + "IMAGE_DIMENSION", dims, 2);
    // Raw samples win over an encoded picture. Level and width must have been read by now, since
    // decoding fixes the grey values with them.
    if (document.GetData(prefix + "RAW_DATA", samples) == 0) {
        item.Picture = Decoded(samples, dims, item.WindowWidth, item.WindowLevel);
    } else if (document.GetData(prefix + "QIMAGE", item.Stored) == 0) {
        item.Picture.loadFromData(item.Stored);
        // Only PNG bytes are kept for saving. For another format they are dropped, and AddImage
        // encodes the picture again.
        if (!item.Stored.startsWith("\x89PNG")) item.Stored.clear();
    }
    if (item.Picture.isNull()) return {};

    // What the camera saw has no scale, whatever the entry says.
    double size[3] = {0, 0, 0};
    if (item.ImageType != "3D" && document.GetVector(prefix + "PIXEL_SIZE", size, 3) == 0) item.PixelSize = size[0];
    double offset[3] = {0, 0, 0}, focus[2];
    ImagePlane plane;
    // The plane is taken over only when all five vectors are there; a partly read one is
    // discarded.
    if (document.GetVector(prefix + "IMAGE_ORIGIN_3D", plane.Origin.v, 3) == 0 &&
        document.GetVector(prefix + "IMAGE_ORIGIN_2D", offset, 3) == 0 &&
        document.GetVector(prefix + "Z_AXIS", plane.Normal.v, 3) == 0 &&
        document.GetVector(prefix + "Y_AXIS", plane.Y.v, 3) == 0 &&
        document.GetVector(prefix + "X_AXIS", plane.X.v, 3) == 0) {
        plane.Offset = {offset[0], offset[1]};
        item.Plane = plane;
    }
    const bool aimed = document.GetVector(prefix + "FOCUS", focus, 2) == 0;
    item.Focus = aimed ? QPointF(focus[0], focus[1]) : QRectF(item.Picture.rect()).center();
    if (double distance; document.GetData(prefix + "DISTANCE_FROM_START", distance) == 0)
        item.DistanceFromStart = distance;
    // Entries without the key SELECTED count as selected.
    int imported = 0, selected = 1;
    document.GetData(prefix + "IMPORTED", imported);
    document.GetData(prefix + "MIP_THICKENSS", item.Thickness);
    document.GetData(prefix + "IS_STACK", item.Stack);
    document.GetData(prefix + "SELECTED", selected);
    item.Imported = imported == 1;
    item.Selected = selected == 1;
    QByteArray curve;
    document.GetData(prefix + "CURVE", curve);
    // The division drops trailing bytes that don't make a whole point.
    item.Curve.resize(std::size_t(curve.size()) / sizeof(VolumePoint));
    if (!item.Curve.empty())
        std::memcpy(item.Curve.data()->v, curve.constData(), item.Curve.size() * sizeof(VolumePoint));
    return item;
}

/// Numbers of removed images stay free, so a gap isn't the end. A damaged count may be any.
static constexpr int MostImages = 100'000;

// Adds to what the list already holds, so Report::LoadFromXML clears it beforehand.
void TImageList::ReadXML(const xVarororAzerudiDocument& document) {
    int images = 0, objects = 0;
    document.GetData("IMAGES::IMAGE_COUNT", images);
    for (int i = 0; i < std::min(images, MostImages); ++i) {
        const QString prefix = QStringLiteral("IMAGES::IMAGE_%1::").arg(i);
        if (!document.TagExists(prefix.chopped(2))) continue;
        if (auto item = ReadImage(document, prefix)) AddImage(std::move(*item));
    }
    document.GetData("OBJECTS::OBJECTS_COUNT", objects);
    for (int i = 0; i < objects; ++i) {
        const QString prefix = QStringLiteral("OBJECTS::OBJECT_%1::").arg(i);
        if (!document.TagExists(prefix.chopped(2))) break;  // damaged: the count is too high
        QString owner;
        // The owner's name comes first, and the index serves only when there is no name: index 4
        // means IMAGES::IMAGE_4. An object whose owner wasn't loaded is skipped.
        if (int index = 0; document.GetData(prefix + "OBJECT_OWNER_STRING", owner) != 0 &&
                           document.GetData(prefix + "OBJECT_OWNER_INDEX", index) == 0)
            owner = QStringLiteral("IMAGES::IMAGE_%1").arg(index);
        TListItem* const item = LookupImageByXMLName(owner);
        if (!item) continue;
        // The object is read with its owner's plane, another reason why the pictures must be
        // complete by now.
        if (auto object = TPageItemObject::LoadFromXML(document, prefix, item->Plane))
            item->Objects.push_back(std::move(*object));
    }
}
