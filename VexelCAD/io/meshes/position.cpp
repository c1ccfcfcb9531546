/*
 * Reads the placement of a mesh from an XML file that lies beside it. FindValues looks for "tras"
 * elements at any depth, and ReadValues puts the numbers below them into a matrix that starts as
 * the identity, so cells that aren't given keep their value.
 */
#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <QDomDocument>
#include <QFileInfo>
#include <cmath>

#include "VexelCAD/io/meshes/MeshFiles.h"

#include "VexelCAD/io/ReadXml.h"

namespace {

using Matrix = std::array<double, 16>;

/// Reads the values below an element of the matrix; false when one isn't a number.
bool ReadValues(const QDomElement& parent, Matrix& matrix) {
    // The first digit is the column and the second the row, while cells count row by row: "r01" is
    // row 1, column 0, so cell 4.
    static const std::map<QString, int> cells{{"r00", 0}, {"r01", 4}, {"r02", 8},  {"r10", 1}, {"r11", 5}, {"r12", 9},
                                              {"r20", 2}, {"r21", 6}, {"r22", 10}, {"t0", 3},  {"t1", 7},  {"t2", 11}};
    for (QDomElement child = parent.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (const auto cell = cells.find(child.tagName()); cell != cells.end()) {
            bool isNumber = false;
            matrix[cell->second] = static_cast<double>(child.text().toFloat(&isNumber));
            if (!isNumber) return false;
        }
        if (!ReadValues(child, matrix)) return false;
    }
    return true;
}

bool FindValues(const QDomNode& node, Matrix& matrix) {
    for (QDomElement child = node.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
        if (!(child.tagName() == "tras" ? ReadValues(child, matrix) : FindValues(child, matrix))) return false;
    return true;
}

}  // namespace

vtkSmartPointer<vtkTransform> xFileUtils::ReadPositionFile(const QString& meshPath) {
    const QFileInfo mesh(meshPath);
    // Only the last suffix is replaced: "a.b.stl" leads to "a.b.pos".
    const auto document = ReadXmlFile(mesh.path() + "/" + mesh.completeBaseName() + ".pos");
    Matrix matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    if (!document || !FindValues(*document, matrix)) return nullptr;
    const auto transform = vtkSmartPointer<vtkTransform>::New();
    transform->SetMatrix(matrix.data());
    // A scan would vanish in a place without extent.
    const double size = transform->GetMatrix()->Determinant();
    return std::isfinite(size) && std::abs(size) > 1e-6 ? transform : nullptr;
}
