/*
 * Adds and deletes studies, series, pictures, meshes and projects, keeping the files under Storage
 * in step with the database's lists. Each function first asks whether the database can be written
 * or whether the given names are plain ones, and changes nothing if not. Where both files and
 * lists change, the order decides what an interruption leaves behind, and a full disk gets an
 * order of its own in the deletions of studies and series.
 */
#include "VexelOpen/browser/window/StudiesUtil.h"

#include <QCoreApplication>
#include <QDir>

#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/studyFolders.h"
#include "VexelOpen/study/studyNames.h"
#include "foundation/projects/ProjectFileSuffixes.h"

namespace {

// Tells a lack of room from other reasons why the lists can't be written: in that case deleting
// files first can help.
bool IsFull(const QString& folder) {
    return VexelOpen::getFreeDiskSpaceInGB(folder) < 0.01;
}

}  // namespace

/// Moves the folder out of the way, changes the lists, then deletes it: the lists never name what is half gone. When
/// the program ends in between, its next start does the rest.
Status StudiesUtil::deleteStudy(TDatabase& database, const QString& studyId) {
    // The name becomes part of a path that is deleted with all it holds, so it must not be empty
    // or lead elsewhere.
    if (!isFolderName(studyId)) return Fail(Failure::Kind::BadInput, "Select study to delete first!");
    if (Status may = database.checkWritable(); !may) return may;
    const QString storage = database.folder() + "/Storage/", folder = storage + studyId;
    const QString aside = storage + deletedPrefix + studyId;
    // An earlier deletion may have left a folder under this name, and the renaming below would
    // fail on it.
    if (Status cleared = rmDir(aside); !cleared) return cleared;
    // A study whose folder is gone can still be taken off the lists.
    const bool isThere = QFileInfo::exists(folder);
    if (isThere && !QDir().rename(folder, aside))
        return Fail(Failure::Kind::Io,
                    "The folder \"" + folder.toStdString() +
                        "\" can't be removed. Please check file permissions (e.g. it might be read only).");
    DatabaseChange change;
    change.removeStudyWithAll(studyId);
    Status written = database.writeDom(change);
    if (!written && isThere && IsFull(storage)) {
        // The lists need the room that the files give.
        if (Status removed = rmDir(aside); !removed) return removed;
        // The files are gone by now, so there is no way back: if this second attempt fails too,
        // the lists still name the study.
        return database.writeDom(change);
    }
    if (!written) {
        // The lists still name the study, so its folder goes back to where they expect it.
        if (isThere) QDir().rename(aside, folder);
        return written;
    }
    return rmDir(aside);
}

// Changes the lists first and then deletes the folder, without moving it aside. If writing fails
// for another reason than a full disk, the files stay untouched.
Status StudiesUtil::deleteSeries(TDatabase& database, const QString& studyId, const QString& seriesId) {
    if (!isFolderName(studyId) || !isFolderName(seriesId))
        return Fail(Failure::Kind::BadInput, "Select series to delete first!");
    if (Status may = database.checkWritable(); !may) return may;
    const QString folder = database.folder() + "/Storage/" + studyId + '/' + seriesId;
    DatabaseChange change;
    change.removeImagesDom(studyId, seriesId);
    change.removeSeriesDom(studyId, seriesId);
    const Status written = database.writeDom(change);
    if (!written && !IsFull(folder)) return written;
    const Status removed = rmDir(folder);
    // Reached with the lists written or the disk full. If they are written, or the folder couldn't
    // be removed, the removal's result counts. Otherwise there is room now, and the lists are
    // written again.
    return written || !removed ? removed : database.writeDom(change);
}

