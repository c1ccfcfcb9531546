#pragma once

#include <QByteArray>
#include <QString>
#include <optional>
#include <string>
#include <vector>

#include "foundation/Result.h"

class vtkPoints;
class xPolyData;

/// Files of a kind that the caller knows, whatever they are called. After a failure the target is as it was. Any
/// thread.
namespace xFileUtils {

/// `clean` also takes out triangles that collapse and points that no triangle uses.
Status STLLoad(const QString& path, xPolyData* mesh, bool clean);
Status OFFLoad(const QString& path, xPolyData* mesh, bool clean);
/// STL enciphered with the CAD module's password, and with that of library meshes.
Status XSTLLoad(const QString& path, xPolyData* mesh, bool clean);
Status ESTLLoad(const QString& path, xPolyData* mesh, bool clean);
/// An STL file of the program's own folder, by its name without suffix.
Status RootSTLLoad(const QString& name, xPolyData* mesh);
/// The program's own mesh files; those called .expd and .expdc are compressed.
Status PolyDataLoad(const QString& path, xPolyData* mesh, bool withColors);

/// Points from a .txt file, one a line, with commas between the coordinates. A curve that ends where it begins loses
/// its last point.
Status TXTPointsLoad(const QString& path, vtkPoints* points);

/// The plain content of an enciphered file. An empty password stands for the CAD module's.
std::optional<std::vector<unsigned char>> LoadEncryptedData(const QString& path, const std::string& password);
bool LoadEncryptedData(const QString& path, QByteArray& data, const std::string& password);
/// With the password of library meshes.
bool LoadESTLEncryptedData(const QString& path, QByteArray& data);
bool LoadData(const QString& path, QByteArray& data);

}  // namespace xFileUtils
