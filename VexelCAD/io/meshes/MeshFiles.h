#pragma once

#include <QString>
#include <QStringList>
#include <vector>

#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"

class QByteArray;
class QImage;
class vtkImageData;
class vtkTransform;

/// Mesh files of every kind that the program knows. Damaged files are refused with the reason. Any thread.
namespace xFileUtils {

/// What a mesh file holds. The point data may have "Colors" and "Texture2DCoordinates".
struct MeshFile {
    xPolyDataPtr mesh;                      ///< has triangles
    vtkSmartPointer<vtkImageData> texture;  ///< null without one
    QString cam5File;                       ///< the text of the job description that came with it
    bool invalidPointsRemoved = false;      ///< points with undefined coordinates are gone, with their triangles
};

/// The suffixes, in lower case and without a dot.
const QStringList& MeshFileSuffixes();
/// For dialogs that open them.
QString MeshFileFilter(const QString& title);

/// `weld` unites points of equal coordinates, also where the texture has a seam. STL files are always welded. `format`
/// is a suffix to go by instead of the file's own.
Result<MeshFile> ReadMeshFile(const QString& path, bool weld = true, const QString& format = {});

/// One mesh made of several files.
struct ImportedMesh {
    MeshFile content;                         ///< without a mesh when no file could be read
    QString name;                             ///< of the first file
    vtkSmartPointer<vtkTransform> transform;  ///< places the mesh, as side files say; null without any
    std::vector<Failure> failures;            ///< a sentence for each file that couldn't be read, or not wholly
};
struct ImportOptions {
    bool weld = true;
    /// Red, green and blue of files without colours, when others bring some.
    std::array<unsigned char, 3> color{255, 255, 255};
};
/// Fails only when cancelled.
Result<ImportedMesh> ImportMeshFiles(const QStringList& paths, const ImportOptions& options = {},
                                     Job& job = Job::Silent());

/// The formats one by one, from memory.
Result<MeshFile> LoadSTLFromStreamData(Bytes file);
Result<MeshFile> LoadOFFFromStreamData(Bytes file);
/// Textures are looked for in the folder.
Result<MeshFile> LoadPLYFromStreamData(Bytes file, const QString& folder, bool weld);
Result<MeshFile> LoadOBJFromStreamData(Bytes file, const QString& folder, bool weld);

/// Binary STL; empty without triangles.
QByteArray LoadSTLToStreamData(xPolyData* mesh);
/// Binary PLY with the points' colours.
QByteArray LoadPLYToStreamData(xPolyData* mesh);

/// Where the side file of a mesh file places it; null without one or when it is damaged.
vtkSmartPointer<vtkTransform> ReadPositionFile(const QString& meshPath);

/// The text of the job description beside the first file that names most of these files; empty without one.
QString LoadCAM5File(const QStringList& files);

/// The name of the file in that folder that comes closest to one written in another file. Without any the name itself.
QString FindMostSimilarFile(const QString& name, const QString& folder);

}  // namespace xFileUtils
