/*
 * Writes the meshes of objects to files, either in a format the user picked or as STL for the
 * milling program. Run and ToMillbox ask for one path and hand over to WriteAll, which works out a
 * file for each object, asks once about all that would be overwritten, and only then writes. A
 * failure with one object doesn't stop the others; the problems are collected and told together at
 * the end.
 */
#include "VexelCAD/views/menu/ExportObjects.h"

#include <vtkTransform.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <map>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

namespace {

using Place = xVisualObject::TExportToFileTransform;

// Each writer has the same signature, so that Write needn't know the format. Those for STL, X3D
// and OFF leave the texture unused.
struct Form {
    const char* suffix;
    const char* name;
    Status (*write)(const QString& path, xPolyData* mesh, vtkImageData* texture);
};

const Form& FormOf(ExportObjects::Format format) {
    using xFileUtils::OBJWrite, xFileUtils::PLYWrite;
    // The order has to be that of ExportObjects::Format, whose value is the index here. A new
    // format needs its row at the same place.
    static constexpr Form forms[]{
        {".stl", "STL",
         [](const QString& path, xPolyData* mesh, vtkImageData*) { return xFileUtils::STLWrite(path, mesh); }},
        {".obj", "OBJ", &OBJWrite},
        {".ply", "PLY", &PLYWrite},
        {".x3d", "X3D",
         [](const QString& path, xPolyData* mesh, vtkImageData*) { return xFileUtils::X3DWrite(path, mesh); }},
        {".off", "OFF",
         [](const QString& path, xPolyData* mesh, vtkImageData*) { return xFileUtils::OFFWrite(path, mesh); }},
    };
    return forms[static_cast<int>(format)];
}

/// UJ for an upper jaw.
QString Initials(const xVisualObject& object) {
    const char* const type = GetObjectTypeInfo(object.GetType()).name;
    if (!type) return "?";
    QString initials;
    // Skipping empty parts makes sure that each word has a first letter. The type is translated
    // first, so the initials follow the user's language.
    for (const QString& word : QObject::tr(type).split(QRegularExpression("\\s+"), Qt::SkipEmptyParts))
        initials += word[0];
    return initials;
}

/// Names of objects may hold anything; those of files may not.
QString InFileName(QString name) {
    // "A/B: 1" becomes "A_B_ 1". Different names can become the same in this way, so FilesOfMany
    // compares them only afterwards.
    return name.replace(QRegularExpression(R"([/\\:*?"<>|\x00-\x1f])"), "_");
}

// Holds the substitute until it is written. The name in error messages and the link to the plan
// still come from `object`.
struct Output {
    xVisualObject* object;
    std::shared_ptr<xVisualObject> substitute;  ///< written in its place, or null
    QString path;

