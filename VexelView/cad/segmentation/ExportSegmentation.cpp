/*
 * Writes a labelled scan as three text files that share a base name: point coordinates, one label
 * per point, and a coloured mesh. The texts are built completely in memory before the first file
 * is opened. Line i of the points and of the labels, and vertex i of the mesh, all describe the
 * same point.
 */
#include "VexelView/cad/segmentation/ExportSegmentation.h"

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "foundation/files/WriteFile.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

namespace {

// Six significant digits, so 12.3456789 is written as 12.3457.
QByteArray Numbers(const ml::vec3f& p) {
    return QByteArray::number(p.x, 'g', 6) + ' ' + QByteArray::number(p.y, 'g', 6) + ' ' +
           QByteArray::number(p.z, 'g', 6);
}

/// Grey for the first place of the jaw, and lighter from place to place.
QByteArray Color(int tooth) {
    if (tooth == 0) return "0 0 0";
    // Steps count from the tooth's place less one. For place 3 that is 2 * 12.8 = 25.6, rounded to
    // 26, plus 32, and 2 * 8.5333338, rounded to 17, plus 64, which gives "58 81 58".
    const auto shade = [at = SegmentationWorkflow::PlaceOf(tooth) - 1](double step, int first) {
        return QByteArray::number(static_cast<int>(std::lround(at * step)) + first);
    };
    return shade(12.8, 32) + ' ' + shade(8.5333338, 64) + ' ' + shade(12.8, 32);
}

}  // namespace

void ExportSegmentation(const SegmentationDesign& design, QWidget* parent) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    const ToothLabels& labels = design.Labels();
    const QString folder = ReadStringSetting({}, "Export_STL_Folder", QDir::homePath() + "/Desktop");
    const QString path =
        QFileDialog::getSaveFileName(parent, QObject::tr("Export Segmentation"), folder + "/crownSegmentation.pts",
                                     "(*.pts)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    const QFileInfo chosen(path);
    const QString stem = chosen.path() + '/' + chosen.completeBaseName();
    // The dialog's own question is turned off because it would know only the chosen file. This one
    // covers all three.
    const bool exists = chosen.exists() || QFileInfo::exists(stem + ".seg") || QFileInfo::exists(stem + ".off");
    if (exists &&
        xError::ShowError(QObject::tr("Overwrite existing files?"), QObject::tr("Warning"), true, parent, true) != 0)
        return;
    QByteArray places, teeth, mesh;
    // Without exactly one label per point nothing is built. The empty texts then lead to the error
    // message below, and no file is touched.
    if (scan && scan->Points().size() == labels.size()) {
        // The header of a coloured OFF file gives the counts of vertices, faces and edges; the
        // edges are written as 0.
        mesh = "COFF\n" + QByteArray::number(scan->GetNumberOfPoints()) + ' ' +
               QByteArray::number(scan->GetNumberOfPolys()) + " 0\n";
        for (std::size_t i = 0; i < labels.size(); ++i) {
            const QByteArray place = Numbers(scan->Points()[i]);
            places += place + '\n';
            teeth += QByteArray::number(labels[i]) + '\n';
            mesh += place + ' ' + Color(labels[i]) + " 255\n";
        }
        for (const auto& [a, b, c] : scan->Triangles())
            mesh += "3 " + QByteArray::number(a) + ' ' + QByteArray::number(b) + ' ' + QByteArray::number(c) + '\n';
    }
    // Stops at the first file that fails; those written before it stay.
    for (const auto& [name, bytes] :
         {std::pair(path, &places), std::pair(stem + ".seg", &teeth), std::pair(stem + ".off", &mesh)})
        if (bytes->isEmpty() || !WriteFile(name, *bytes))
            return (void)xError::ShowError(QObject::tr("Error writing to file!") + '\n' + name, QObject::tr("Error"));
}
