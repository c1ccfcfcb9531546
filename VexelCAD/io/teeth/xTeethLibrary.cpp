/*
 * Stores a teeth library as an XML description, with numbers and poses, beside mesh files for
 * crowns and pontics and line files for necks. Read takes in the description alone; LoadTooth
 * fetches the shapes later, one tooth at a time, from m_folder. Files are written for quadrants 1
 * and 3, and the other sides are mirrored from them. Wisdom teeth that a library lacks are added
 * on reading, borrow the shape of their neighbour and aren't written.
 */
#include "VexelCAD/io/teeth/xTeethLibrary.h"

#include <QDir>
#include <QDomDocument>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "foundation/files/WriteFile.h"

namespace {

using teeth::IsUpper;
using teeth::PlaceOf;
using teeth::QuadrantOf;

/// Below the library's folder, without a suffix. Both sides of a jaw share their files.
QString FileOf(int number, bool pontic) {
    // Both 12 and 22 give teeth/upperjaw/2.
    return QString("%1/%2/%3")
        .arg(pontic ? "pontics" : "teeth", IsUpper(number) ? "upperjaw" : "lowerjaw")
        .arg(PlaceOf(number));
}

void Append(QDomDocument& document, QDomElement& parent, const char* name, const QString& text) {
    QDomElement element = document.createElement(name);
    element.appendChild(document.createTextNode(text));
    parent.appendChild(element);
}

void TurnAround(xPolyData& mesh, double angle) {
    // Counterclockwise around z: a quarter turn takes (1, 0) to (0, 1).
    const float c = static_cast<float>(std::cos(angle)), s = static_cast<float>(std::sin(angle));
    for (ml::vec3f& p : mesh.Points()) p = {c * p.x - s * p.y, s * p.x + c * p.y, p.z};
    mesh.PointsModified();
}

/// Null when there are none, or not whole.
std::shared_ptr<xPolyData> ReadLines(const QString& path) {
    QByteArray file;
    std::shared_ptr<xPolyData> lines(MakePolyData());
    const bool isRead =
        xFileUtils::LoadData(path, file) &&
        xFileUtils::LoadLinesDataFromStreamData({file.constData(), std::size_t(file.size())}, lines.get());
    return isRead && lines->HasPointsLines() ? lines : nullptr;
}

}  // namespace

Result<xTeethLibrary> xTeethLibrary::Read(const QString& folder) {
    const auto document = ReadXmlFile(QDir(folder).filePath(Description));
    if (!document)
        return Fail(Failure::Kind::BadFile, "The teeth library has no readable description: " + folder.toStdString());
    xTeethLibrary library;
    library.m_folder = folder;
    const QDomElement root = document->documentElement();
    const auto text = [&](const char* name, const QString& otherwise) {
        const QDomElement element = root.firstChildElement(name);
        return element.isNull() ? otherwise : element.text();
    };
    // A missing element keeps the value the library starts with; an empty one empties it.
    library.name = text("name", library.name);
    library.guid = text("guid", library.guid);
    library.prefabricated = text("prefabricated", "0").toInt() != 0;
    for (QDomElement e = root.firstChildElement("teeth").firstChildElement("tooth"); !e.isNull();
         e = e.nextSiblingElement("tooth")) {
        const int number =
            e.firstChildElement("quadrant").text().toInt() * 10 + e.firstChildElement("number").text().toInt();
        const QStringList values = e.firstChildElement("transformation").text().split(' ');
        // A tooth with a bad number or too few values is left out, and the rest is still read.
        if (!teeth::IsToothNumber(number) || values.size() < 16) continue;
        double matrix[16];
        std::transform(values.begin(), values.begin() + 16, matrix,
                       [](const QString& value) { return value.toDouble(); });
        library.teeth.push_back({number, teeth::ToothPose::FromMatrix(matrix)});
    }
    // Has to wait until the list is complete, as it looks for neighbours there.
    library.AddWisdomTeeth();
    return library;
}

void xTeethLibrary::AddWisdomTeeth() {
    for (const int quadrant : {10, 20, 30, 40}) {
        const auto find = [&](int place) { return std::ranges::find(teeth, quadrant + place, &Tooth::number); };
        const auto second = find(7), first = find(6);
        if (find(8) != teeth.end() || second == teeth.end() || first == teeth.end()) continue;
        // The last field is the tooth whose files LoadTooth reads in its place: 37 for 38.
        Tooth third{quadrant + 8, second->pose, second->number};
        // Goes on by the last step: with 36 at y = 60 and 37 at 70 it lands at 80.
        third.pose.origin += second->pose.origin - first->pose.origin;
        teeth.push_back(third);
    }
}

