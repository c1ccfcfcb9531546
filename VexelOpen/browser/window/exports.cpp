// What VexelOpen packs into archives.

#include <QDir>
#include <QFileDialog>

#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "cloud/transfers/ProjectContent.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/widgets/xError.h"

// Packs the folders of patients or the files of a project into one ZIP archive. Both exports only
// collect paths and a name, and SaveZip does the rest: it refuses an empty list, asks where to
// save, and reports a failed compression. Slashes in the name become spaces, as they would
// otherwise point into subfolders.
void VexelOpen::SaveZip(const QVector<QString>& paths, const QString& name) {
    if (paths.isEmpty()) {
        xError::ShowError(tr("Nothing to export."), tr("Export ZIP"), false, this);
        return;
    }
    const QString proposed = QDir::home().filePath(QString(name).replace('/', ' ') + ".zip");
    const QString file = QFileDialog::getSaveFileName(this, tr("Export ZIP"), proposed, tr("Zip Files (*.zip)"));
    if (!file.isEmpty() && TZIPUtil::compress(paths, file, false) != 0)
        xError::ShowError(tr("The ZIP archive can't be written."), tr("Export ZIP"), false, this);
}

void VexelOpen::exportPatientsZip(const QStringList& studyIds) {
    QVector<QString> folders;
    for (const QString& study : studyIds) {
        const QString folder = m_list->database().studyFolder(study);
        // Patients without a local folder are left out. If none has one, SaveZip says that there
        // is nothing to export.
        if (QFileInfo::exists(folder)) folders << folder;
    }
    const StudyModel* const first = m_list->database().getStudyById(studyIds.value(0));
    SaveZip(folders, first ? first->patientName() : QString());
}

void VexelOpen::exportZIP(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = m_list->database().getProjectByName(studyId, projectName);
    if (!project) return;
    // Each jaw has a project of its own.
    QString patient = projectName;
    // Strips one kind of suffix at most: "Doe(Maxilla)" becomes "Doe", and the second pass is
    // skipped because the names now differ. The files of "Doe", "Doe(Maxilla)" and "Doe(Mandible)"
    // are then collected.
    for (const char* jaw : {"(Maxilla)", "(Mandible)"})
        if (patient == projectName) patient.remove(jaw);
    QVector<QString> files;
    for (const char* jaw : {"", "(Maxilla)", "(Mandible)"})
        for (const QString& file : ProjectFilesToSend(QDir::cleanPath(project->projectDir()), patient + jaw))
            files << file;
    SaveZip(files, projectName);
}
