/*
 * Collects implants from the two XML kinds that list teeth, or else from files that hold one
 * implant each, and stops at the first kind that yields any. Both ways read their matrices through
 * ReadPose, which refuses what isn't a plain turn and move, and deliver through Add. A missing
 * matrix and a damaged one are different results, and the readers rely on this: the first may be
 * harmless, the second costs the tooth or the whole file.
 */
#include "VexelCAD/tools/margins/MarkerFiles.h"

#include <QDomDocument>
#include <QRegularExpression>
#include <cmath>
#include <optional>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/tools/margins/FolderFiles.h"

using ml::vec3d;
using teeth::ToothPose;

namespace {

using Markers = std::vector<StoredMarker>;

/// Whether the sixteen values stand row by row or column by column.
enum class Order { Rows, Columns };

// A matrix scaled by 2 fails on the length of x, and a mirrored one on the cross product, which
// then points against z. A NaN fails too, as each comparison with it is false.
bool IsTurnAndMove(const ToothPose& pose) {
    constexpr double Rounding = 1e-3;
    return std::abs(length(pose.x) - 1) < Rounding && std::abs(length(pose.y) - 1) < Rounding &&
           length(cross(pose.x, pose.y) - pose.z) < Rounding &&
           std::isfinite(pose.origin.x + pose.origin.y + pose.origin.z);
}

/// The values count in the order in which they stand, whatever they are called. No turn and no move when there is no
/// such element; nothing when it is damaged.
std::optional<ToothPose> ReadPose(const QDomElement& element, Order order) {
    if (element.isNull()) return ToothPose();
    static const QRegularExpression name("^_[0-3][0-3]$");
    std::vector<double> m;
    for (QDomElement value = element.firstChildElement(); !value.isNull(); value = value.nextSiblingElement()) {
        // Elements with other names between the values are passed over, so they don't shift the
        // count.
        if (!name.match(value.tagName()).hasMatch()) continue;
        bool known = false;
        m.push_back(value.text().toDouble(&known));
        if (!known) return {};
    }
    if (m.size() != 16) return {};
    // By columns, the first three values are the x axis and values 12 to 14 the origin; 3, 7, 11
    // and 15 aren't looked at.
    const ToothPose pose =
        order == Order::Rows
            ? ToothPose::FromMatrix(m.data())
            : ToothPose{{m[0], m[1], m[2]}, {m[4], m[5], m[6]}, {m[8], m[9], m[10]}, {m[12], m[13], m[14]}};
    return IsTurnAndMove(pose) ? std::optional(pose) : std::nullopt;
}

void Add(Markers& markers, StoredMarker marker) {
    // A marker needs a file or at least one name, or else no catalogue could tell which implant it
    // is.
    const int quadrant = marker.tooth / 10, number = marker.tooth % 10;
    const bool isTooth = quadrant >= 1 && quadrant <= 4 && number >= 1 && number <= 8;
    if (isTooth && !(marker.geometry.isEmpty() && marker.names.isEmpty())) markers.push_back(std::move(marker));
}

Markers ReadTeeth(const QString& folder, const QString& kind) {
    Markers markers;
    for (const QFileInfo& file : FilesOfKind(folder, kind)) {
        const auto document = ReadXmlFile(file.filePath());
        if (!document) continue;
        const auto scan =
            ReadPose(document->elementsByTagName("MatrixToScanDataFiles").at(0).toElement(), Order::Columns);
        // All places in the file depend on this matrix, so a damaged one discards the file; a
        // missing one changes nothing.
        if (!scan) continue;
        for (const char* const name : {"ScanTooth", "Tooth"}) {
            const QDomNodeList teeth = document->elementsByTagName(name);
            for (int i = 0; i < teeth.size(); ++i) {
                const QDomElement tooth = teeth.at(i).toElement();
                QDomElement where = tooth.firstChildElement("MatrixImplantGeometryTargetOutputConstructionFile");
                if (where.isNull()) where = tooth.firstChildElement("MatrixImplantGeometry");
                const auto own = ReadPose(where, Order::Columns),
                           turned = ReadPose(tooth.firstChildElement("ZRotationMatrix"), Order::Columns);
                // ReadPose takes a missing element for no move, which would put the implant at the
                // origin. So the absence is asked for separately here, while a missing turn is
                // accepted.
                if (where.isNull() || !own || !turned) continue;
                // From right to left: the implant's own matrix places it, then the turn about z
                // and the move away from the scan's file are taken back. When both are missing,
                // the place is the implant's own matrix.
                Add(markers, {.tooth = tooth.firstChildElement("Number").text().toInt(),
                              .geometry = tooth.firstChildElement("FilenameImplantGeometry").text(),
                              .place = scan->Inverse() * turned->Inverse() * *own});
            }
        }
    }
    return markers;
}

Markers ReadPositions(const QString& folder) {
    Markers markers;
    for (const QFileInfo& file : FilesOfKind(folder, "implantposition")) {
        const auto document = ReadXmlFile(file.filePath());
        if (!document) continue;
        const QDomElement position = document->elementsByTagName("ImplantPosition").at(0).toElement();
        const QDomElement plain = position.firstChildElement("TransformationMatrix"),
                          turned = position.firstChildElement("MatrixImplantGeometry");
        // The two elements store their values differently: the plain one row by row, the other
        // column by column. The wrong order would put the origin into the last row.
        const auto own = plain.isNull() ? ReadPose(turned, Order::Columns) : ReadPose(plain, Order::Rows);
        if ((plain.isNull() && turned.isNull()) || !own) continue;
        // The file describes one implant and the tooth is taken from its name: "jaw_36" gives 36.
        StoredMarker marker{.tooth = LastNumber(file.completeBaseName()), .place = *own};
        // This order gives the names from general to special. Empty ones are skipped, so a
        // position in the list doesn't tell which element it came from.
        for (const char* const name : {"Library", "Type", "Subtype"})
            if (const QString text = position.firstChildElement(name).text(); !text.isEmpty()) marker.names << text;
        Add(markers, std::move(marker));
    }
    return markers;
}

}  // namespace

Result<Markers> ReadMarkerFiles(const QString& folder) {
    for (const char* const kind : {"scaninfo", "constructioninfo"})
        if (Markers markers = ReadTeeth(folder, kind); !markers.empty()) return markers;
    if (Markers markers = ReadPositions(folder); !markers.empty()) return markers;
    return Fail(Failure::Kind::NotFound, QObject::tr("The folder holds no implants.").toStdString());
}
