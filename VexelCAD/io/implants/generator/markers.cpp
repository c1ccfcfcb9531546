/*
 * Writes the coded healing abutments: a coloured PLY for each head, a library that describes them,
 * and a table with a row for each. A head carries a flat at 0 degrees for the rotation and a
 * second flat whose direction stands for its height. The same Marker feeds the mesh, the colours
 * and the points in the table, so these agree as long as all of them go through it. The library's
 * description and then the table are written at the end, and only if everything before succeeded.
 */
#include "VexelCAD/io/implants/generator/markers.h"

#include <QStringList>
#include <cmath>
#include <map>

#include "VexelCAD/io/implants/generator/bodies.h"
#include "VexelCAD/io/implants/generator/lines.h"
#include "stllib/generator/Lathe.h"

using generic::Connection;
using generic::Lathe;

namespace {

// Taken by the index of a size in its line, so there must be at least as many as the longest line
// has sizes. A line of three leaves the last one unused.
constexpr double kHeads[] = {4.5, 5, 5.5, 6};  ///< diameters, one for each platform of a line
struct Height {
    double top, flat;  ///< above the platform, and the direction of the flat that tells it, in degrees
};
// The directions keep the second flat clear of the one at 0 degrees. On the smallest head, 4.5,
// the first flat reaches to 53 degrees and the second, at 120, begins at about 81.
constexpr Height kHeights[] = {{3, 120}, {5, 180}, {7, 240}};
// The flat at 0 degrees is cut deeper than the other, which tells the two apart.
constexpr double kIndexIn = 0.9, kFlatIn = 0.5;         ///< how far flats are cut into the head
constexpr double kFlatDepth = 1.5, kRecessDepth = 0.8;  ///< under the top

struct Marker {
    Connection fit;
    double diameter;
    Height height;

