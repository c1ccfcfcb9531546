/*
 * Reads image files as textured meshes and places them in the middle of the objects already in the
 * document. Import first reads the files in a job with progress, then makes the objects and adds
 * them in one call. A file that can't be read doesn't hold up the others: its error is collected
 * and shown at the end. Cancelling, in contrast, returns before the document is touched.
 */
#include "VexelView/cad/workflows/PictureImport.h"

#include <vtkTransform.h>

#include <QDir>

#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/SpaceView.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/meshes/pictures.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

// Types other than left, right and top count as front.
static xFileUtils::PictureSide SideOf(TCADObjectType type) {
    using Side = xFileUtils::PictureSide;
    return type == TCADObjectType::LeftPicture    ? Side::Left
           : type == TCADObjectType::RightPicture ? Side::Right
           : type == TCADObjectType::TopPicture   ? Side::Top
                                                  : Side::Front;
}

Result<xFileUtils::ImportedMesh> PictureImport::Read(const Picture& picture) {
    // The function in `map` runs only for a file that was read; an error passes through unchanged.
    // The object is named after the file up to its last dot, so "smile.2.jpg" gives "smile.2".
    return xFileUtils::ReadPictureFile(picture.file, SideOf(picture.type)).map([&](xFileUtils::MeshFile&& read) {
        return xFileUtils::ImportedMesh{std::move(read), QFileInfo(picture.file).completeBaseName(), {}, {}};
    });
}

void PictureImport::Import(xDocument& document, const std::vector<Picture>& pictures) {
    std::vector<Result<xFileUtils::ImportedMesh>> read;
    const Status done = RunWithProgress(QObject::tr("Import From Image File"), [&](Job& job) -> Status {
        for (const Picture& picture : pictures) {
            if (job.IsCancelled()) return Cancelled();
            // Failures are kept too, so that read[i] belongs to pictures[i] in the loop below.
            read.push_back(Read(picture));
            job.Report(static_cast<double>(read.size()) / static_cast<double>(pictures.size()));
        }
        return {};
    });
    if (!Succeeded(done, QObject::tr("Import Picture"))) return;
    ml::vec3d middle;
    const auto& others = document.GetVisualObjects();
    for (const auto& other : others) {
        ml::vec3d center;
        other->GetCenter(center.data(), false);
        // The mean of the centres, in which a small object weighs as much as a large one: centres
        // at 0 and 10 give 0/2 + 10/2 = 5. Without objects the loop doesn't run, so nothing is
        // divided by zero.
        middle += center / static_cast<double>(others.size());
    }
    std::vector<std::shared_ptr<xMeshLabel>> objects;
    QStringList problems;
    for (std::size_t i = 0; i < read.size(); ++i) {
        if (!read[i]) {
            problems << QString::fromStdString(read[i].error().text);
            continue;
        }
        objects.push_back(ImportedObject::Make(*read[i], pictures[i].type, pictures[i].file));
        vtkNew<vtkTransform> place;
        // Moves the centre of the picture onto the middle: with the middle at 5 and the centre at
        // 2, the shift is 3.
        place->Translate((middle - ml::vec3d(read[i]->content.mesh->GetCenter())).data());
        objects.back()->SetTransform(place);
    }
    ScanImport::Add(document, {objects.begin(), objects.end()}, QObject::tr("Import Picture"));
    // From its edge a picture can't be seen.
    if (xView* const view = SpaceView(); view && !objects.empty())
        objects.back()->UpdateCameraToImageCenter(view, true);
    if (!problems.isEmpty()) xError::ShowError(ScanImport::List(problems), QObject::tr("Error"));
}

QStringList PictureImport::FindSaved(const TMainForm& form) {
    QStringList files;
    // Without a project the path below would start at the root of the disk.
    if (form.ProjectFolder().isEmpty()) return files;
    // For the project folder "/work/case" this is "/work/SavedImages".
    const QDir folder(QDir::cleanPath(form.ProjectFolder() + "/../SavedImages"));
    for (const QFileInfo& file :
         folder.entryInfoList({"*.jpg", "*.png", "*.bmp"}, QDir::Files, QDir::Name | QDir::IgnoreCase))
        files << file.absoluteFilePath();
    return files;
}