Status xTeethLibrary::Write(const QString& folder, const teeth::ToothSource& find) {
    const QDir to(folder);
    for (const Tooth& tooth : teeth) {
        // Tooth 22 is read from the files of 12, and added wisdom teeth from those of their
        // neighbour.
        if (QuadrantOf(tooth.number) % 2 == 0 || tooth.shape) continue;
        const auto found = find(tooth.number);
        if (!found) return tl::unexpected(found.error());
        for (const bool pontic : {false, true}) {
            const QString path = to.filePath(FileOf(tooth.number, pontic));
            to.mkpath(QFileInfo(path).path());
            const auto& mesh = pontic ? (*found)->pontic : (*found)->crown;
            if (Status written = xFileUtils::PolyDataWrite(path + ".expd", mesh.get(), false); !written) return written;
        }
        // Where the gum begins.
        std::shared_ptr<xPolyData> neck = (*found)->neck;
        if (!neck) {
            // The open edge of the crown takes the place of a neck line.
            neck = MakePolyData();
            xMeshLibrary::BoundaryEdges((*found)->crown.get(), neck.get());
        }
        ml::buffer<char> block;
        xFileUtils::LoadLinesDataToStreamData(block, neck.get());
        const QString path = to.filePath(FileOf(tooth.number, false)) + ".xld";
        if (Status written = WriteFile(path, block); !written) return written;
    }
    // WriteDescription writes to this folder. It comes last, since a folder counts as a library by
    // its description, and a new one that fails halfway then has none.
    m_folder = folder;
    return WriteDescription();
}

Status xTeethLibrary::WriteDescription() const {
    QDomDocument document;
    document.appendChild(document.createProcessingInstruction("xml", "version=\"1.0\" encoding=\"utf-8\""));
    QDomElement root = document.createElement("Teeth_library"), list = document.createElement("teeth");
    document.appendChild(root);
    Append(document, root, "name", name);
    Append(document, root, "guid", guid);
    Append(document, root, "prefabricated", prefabricated ? "1" : "0");
    root.appendChild(list);
    for (const Tooth& tooth : teeth) {
        // Left out, as Read adds them again.
        if (tooth.shape) continue;
        QDomElement element = document.createElement("tooth");
        list.appendChild(element);
        Append(document, element, "number", QString::number(PlaceOf(tooth.number)));
        Append(document, element, "quadrant", QString::number(QuadrantOf(tooth.number)));
        QStringList matrix;
        for (const double value : tooth.pose.Matrix()) matrix << QString::number(value, 'f', 6);
        Append(document, element, "transformation", matrix.join(' '));
    }
    return WriteFile(QDir(m_folder).filePath(Description), document.toByteArray(1));
}

/// Other makers turn their teeth otherwise: the angle from the y axis to the way that the arch takes through the tooth.
double xTeethLibrary::TurnToArch(const Tooth& tooth) const {
    const int order = teeth::OrderOf(tooth.number);
    const auto at = [&](int other) {
        // The jaw is compared, too, so that the end of a row finds no neighbour in the other jaw.
        // If one neighbour is missing, the tooth itself replaces it, and the way follows from the
        // other.
        const auto found = std::ranges::find_if(teeth, [&](const Tooth& t) {
            return IsUpper(t.number) == IsUpper(tooth.number) && teeth::OrderOf(t.number) == other;
        });
        return found == teeth.end() ? tooth.pose.origin : found->pose.origin;
    };
    const ml::vec3d right = at(order + 1) - at(order - 1), way = IsUpper(tooth.number) ? -right : right;
    const double x = ml::dot(tooth.pose.x, way), y = ml::dot(tooth.pose.y, way);
    // Counterclockwise from y in the tooth's own axes: a way along y gives 0, along -x a quarter
    // turn. Below 22.5 degrees it counts as none, so 20 gives 0 and 30 stays 30.
    const double angle = std::atan2(-x, y);
    // The arch bends within a tooth; that isn't another frame.
    return std::abs(angle) < std::numbers::pi / 8 ? 0 : angle;
}

Result<std::shared_ptr<const teeth::LibraryTooth>> xTeethLibrary::LoadTooth(int number) const {
    const auto known = std::ranges::find(teeth, number, &Tooth::number);
    if (known == teeth.end())
        return Fail(Failure::Kind::NotFound,
                    QString("The teeth library \"%1\" has no tooth %2.").arg(name).arg(number).toStdString());
    const int shape = known->shape ? known->shape : number;
    auto crown = xFileUtils::LibraryMeshLoad(m_folder + '/' + FileOf(shape, false)),
         pontic = xFileUtils::LibraryMeshLoad(m_folder + '/' + FileOf(shape, true));
    if (!crown) return tl::unexpected(crown.error());
    if (!pontic) return tl::unexpected(pontic.error());
    // The files show quadrants 1 and 3: for 22 the meshes are first taken as tooth 12 and then
    // mirrored.
    const bool stored = QuadrantOf(number) % 2 == 1;
    teeth::LibraryTooth tooth{stored ? number : number - 10, *crown, *pontic, {}};
    // Set before the mirroring, so that the neck goes through it with the meshes. It may be null,
    // while a missing mesh is an error.
    tooth.neck = ReadLines(m_folder + '/' + FileOf(shape, false) + ".xld");
    if (!stored) tooth = teeth::MirroredTooth(tooth);
    // From the pose of the tooth asked for, which belongs to the shape after mirroring.
    const double angle = TurnToArch(*known);
    // Turning back by the angle lays the way of the arch on the y axis.
    if (tooth.neck && angle != 0) TurnAround(*tooth.neck, -angle);
    for (xPolyData* mesh : {tooth.crown.get(), tooth.pontic.get()}) {
        if (angle != 0) TurnAround(*mesh, -angle);
        // Normals depend on the points, so they come after mirroring and turning.
        mesh->ComputeNormals(false);
    }
    // Sought in the final frame; before the turn they would lie elsewhere.
    tooth.landmarks = teeth::FindToothLandmarks(tooth.crown.get(), number);
    return std::make_shared<const teeth::LibraryTooth>(std::move(tooth));
}
