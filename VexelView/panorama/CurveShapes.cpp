/*
 * Saves the outline of a panorama curve as a shape file and lays such a shape into another study.
 * Points are written as fractions of a fixed box around the origin of the drawing plane, and
 * loading puts them around the current curve's own origin. Only X and Y are stored, so a loaded
 * curve lies flat at the height of that origin.
 */
#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"

// Shapes are kept in a box of this size around an origin, with 0.5 in its middle. Lengths are volume units of the
// study that the shape was drawn in, whose millimetres are kept beside them.
static constexpr double BoxWidth = 100, BoxHeight = 120;

static const char* JawName(int side) {
    return side > 0 ? "MAXILLA" : side < 0 ? "MANDIBLE" : "CUSTOM";
}

/// The plane's origin, which the axial view shows in its middle.
static VolumePoint OriginOf(const TCPRCurve& curve) {
    VolumeVector normal;
    VolumePoint origin;
    curve.GetPlaneNormal(normal, origin);
    return origin;
}

Status SaveCPRShapeData(const TCPRCurve& curve, const QString& path) {
    if (curve.GetPointCount() < 2) return Fail(Failure::Kind::BadInput, "Not enough curve points for Pano");
    const VolumePoint origin = OriginOf(curve);
    xVarororAzerudiDocument document;
    document.SetData("WIDTH", BoxWidth);
    document.SetData("HEIGHT", BoxHeight);
    document.SetData("SCALE", 1.0);
    if (curve.Host().Volume()) document.SetData("SPACING", curve.Host().Volume()->GetDataSpacing());
    document.SetData("TYPE", JawName(curve.GetMaxilla_0_Mandibla()));
    document.SetVector("ORIGINAL", origin.v, 2);
    document.SetData("POINTNUM", curve.GetPointCount());
    for (int i = 0; i < curve.GetPointCount(); ++i) {
        const VolumeVector d = curve.GetPoint(i) - origin;
        // A point 25 units to the right of the origin is stored as 25 / 100 + 0.5 = 0.75.
        const double place[2] = {d.v[0] / BoxWidth + 0.5, d.v[1] / BoxHeight + 0.5};
        document.SetVector(QStringLiteral("POINT_%1").arg(i), place, 2);
    }
    return document.SaveCXml(path);
}

Status LoadCPRShapeData(TCPRCurve& curve, const QString& path) {
    const auto document = xVarororAzerudiDocument::LoadCxml(path);
    if (!document) return tl::unexpected(document.error());
    double width = BoxWidth, height = BoxHeight, scale = 1;
    int count = 0;
    document->GetData("WIDTH", width);
    document->GetData("HEIGHT", height);
    document->GetData("SCALE", scale);
    document->GetData("POINTNUM", count);
    // Keeps the size in millimetres. A shape drawn at a spacing of 0.4 and loaded at 0.2 gets
    // twice the scale, so the stored 0.75 becomes 50 units instead of 25. Without a usable spacing
    // in the file, the units are taken over as they are.
    if (double spacing = 0; curve.Host().Volume() && document->GetData("SPACING", spacing) == 0 && spacing > 0) {
        scale *= spacing / curve.Host().Volume()->GetDataSpacing();
    }
    // Checked before the loop, which trusts the count from the file.
    if (count < 2 || count > TCurve3D::MaxInputPoints) {
        return Fail(Failure::Kind::BadFile, "Not enough curve points for Pano");
    }
    const VolumePoint origin = OriginOf(curve);
    std::vector<VolumePoint> points;
    for (int i = 0; i < count; ++i) {
        double place[2];
        if (document->GetVector(QStringLiteral("POINT_%1").arg(i), place, 2) != 0) {
            return Fail(Failure::Kind::BadFile, "The shape lacks point " + std::to_string(i + 1) + ".");
        }
        points.push_back(origin +
                         VolumeVector{{(place[0] - 0.5) * width * scale, (place[1] - 0.5) * height * scale, 0}});
    }
    // The curve is touched only now, so a file that lacks a point leaves it as it was.
    curve.SetPoints(std::move(points));
    return {};
}