    const xVisualObject& Written() const { return substitute ? *substitute : *object; }
};

/// As milling machines take it: upper jaws lie on their back.
void TurnForMilling(xPolyData& mesh) {
    // VTK applies the step added last first: the centre goes to the origin, the mesh turns by
    // half, and it goes back. With the centre at z = 5, a point at z = 8 ends at z = 2 and x
    // stays. Being a turn and not a mirroring, it keeps the triangles facing outwards.
    const double* const middle = mesh.GetCenter();
    vtkNew<vtkTransform> turn;
    turn->Translate(middle);
    turn->RotateX(180);
    turn->Translate(-middle[0], -middle[1], -middle[2]);
    mesh.TransformPoints(turn, false);
}

Status Write(const Output& output, const Form& form, Place place, bool milled) {
    const xVisualObject& written = output.Written();
    // If the mesh can't be had, its error is passed on and no file is written.
    return written.GetMeshForExport(place).and_then([&](const xPolyDataPtr& mesh) {
        if (place == Place::World) {
            // Lasts for this block only. The transform is that of the document's object, even when
            // a substitute is written.
            const studyframe::Writing writing(PlanLink::TransformOf(*output.object));
            studyframe::Move(*mesh, studyframe::ToFile());
        }
        if (milled && written.GetMaxilla()) TurnForMilling(*mesh);
        return form.write(output.path, mesh.get(), written.GetTextureImage());
    });
}

/// Returns the files that were written. Others were refused by the user, or their failure told.
QStringList WriteAll(const std::vector<xVisualObject*>& objects, const QString& path, const Form& form, Place place,
                     bool milled, QWidget* parent) {
    // Comes before any question or file: a refusal ends the export with nothing written.
    if (ExportObjects::MayLeave && !ExportObjects::MayLeave(objects)) return {};
    // A single object gets exactly the path the user chose; several get names made from it.
    const QStringList files =
        objects.size() == 1 ? QStringList(path) : ExportObjects::FilesOfMany(path, form.suffix, objects);
    std::vector<Output> outputs;
    // The number of outputs so far is the index of the object at hand, so the first takes
    // files[0]. This needs FilesOfMany to keep the order of the objects.
    for (xVisualObject* const object : objects)
        outputs.push_back(
            {object, xDocument::GetInstance()->GetExportToFileObject(object), files[static_cast<int>(outputs.size())]});
    // The names of several objects, and the files of textures.
    QStringList replaced;
    for (const Output& output : outputs)
        replaced << xFileUtils::FilesWritten(output.path, output.Written().GetTextureImage());
    if (!ExportObjects::MayReplace(replaced, parent)) return {};

    QStringList written, problems;
    const Status done = RunWithProgress(QObject::tr("Export To File"), [&](Job& job) -> Status {
        // Cancelling takes effect between two objects; a file once begun is finished.
        for (const Output& output : outputs) {
            if (job.IsCancelled()) return Cancelled();
            if (const Status one = Write(output, form, place, milled); one)
                written << output.path;
            else
                problems << output.object->GetName() + ": " + QString::fromStdString(one.error().text);
        }
        return {};
    });
    if (!done && done.error().kind != Failure::Kind::Cancelled) problems << QString::fromStdString(done.error().text);
    if (!problems.isEmpty()) xError::ShowError(problems.join('\n'), QObject::tr("Error"));
    // After a cancellation the list is empty, although files written before it stay on the disk.
    // ToMillbox therefore starts nothing in that case.
    return done ? written : QStringList();
}

/// Where the user says it is, the first time. Empty when it isn't there.
QString FindMillbox(QWidget* parent) {
    // The remembered folder is checked each time, so the user is asked again if the program has
    // moved. A newly chosen folder is remembered only when the program is in it.
    const QString name = "Millbox.exe",
                  known = ReadStringSetting("Millbox", "Path", QCoreApplication::applicationDirPath());
    if (QFileInfo::exists(QDir(known).filePath(name))) return QDir(known).filePath(name);
    const QString folder = QFileDialog::getExistingDirectory(parent, QObject::tr("Browse to") + " " + name, known,
                                                             QFileDialog::ShowDirsOnly);
    if (folder.isEmpty()) return {};
    if (!QFileInfo::exists(QDir(folder).filePath(name))) {
        xError::ShowError(QObject::tr("Millbox.exe has not been found!"), QObject::tr("Error"));
        return {};
    }
    WriteStringSetting("Millbox", "Path", folder);
    return QDir(folder).filePath(name);
}

}  // namespace

// While this is empty, WriteAll asks nobody and goes on.
std::function<bool(const std::vector<xVisualObject*>&)> ExportObjects::MayLeave;

bool ExportObjects::IsPossible(const xVisualObject& object) {
    // Values of the object type's enum as plain numbers, so a change to the numbering there has to
    // be carried over here.
    static const std::set<int> never{33, 34, 35, 36, 37, 38, 39,  40,  41,  42,  43,  51,  52,  64,  70,
                                     71, 72, 73, 96, 97, 98, 127, 184, 185, 186, 187, 209, 210, 215, 233};
    return !object.GetDisableExport() && !never.contains(static_cast<int>(object.GetType())) &&
           object.GetMesh()->HasPointsPolys();
}

QStringList ExportObjects::FilesOfMany(const QString& chosen, const QString& suffix,
                                       const std::vector<xVisualObject*>& objects) {
    // Two objects named "Crown" with the initials UJ and a chosen "case.stl" give
    // "case_UJ_Crown_1.stl" and "case_UJ_Crown_2.stl"; a single one gives "case_UJ_Crown.stl". The
    // result has one file for each object, in the same order.
    const QString stem = chosen.endsWith(suffix, Qt::CaseInsensitive) ? chosen.chopped(suffix.size()) : chosen;
    std::map<QString, int> alike;
    // Counted without regard to case, as "crown" and "Crown" are one file on Windows. Initials
    // don't count, so objects of different types with the same name are numbered, too.
    for (const xVisualObject* const object : objects) ++alike[InFileName(object->GetName()).toLower()];
    QStringList files;
    for (const xVisualObject* const object : objects) {
        const QString name = InFileName(object->GetName()), file = stem + "_" + Initials(*object) + "_" + name;
        // After two called "Crown", an object really called "Crown_1" starts without a number,
        // finds "case_UJ_Crown_1.stl" taken and becomes "case_UJ_Crown_1_1.stl".
        int number = alike[name.toLower()] > 1 ? 1 : 0;
        const auto numbered = [&] { return file + (number > 0 ? QString("_%1").arg(number) : QString()) + suffix; };
        // A name may look like another one with its number.
        while (files.contains(numbered(), Qt::CaseInsensitive)) ++number;
        files << numbered();
    }
    return files;
}