    /// The radius of the head. A flat at 0 degrees tells how the implant is turned.
    double Outer(double angle) const {
        // Starts from the round head and takes the nearest of the planes that cut it. A flat at
        // distance d from the axis has the radius d / cos there: at 4.5 the first one lies at
        // 1.35, and beyond 53 degrees the circle is nearer again. Directions that face away from a
        // flat are skipped, since their cosine is near zero or negative.
        double radius = diameter / 2;
        for (const auto& [direction, in] : {std::pair(0., kIndexIn), {height.flat, kFlatIn}})
            if (const double c = std::cos(angle - direction * M_PI / 180); c > 0.1)
                radius = std::min(radius, (diameter / 2 - in) / c);
        return radius;
    }
    // The small margin keeps rounding from making a flat out of the round part.
    bool IsFlat(double angle) const { return Outer(angle) < diameter / 2 - 0.001; }
};

/// For the driver. Its form tells the line.
double Recess(Connection fit, double angle) {
    // Conical lines get a hexagon, others a slot of 0.8 by 2.4. At 90 degrees the cosine vanishes,
    // so it is held above zero and the cap of 1.2 decides. That cap stays inside the deepest flat,
    // which is 1.35 from the axis on the smallest head.
    if (fit == Connection::Conical) return generic::Hexagon(1.04)(angle);
    return std::min(1.2, 0.4 / std::max(1e-9, std::abs(std::cos(angle))));
}

generic::Mesh MeshOf(const Marker& marker) {
    const double radius = marker.diameter / 2, top = marker.height.top;
    const auto outer = [&](double angle) { return marker.Outer(angle); };
    const auto recess = [&](double angle) { return Recess(marker.fit, angle); };
    Lathe lathe;
    // Begins with a closed bottom on the platform and widens to the full head at 1.2.
    lathe.StartClosed(1.6, 0);
    lathe.To(radius, 1.2);
    // Two rings at one height make the ledge where the flats begin, and below it the head stays
    // round. The lowest head, 3, has its ledge at 1.5, so a round band of 0.3 remains above the
    // cone.
    lathe.To(radius, top - kFlatDepth);
    lathe.To(outer, top - kFlatDepth);
    lathe.To(outer, top);
    lathe.To(recess, top);
    lathe.To(recess, top - kRecessDepth);
    lathe.EndClosed(top - kRecessDepth);
    return lathe.triangles;
}

/// With the flats in the colour of the parts that carry the code.
QByteArray WritePly(const Marker& marker) {
    struct Color {
        unsigned char red, green, blue;
    };
    constexpr Color Metal{190, 190, 200}, Code{255, 255, 0};
    // Triangles bring their corners with them, so equal points recur. The map gives each distinct
    // point one number, in the order of first appearance, which is also its place in the vertex
    // list.
    std::map<stllib::StlPoint, int> ids;
    // Collected apart, because a PLY file lists all vertices before the first face.
    QByteArray points, faces;
    // Copies the bytes of a value as they are in memory. A vertex takes three floats and three
    // colour bytes, 15 in all, and a face one count and three ints, 13 in all. The header below
    // must declare just these types in this order, and little-endian numbers.
    const auto append = [](QByteArray& to, const auto& value) {
        to.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    int count = 0;
    for (const stllib::StlTriangle& triangle : MeshOf(marker)) {
        append(faces, static_cast<unsigned char>(3));
        for (const stllib::StlPoint& point : triangle) {
            // The size is taken before the insertion, so a new point gets the next free number,
            // from 0 on. A known point keeps its own and isn't written again.
            const auto [id, isNew] = ids.try_emplace(point, static_cast<int>(ids.size()));
            append(faces, id->second);
            if (!isNew) continue;
            const double angle = std::atan2(point[1], point[0]), radius = std::hypot(point[0], point[1]);
            append(points, point);
            // The angle alone isn't enough: points of the recess and of the round part below lie
            // in the same directions. Only those whose distance from the axis is that of the flat
            // get the code's colour.
            append(points, marker.IsFlat(angle) && std::abs(radius - marker.Outer(angle)) < 0.001 ? Code : Metal);
        }
        ++count;
    }
    // The header comes last in the making, since the counts of points and triangles are known only
    // now.
    QByteArray text = "ply\nformat binary_little_endian 1.0\nelement vertex " + QByteArray::number(int(ids.size()));
    for (const char* const axis : {"x", "y", "z"}) text += QByteArray("\nproperty float ") + axis;
    for (const char* const color : {"red", "green", "blue"}) text += QByteArray("\nproperty uchar ") + color;
    text += "\nelement face " + QByteArray::number(count) + "\nproperty list uchar int vertex_indices\nend_header\n";
    return text + points + faces;
}

QString Number(double value) {
    return QString::number(value);
}

/// In the order of the table's columns.
QStringList RowOf(const Line& line, const Size& size, const Marker& marker, const QString& keyword,
                  const QString& support) {
    const double top = marker.height.top, radius = marker.diameter / 2;
    // The middle of a flat is its nearest point to the axis, so its distance is simply the radius
    // less the cut.
    const double flat = radius - kFlatIn, direction = marker.height.flat * M_PI / 180;
    const QString head = Number(marker.diameter);
    // The cells go by position, and the empty ones fill the columns without a name. There are 25,
    // as in the header line, so a column added there needs a cell at the same place here. No cell
    // may contain a semicolon.
    QStringList row{QString("Generic %1, %2").arg(line.name, line.connection),
                    "1",
                    Number(size.diameter) + " mm",
                    {},
                    line.name,
                    keyword,
                    {},
                    support,
                    {},
                    head,
                    head,
                    head,
                    QString(line.folder) + ".stl",
                    "Tessaly2 Generic"};
    // On the rim, in the middle of both flats.
    row << Number(radius - kIndexIn) << "0" << Number(top) << "";
    // For a 4.5 head with its flat at 120 degrees the distance is 1.75, which gives x = -0.875 and
    // y = 1.516. The point of the first flat is then 1.35, 0.
    row << Number(flat * std::cos(direction)) << Number(flat * std::sin(direction)) << Number(top);
    return row << keyword << "60" << head + " mm" << Number(top) + " mm";
}

}  // namespace

// Takes the folder above that of the implant libraries and makes its subfolders there. Trouble
// with a file is gathered in isWhole, beside the flag that Library keeps for its own meshes.
bool WriteMarkers(const QString& resources) {
    const QDir root(resources);
    const QString table = "tessaly_decoding_params", libraries = "tessaly_decoding_cad_libraries_v3";
    const QString exported = "tessaly_decoding_export_scan_body";
    const QDir bodies(root.filePath(libraries + "/implants/Tessaly")),
        markers(root.filePath(libraries + "/markers/Tessaly"));
    bool isWhole = bodies.mkpath(".") && markers.mkpath(".") && root.mkpath(table) && root.mkpath(exported);
    // For those without a scan body of their own.
    isWhole = isWhole && root.mkpath("database") &&
              WriteFile(root.filePath("database/tessaly_decoding_scan_body_v3.stl"),
                        stllib::writeStl(generic::ScanBodyOf(kLines[0].fit)));

    const char* const columns =
        "DisplayInformation;LibraryVersion;PlatformSize;;Type;Keyword;;SupportFilename;;Diameter1;Diameter2;Diameter3;"
        "ExportScanBody;Family;X1;Y1;Z1;;X2;Y2;Z2;BaseType;RotationLockDegree;DisplayDiameter;DisplayHeight";
    QStringList rows{columns};
    Library library(bodies);
    library.Open("ImplantLibraryEntry");
    library.Add("Producer", "Generic");
    library.Add("DisplayInformation", "Generic");
    for (const Line& line : kLines) {
        const QString name = line.folder;
        // Written before isWhole is looked at, so that a failure doesn't stop the remaining files.
        isWhole =
            WriteFile(root.filePath(exported + '/' + name + ".stl"), stllib::writeStl(generic::ScanBodyOf(line.fit))) &&
            isWhole;
        library.Open("ImplantTypeConfig");
        library.Add("SystemName", line.name);
        library.Add("DisplayInformation", QString("%1, %2").arg(line.name, line.connection));
        AddValues(library, line);
        library.AddMesh("ScrewFilename", name + "_screw.stl", generic::Screw(line.fit));
        library.AddMesh("AnalogFilename", name + "_analog.stl", generic::Analog(line.fit));
        // Every size is combined with each of the three heights, and the index picks the head that
        // belongs to the size.
        for (std::size_t i = 0; i < line.sizes.size(); ++i)
            for (const Height& height : kHeights) {
                const Size& size = line.sizes[i];
                const Marker marker{line.fit, kHeads[i], height};
                // Size 3.75 with height 3 gives generic_internal_hex_375 as platform and
                // generic_internal_hex_375_3 as keyword. The keyword links the library's entry,
                // the PLY file and the row of the table.
                const QString platform = name + '_' + QString::number(qRound(size.diameter * 100));
                const QString keyword = platform + '_' + Number(height.top), support = platform + "_base.stl";
                library.Open("ImplantSubtypeConfig");
                library.Add("Keyword", keyword);
                // The length of the implant isn't known.
                library.Add("DisplayInformation", QString("%1 mm, %2 mm high").arg(size.diameter).arg(height.top));
                library.Add("OEMSpecificPlatformType", qRound(size.diameter * 100));
                // The centre of the marker's top, in the same coordinates as its mesh.
                library.AddVector("RegistrationClickCenter", 0, 0, height.top);
                library.Add("MarkerFilename", keyword + ".ply");
                // The name has no height in it, so the three heights of a size share one base,
                // written again with the same content.
                library.AddMesh("SupportFilename", support,
                                generic::TitaniumBase(line.fit, std::max(4.5, size.diameter + 0.3), kCollar, true));
                library.Close();
                // AddMesh writes STL, which has no place for these colours, so the marker goes to
                // its own folder here and its result is tracked apart.
                isWhole = WriteFile(markers.filePath(keyword + ".ply"), WritePly(marker)) && isWhole;
                rows << RowOf(line, size, marker, keyword, support).join(';');
            }
        library.Close();
    }
    library.Close();
    // Each step depends on the one before: no description after a failed file, and no table
    // without the description that its keywords point to.
    return isWhole && library.Finish() &&
           WriteFile(root.filePath(table + '/' + table + ".csv"), (rows.join('\n') + '\n').toUtf8());
}
