// What VexelOpen deletes, each after a question.

#include <QFile>

#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "foundation/widgets/xError.h"

bool VexelOpen::AskToDelete(const QString& question) {
    return xError::ShowError(question, tr("Remove file"), true, this, true) == 0;
}

namespace {
void Report(const Status& done, QWidget* parent) {
    if (!done)
        xError::ShowError(QString::fromStdString(done.error().text), VexelOpen::tr("File delete failed"), false,
                          parent);
}
}  // namespace

void VexelOpen::deleteStdPressed(const QString& studyId) {
    const StudyModel* const study = m_list->database().getStudyById(studyId);
    if (!study) return;
    if (!AskToDelete(tr("Delete the patient \"%1\" with all images and projects?\nThe operation is not reversible.")
                         .arg(study->patientName())))
        return;
    Report(StudiesUtil::deleteStudy(m_database, studyId), this);
    m_list->reloadStudies();
}

void VexelOpen::deleteSerPressed(const QString& studyId, const QString& seriesId) {
    if (!AskToDelete(tr("Delete selected series?"))) return;
    Report(StudiesUtil::deleteSeries(m_database, studyId, seriesId), this);
    m_list->reloadAndSelectStudy(studyId);
}

void VexelOpen::deleteProjectPressed(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = m_list->database().getProjectByName(studyId, projectName);
    if (!project) return;
    if (!AskToDelete(
            tr("The project will be deleted from the Local database.\nThe operation is not reversible.\nDo you "
               "want to proceed?")))
        return;
    Report(StudiesUtil::deleteProject(project->projectDir(), projectName), this);
    m_list->updateStudy(studyId);
}

void VexelOpen::deleteFilePressed(const QString& studyId, const QString& fileName) {
    const FileItemModel* const file = m_list->database().getFileByName(studyId, fileName);
    if (!file || !AskToDelete(tr("Delete selected file?"))) return;
    const QFileInfo info(file->filepath());
    if (!QFile::remove(info.filePath()))
        Report(Fail(Failure::Kind::Io, "The file can't be removed: " + info.filePath().toStdString()), this);
    else if (file->type() == "stl")
        QFile::remove(info.path() + '/' + info.completeBaseName() + ".thumb.png");
    m_list->updateStudy(studyId);
}
