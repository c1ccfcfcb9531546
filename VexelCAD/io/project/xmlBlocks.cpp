/*
 * Keeps bulky data in blocks of the project and only their positions in the XML. A writer lets the
 * project add the block first and stores the returned position through WriteId. A reader takes the
 * position back with IdOf and asks the project for the block found there. Images go the same way,
 * as PNG bytes.
 */
#include <QBuffer>
#include <QImage>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

/// Elements that name a block.
namespace xSerializeLibrary {
namespace {

// The position is written as the Base64 of its 8 raw bytes, not as digits: on a little-endian
// machine, 1 becomes "AQAAAAAAAAA=".
QDomElement WriteId(QDomDocument& document, QDomElement& parent, const QString& name, long long id) {
    return WriteArray(document, parent, name, &id, 1);
}

// Starts at 0 because ReadArray leaves the value alone when the element holds no data.
long long IdOf(const QDomElement& element) {
    long long id = 0;
    ReadArray(element, &id);
    return id;
}

}  // namespace

// The project must not be null here; the overload without it writes the mesh into the XML.
QDomElement WriteMesh(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* mesh,
                      xSaveProject* project) {
    return WriteId(document, parent, name, project->AddMesh(mesh));
}
QDomElement WriteLines(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* lines,
                       xSaveProject* project) {
    return WriteId(document, parent, name, project->AddLines(lines));
}
QDomElement WritePoints(QDomDocument& document, QDomElement& parent, const QString& name, vtkPoints* points,
                        xSaveProject* project) {
    return WriteId(document, parent, name, project->AddPoints(points));
}

bool ReadMesh(const QDomElement& element, xPolyData* mesh, xLoadProject* project) {
    return project->LoadMesh(IdOf(element), mesh);
}
bool ReadLines(const QDomElement& element, xPolyData* lines, xLoadProject* project) {
    return project->LoadLines(IdOf(element), lines);
}
bool ReadPoints(const QDomElement& element, vtkPoints* points, xLoadProject* project) {
    return project->LoadPoints(IdOf(element), points);
}
bool ReadTransform(const QDomElement& element, vtkTransform* transform, xLoadProject* project) {
    return project->LoadTransform(IdOf(element), transform);
}
bool ReadVolume(const QDomElement& element, vtkImageData* volume, xLoadProject* project) {
    return project->LoadVolume(IdOf(element), volume);
}
bool ReadString(const QDomElement& element, QString& text, xLoadProject* project) {
    return project->LoadString(IdOf(element), text);
}
bool ReadByteArray(const QDomElement& element, QByteArray& bytes, xLoadProject* project) {
    return project->LoadByteArray(IdOf(element), bytes);
}

QDomElement WriteImage(QDomDocument& document, QDomElement& parent, const QString& name, const QImage& image,
                       xSaveProject* project) {
    // The PNG is made in memory, since AddByteArray wants all its bytes at once.
    QBuffer png;
    png.open(QBuffer::WriteOnly);
    image.save(&png, "PNG");
    QDomElement element = WriteId(document, parent, name, project->AddByteArray(png.data()));
    // The length of the PNG alone, without the 8 bytes that the block has in front.
    element.setAttribute("ByteCount", png.data().size());
    return element;
}

bool ReadImage(const QDomElement& element, QImage& image, xLoadProject* project) {
    QByteArray png;
    if (!project->LoadByteArray(IdOf(element), png)) return false;
    // Only the first ByteCount bytes reach the decoder: with 1000 in the attribute, whatever
    // follows byte 1000 is dropped.
    image = QImage::fromData(png.left(element.attribute("ByteCount").toInt()), "PNG");
    return true;
}

}  // namespace xSerializeLibrary
