#pragma once

class QByteArray;
class xPolyData;

/// File formats for meshes, by the numbers that settings and dialogs use.
enum class TIOMeshFormat { STL = 0, X3D = 1, OBJ = 2, PLY = 3, OFF = 5 };

namespace xOpenMeshLibrary {

/// Puts the mesh into `out` as the text of an STL, OBJ, PLY or OFF file with six digits. False, and nothing changed,
/// for an empty mesh and for other formats; an X3D file is an enciphered OBJ text.
bool LoadMeshToStreamData(QByteArray& out, xPolyData* mesh, TIOMeshFormat format);

}  // namespace xOpenMeshLibrary
