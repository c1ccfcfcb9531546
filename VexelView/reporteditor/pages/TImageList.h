#pragma once

#include <QImage>
#include <QString>
#include <memory>
#include <optional>
#include <vector>

#include "VexelView/reporteditor/pages/ImagePlane.h"
#include "VexelView/reporteditor/pages/TPageItemObject.h"

/// A picture that a report can show, with all that is known of it.
struct TListItem {
    QImage Picture;
    QByteArray Stored;  ///< the picture as a PNG file
    QString XmlName;    ///< by which pages and documents know it
    QString ImageName, ImageType, FilterType;
    double PixelSize = 0;                     ///< mm of the patient; 0: the picture has no scale
    std::optional<double> DistanceFromStart;  ///< mm: of a section in its stack, or of a panorama from its curve
    double WindowWidth = -1, WindowLevel = -1;
    double Thickness = 0;  ///< mm, of the slab that a panorama sums up
    QString TopLabel, BottomLabel, LeftLabel, RightLabel;
    bool Imported = false;
    QString Plan;      ///< how the plan stood when it was taken, see pictureage; empty: nobody knows
    QString Outdated;  ///< what isn't any more as the picture shows it; not kept

    int Stack = 0;           ///< sections that were made together share a number above 0
    QString StackImageType;  ///< of the view whose planes they follow
    bool Selected = true;    ///< the user wants this section in the report

    ImagePlane Plane;
    QPointF Focus;                   ///< the pixel that belongs into the middle
    std::vector<VolumePoint> Curve;  ///< what a panorama shows, column by column
    std::vector<TPageItemObject> Objects;

    bool HasScale() const { return PixelSize > 0; }
    bool IsPanorama() const { return ImageType == QLatin1String("CPR"); }
    /// Slabs and radiographs show the CT alone.
    bool ShowsPlan() const {
        return !Imported && (!HasScale() || IsPanorama() || FilterType.isEmpty() || FilterType == QLatin1String("MPR"));
    }
    QString Caption() const;
};

/// All pictures of a report, in the order in which they came.
class TImageList {
public:
    /// Names it and keeps it.
    TListItem& AddImage(TListItem item);
    /// Null when the file holds no picture.
    TListItem* ImportImage(const QString& path);
    void Remove(const TListItem& item);
    void ClearAll() { m_items.clear(); }

    const std::vector<std::unique_ptr<TListItem>>& Items() const { return m_items; }
    TListItem* LookupImageByXMLName(const QString& name) const;
    /// The sections that were made together.
    std::vector<TListItem*> StackOf(const TListItem& item) const;
    int NewStack() { return ++m_lastStack; }

    void SaveToXML(xVarororAzerudiDocument& document) const;
    /// Adds what the document has. Entries without a picture are passed over.
    void ReadXML(const xVarororAzerudiDocument& document);
    /// One entry; its name ends with "::".
    static std::optional<TListItem> ReadImage(const xVarororAzerudiDocument& document, const QString& prefix);

private:
    std::vector<std::unique_ptr<TListItem>> m_items;
    int m_next = 0;  ///< number of the next name
    int m_lastStack = 0;
};