// Copies a picture into the study's series of saved images and enters it in the lists. The ways
// that succeed end in Keep(), while a failure returns without it.
Status StudiesUtil::importBMP(TDatabase& database, const QString& file, const QString& studyId) {
    if (Status may = database.checkWritable(); !may) return may;
    const QString series = TSeries::savedImages, name = QFileInfo(file).fileName();
    const QString folder = database.folder() + "/Storage/" + studyId + '/' + series;
    if (Status made = StorageFiles::MakeFolder(folder); !made) return made;
    const QString copy = folder + '/' + name;
    StorageFiles storage(database.folder());
    // A file of the same name that is already there is used as it is and not overwritten.
    if (!QFile::exists(copy)) {
        if (Status copied = storage.Copy(file, copy); !copied) return copied;
        // The copy is flushed before the lists name it.
        if (Status flushed = storage.Flush(); !flushed) return flushed;
    }
    // The picture is listed already, so the count must not go up again.
    if (database.loadDataDom(studyId, series, name)) return storage.Keep();

    DatabaseRow picture;
    const DatabaseRow known = database.returnSeriesDom(studyId, series);
    picture.setKeyValue("study_instance_UID", studyId);
    picture.setKeyValue("series_instance_UID", series);
    // Takes over the two ids that both rows need, before the picture's row gets the fields of its
    // own.
    DatabaseRow row = picture;
    row.setKeyValue("series_description", QCoreApplication::translate("QApplication", "Saved images"));
    // A text that is no number reads as 0, so a count of 4 becomes 5 and a series without one
    // starts at 1.
    row.setKeyValue("images_count", QString::number(known.value("images_count").toInt() + 1));
    picture.setKeyValue("image_filename", name);
    picture.setKeyValue("image_type", "bmp");
    picture.setKeyValue("image_comment", "screenshot");
    DatabaseChange change;
    change.addNodeToSerDom(row);
    change.addNodeToDom(picture);
    if (Status written = database.writeDom(change); !written) return written;
    return storage.Keep();
}

Status StudiesUtil::deleteMesh(const TDatabase& database, const QString& file) {
    if (Status may = database.checkWritable(); !may) return may;
    if (!QFile::remove(file)) return Fail(Failure::Kind::Io, "The file can't be removed: " + file.toStdString());
    // The path without the last suffix: "jaw.v2.stl" gives "jaw.v2". Meshes that differ in the
    // suffix alone share their preview pictures, so these stay as long as another such mesh is
    // there.
    const QString name = QFileInfo(file).path() + '/' + QFileInfo(file).completeBaseName();
    for (const char* other : {".stl", ".ply", ".obj", ".off", ".x3d"})
        if (QFile::exists(name + other)) return {};  // which may have the same companions
    // Results are ignored here: a companion may not exist, and the mesh itself is already gone.
    for (const char* companion : {".thumb.png", ".png", ".jpg"}) QFile::remove(name + companion);
    return {};
}

Status StudiesUtil::deletePicture(TDatabase& database, const QString& file, const QString& studyId) {
    if (Status may = database.checkWritable(); !may) return may;
    if (!QFile::remove(file)) return Fail(Failure::Kind::Io, "The file can't be removed: " + file.toStdString());
    const QString series = TSeries::savedImages, name = QFileInfo(file).fileName();
    // A picture that the lists don't name is done once its file is removed.
    if (!database.loadDataDom(studyId, series, name)) return {};
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", studyId);
    row.setKeyValue("series_instance_UID", series);
    const int count = database.returnSeriesDom(studyId, series).value("images_count").toInt();
    // The count may be missing or already 0, and must not become negative.
    row.setKeyValue("images_count", QString::number(std::max(0, count - 1)));
    DatabaseChange change;
    change.addNodeToSerDom(row);
    change.removeImageDom(studyId, series, name);
    return database.writeDom(change);
}

Status StudiesUtil::deleteProject(const TDatabase& database, const QString& projectDir, const QString& name) {
    if (Status may = database.checkWritable(); !may) return may;
    if (!isFolderName(name)) return Fail(Failure::Kind::BadInput, "Select project to delete first!");
    // Goes on after a file that can't be removed, so that the message names all that is left and
    // not just the first.
    QStringList left;
    for (const QString& suffix : ProjectFileSuffixes::GetAllProjectSaveFileSuffixes()) {
        const QFileInfo file(projectDir + '/' + name + '.' + suffix);
        if (!file.exists()) continue;
        // A project's save can be a folder as well as a file, and each needs its own way of
        // deleting.
        if (file.isDir() ? !rmDir(file.filePath()) : !QFile::remove(file.filePath())) left << file.fileName();
    }
    if (left.isEmpty()) return {};
    return Fail(Failure::Kind::Io, "These files can't be removed:\n" + left.join('\n').toStdString());
}