QString ExportObjects::Propose(const xVisualObject& object, const QString& suffix) {
    const QString folder =
        ReadStringSetting("ExportToFile", "Path", QStandardPaths::writableLocation(QStandardPaths::DesktopLocation));
    return QDir(folder).filePath(Initials(object) + "_" + InFileName(object.GetName()) + suffix);
}

bool ExportObjects::MayReplace(const QStringList& files, QWidget* parent) {
    QStringList there;
    for (const QString& file : files)
        if (QFileInfo::exists(file)) there << QFileInfo(file).fileName();
    // The user is asked only when something would be lost. Of the answers, only 0 lets the export
    // go on.
    if (there.isEmpty()) return true;
    xError::QtShowErrorConfig question(QObject::tr("Overwrite"), true, parent, true, true);
    question.cautious = true;
    return xError::ShowError(QObject::tr("Overwrite existing files?") + '\n' + there.join(", "), question) == 0;
}

void ExportObjects::Run(const std::vector<xVisualObject*>& objects, Format format, QWidget* parent) {
    if (objects.empty()) return;
    const Form& form = FormOf(format);
    Place place = Place::World;
    // Only in this mode is there a choice. The answer 0 selects Place::Export, for which Write
    // leaves out the move into the file's frame.
    if (xDocument::GetInstance()->GetMode() == TMode::CAD_RECONSTRUCTION &&
        xError::ShowError(QObject::tr("Do you want to keep original data position?"),
                          QString("%1 ").arg(form.name) + QObject::tr("Export"), true, parent, true) == 0)
        place = Place::Export;
    // The file dialog mustn't ask about overwriting: the suffix and the names for several objects
    // are settled later, and WriteAll asks about the real files.
    QString path = QFileDialog::getSaveFileName(
        parent, QObject::tr("Select File"), Propose(*objects.front(), form.suffix),
        QString("%1 ").arg(form.name) + QObject::tr("File") + QString(" (*%1)").arg(form.suffix), nullptr,
        QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    WriteStringSetting("ExportToFile", "Path", QFileInfo(path).absolutePath());
    // "case" becomes "case.stl", while "CASE.STL" stays as it is.
    if (!path.endsWith(form.suffix, Qt::CaseInsensitive)) path += form.suffix;
    WriteAll(objects, path, form, place, false, parent);
}

void ExportObjects::ToMillbox(const std::vector<xVisualObject*>& objects, bool existingBlank, QWidget* parent) {
    const QString program = FindMillbox(parent);
    if (program.isEmpty()) return;
    if (objects.empty())
        return (void)xError::ShowError(QObject::tr("Protected object(s) cannot be exported!"), QObject::tr("Error"));
    const Form& form = FormOf(Format::Stl);
    QString path =
        QFileDialog::getSaveFileName(parent, QObject::tr("Select File"), Propose(*objects.front(), form.suffix),
                                     "STL File (*.stl)", nullptr, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    if (!path.endsWith(form.suffix, Qt::CaseInsensitive)) path += form.suffix;
    // The first file opens the blank, the others join it.
    for (const QString& file : WriteAll(objects, path, form, Place::World, true, parent)) {
        // The exchange returns the old value and leaves true. With `existingBlank` false, the
        // first file gets NEWJOB= and the following ones ADDTOEXISTINGJOB=; with true, all of them
        // join.
        const QString word = std::exchange(existingBlank, true) ? "ADDTOEXISTINGJOB=" : "NEWJOB=";
        // The program runs on by itself and isn't waited for. The first failed start ends the
        // loop, so the error is told once and not for each file.
        if (QProcess::startDetached(program, {word + file})) continue;
        xError::ShowError(QObject::tr("%1 can't be started. The files are written.").arg(program),
                          QObject::tr("Error"));
        return;
    }
}
