#pragma once

#include <QDomDocument>
#include <QMap>
#include <functional>
#include <optional>
#include <type_traits>
#include <vector>

class QImage;
class vtkCellArray;
class vtkImageData;
class vtkPoints;
class vtkTransform;
class xLoadProject;
class xPolyData;
class xSaveProject;

/// The elements of which projects are made. Writers append an element of that name to the parent and return it; with
/// nothing to write they return the parent. With a project, bulky data become blocks, and the element names them.
/// Readers return false when the data are missing or damaged, and then leave the target as it was.
namespace xSerializeLibrary {

namespace detail {
QDomElement Append(QDomDocument& document, QDomElement& parent, const QString& name);
QDomElement WriteBytes(QDomDocument& document, QDomElement& parent, const QString& name, const void* values, int count,
                       std::size_t width);
QByteArray ReadBytes(const QDomElement& element);
void CopyBytes(const QByteArray& bytes, void* target, std::size_t size);
}  // namespace detail

/// Numbers, flags and enumerations, one or many.
template <class T>
QDomElement WriteArray(QDomDocument& document, QDomElement& parent, const QString& name, const T* values, int count) {
    static_assert(std::is_trivially_copyable_v<T>);
    return detail::WriteBytes(document, parent, name, values, count, sizeof(T));
}
/// Fills as many of the `count` values as the element holds; the others stay. Always true.
template <class T>
bool ReadArray(const QDomElement& element, T* values, int count = 1) {
    static_assert(std::is_trivially_copyable_v<T>);
    detail::CopyBytes(detail::ReadBytes(element), values, sizeof(T) * static_cast<std::size_t>(count));
    return true;
}
template <class T>
bool ReadArray(const QDomElement& element, std::vector<T>& values) {
    const QByteArray bytes = detail::ReadBytes(element);
    values.resize(static_cast<std::size_t>(bytes.size()) / sizeof(T));
    detail::CopyBytes(bytes, values.data(), sizeof(T) * values.size());
    return true;
}

/// Calls the handler for each child element until it returns false.
bool ReadData(const QDomElement& element, const std::function<bool(QDomElement&)>& handler);

void CreateProcessingInstruction(QDomDocument& document);
void SetVersion(QDomElement& root);
void SetTimestamp(QDomElement& root);
void SetStandard(QDomElement& root);
/// Local time, such as 2024-03-09T16:05:00.
QString GetTimeStamp();
bool ReadVersion(const QDomElement& root, xLoadProject* project);

/// An element for `count` children.
QDomElement AppendParentNode(QDomDocument& document, QDomElement& parent, const QString& name, int count);

/// The text as it is.
QDomElement WriteString(QDomDocument& document, QDomElement& parent, const QString& name, const QString& text);
bool ReadString(const QDomElement& element, QString& text);
bool ReadString(const QDomElement& element, QString& text, xLoadProject* project);
/// The text in Base64, for texts with any content.
QDomElement WriteValue(QDomDocument& document, QDomElement& parent, const QString& name, const QString& text);
bool ReadValue(const QDomElement& element, QString& text);
bool ReadValue(const QDomElement& element, std::optional<QString>& text);

/// An element `name` + "s" with a child `name` for each entry; an empty map writes nothing.
void WriteIds(QDomDocument& document, QDomElement& parent, const QString& name, const QMap<int, int>& ids);
bool ReadIds(const QDomElement& element, QMap<int, int>& ids);
bool ReadId(const QDomElement& element, QMap<int, int>& ids);

QDomElement WritePoints(QDomDocument& document, QDomElement& parent, const QString& name, vtkPoints* points);
QDomElement WritePoints(QDomDocument& document, QDomElement& parent, const QString& name, vtkPoints* points,
                        xSaveProject* project);
bool ReadPoints(const QDomElement& element, vtkPoints* points);
bool ReadPoints(const QDomElement& element, vtkPoints* points, xLoadProject* project);

/// Triangles.
QDomElement WriteFaces(QDomDocument& document, QDomElement& parent, const QString& name, vtkCellArray* faces);
bool ReadFaces(const QDomElement& element, vtkCellArray* faces);

QDomElement WriteMesh(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* mesh);
QDomElement WriteMesh(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* mesh,
                      xSaveProject* project);
bool ReadMesh(const QDomElement& element, xPolyData* mesh);
bool ReadMesh(const QDomElement& element, xPolyData* mesh, xLoadProject* project);

QDomElement WriteLines(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* lines,
                       xSaveProject* project);
bool ReadLines(const QDomElement& element, xPolyData* lines, xLoadProject* project);

QDomElement WriteTransform(QDomDocument& document, QDomElement& parent, const QString& name, vtkTransform* transform);
bool ReadTransform(const QDomElement& element, vtkTransform* transform);
bool ReadTransform(const QDomElement& element, vtkTransform* transform, xLoadProject* project);

bool ReadVolume(const QDomElement& element, vtkImageData* volume);
bool ReadVolume(const QDomElement& element, vtkImageData* volume, xLoadProject* project);
bool ReadByteArray(const QDomElement& element, QByteArray& bytes, xLoadProject* project);

QDomElement WriteImage(QDomDocument& document, QDomElement& parent, const QString& name, const QImage& image,
                       xSaveProject* project);
bool ReadImage(const QDomElement& element, QImage& image, xLoadProject* project);

}  // namespace xSerializeLibrary
