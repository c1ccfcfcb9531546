/*
 * Finds where a scan lies from files in its folder. A position file goes first, then documents
 * that name the scan, and last the newest order export, which names none and so gives every scan
 * in the folder the same place. The first source with a usable transform wins; one that is
 * damaged, lacks numbers or would flatten the scan is passed over and the search goes on.
 */
#include "VexelView/scans/SideFiles.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <QDir>
#include <QDomDocument>
#include <QRegularExpression>
#include <cmath>
#include <vector>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/meshes/MeshFiles.h"

namespace {

using Values = std::vector<double>;

// Anything but sixteen numbers gives the identity, so a matrix that is missing changes nothing
// when combined. VTK reads the numbers row by row, hence the transposing of those written by
// columns.
vtkSmartPointer<vtkMatrix4x4> MatrixOf(const Values& values, bool byColumns) {
    auto matrix = vtkSmartPointer<vtkMatrix4x4>::New();
    if (values.size() != 16) return matrix;
    matrix->DeepCopy(values.data());
    if (byColumns) matrix->Transpose();
    return matrix;
}

/// Null when a scan would vanish there.
vtkSmartPointer<vtkTransform> Placing(vtkMatrix4x4* first, vtkMatrix4x4* last = nullptr) {
    auto place = vtkSmartPointer<vtkTransform>::New();
    // vtkTransform multiplies from the right by default: what is concatenated later acts on a
    // point earlier. So the point goes through first and then through last.
    if (last) place->Concatenate(last);
    place->Concatenate(first);
    // The determinant is the factor by which volume grows. A scale of 0.02 on each axis gives
    // 0.000008 and passes, 0.005 gives 0.000000125 and doesn't. Mirrored places have a negative
    // one and pass by their absolute value.
    const double size = place->GetMatrix()->Determinant();
    return std::isfinite(size) && std::abs(size) > 1e-6 ? place : nullptr;
}

/// The numbers below all elements of that name; false when one isn't a number.
bool ReadCells(const QDomElement& entry, const QString& name, Values& values) {
    static const QRegularExpression cell("^_[0-3][0-3]$");
    const QDomNodeList matrices = entry.elementsByTagName(name);
    for (int i = 0; i < matrices.size(); ++i)
        for (QDomElement one = matrices.at(i).firstChildElement(); !one.isNull(); one = one.nextSiblingElement()) {
            // Other children of the matrix are skipped without harm; only cells named _00 to _33
            // must hold numbers.
            if (!cell.match(one.tagName()).hasMatch()) continue;
            bool isNumber = false;
            // Values are taken in the order of the document and not by the cells' names. Two
            // matrices of one name give 32 values, which the callers don't take for a matrix.
            values.push_back(static_cast<double>(one.text().toFloat(&isNumber)));
            if (!isNumber) return false;
        }
    return true;
}

/// What the document says about the scan; the last entry counts.
vtkSmartPointer<vtkTransform> FindEntry(const QDomDocument& document, const QString& scan) {
    vtkSmartPointer<vtkTransform> place;
    for (const char* const kind : {"ScanFile", "ConstructionFile"}) {
        const QDomNodeList entries = document.elementsByTagName(kind);
        for (int i = 0; i < entries.size(); ++i) {
            const QDomElement entry = entries.at(i).toElement();
            QString name;
            // Both spellings occur. When an entry has both, FileName is read last and wins.
            for (const char* const tag : {"Filename", "FileName"})
                if (const QDomNodeList names = entry.elementsByTagName(tag); !names.isEmpty())
                    name = names.at(names.size() - 1).toElement().text();
            // The scan's name on disk may differ in case from what the document says.
            if (name.compare(scan, Qt::CaseInsensitive) != 0) continue;
            Values own, turned;
            if (!ReadCells(entry, "TransformationMatrix", own) || !ReadCells(entry, "ZRotationMatrix", turned))
                continue;
            // One complete matrix is enough; the other becomes the identity in MatrixOf.
            if (own.size() != 16 && turned.size() != 16) continue;
            // The turn about z is undone after the scan's own matrix, hence the inverse as the
            // last step. One with determinant 0 can't be inverted, and Placing then refuses the
            // product.
            const auto back = MatrixOf(turned, true);
            if (back->Determinant() != 0) back->Invert();
            place = Placing(MatrixOf(own, true), back);
        }
    }
    return place;
}

/// The newest export of an order, which names no scans.
QString FindOrderExport(const QDir& folder) {
    static const QRegularExpression version("\\bitero_export_.*_v(\\d+)$");
    QString newest;
    int best = -1;
    for (const QString& name : folder.entryList({"*.xml"}, QDir::Files)) {
        const auto match = version.match(QFileInfo(name).completeBaseName());
        // Versions are compared as numbers, so _v10 beats _v9, which sorting by name would put
        // last. Starting from -1 lets _v0 count.
        if (match.hasMatch() && match.captured(1).toInt() > best) best = match.captured(1).toInt(), newest = name;
    }
    return newest;
}

vtkSmartPointer<vtkTransform> FindUsed(const QDomDocument& document) {
    vtkSmartPointer<vtkTransform> place;
    const QDomNodeList entries = document.elementsByTagName("ActualUsedTransforms");
    for (int i = 0; i < entries.size(); ++i) {
        const QDomNodeList texts = entries.at(i).toElement().elementsByTagName("Transformation");
        // With several transformations in an entry nothing tells which one holds, so it is
        // skipped.
        if (texts.size() != 1) continue;
        Values values;
        for (const QString& text : texts.at(0).toElement().text().simplified().split(' ')) {
            bool isNumber = false;
            values.push_back(text.toDouble(&isNumber));
            // A word that is no number drops all before it. Exactly sixteen numbers must follow
            // the last such word, or the entry gives no place.
            if (!isNumber) values.clear();
        }
        if (values.size() == 16) place = Placing(MatrixOf(values, false));
    }
    return place;
}

}  // namespace

SidePlace ReadSidePlace(const QString& scan) {
    const QFileInfo info(scan);
    if (auto place = xFileUtils::ReadPositionFile(scan)) return {place, info.completeBaseName() + ".pos"};
    const QDir folder = info.dir();
    // The suffix is the outer loop: every scaninfo of the folder is tried before the first
    // constructioninfo.
    for (const char* const suffix : {"scaninfo", "constructioninfo"})
        for (const QFileInfo& file : folder.entryInfoList(QDir::Files, QDir::Name)) {
            // The complete suffix starts at the first dot, so jaw.ScanInfo is read and
            // jaw.v2.scaninfo isn't.
            if (file.completeSuffix().toLower() != suffix) continue;
            const auto document = ReadXmlFile(file.filePath());
            if (auto place = document ? FindEntry(*document, info.fileName()) : nullptr)
                return {place, file.fileName()};
        }
    if (const QString name = FindOrderExport(folder); !name.isEmpty()) {
        // A file that can't be read as XML counts like one without a transform.
        const auto document = ReadXmlFile(folder.filePath(name));
        if (auto place = document ? FindUsed(*document) : nullptr) return {place, name};
    }
    return {};
}
