/*
 * Fills a study's properties from a local record or a cloud project and keeps its time and state
 * in step with its projects. Unread messages go from the study to its projects; changes of their
 * time or type come back and run updateProjectBasedFields, which sorts them and takes both values
 * from the first.
 */
#include "VexelOpen/browser/models/StudyModel.h"

#include "VexelOpen/browser/models/ProjectDataModel.h"
#include "VexelOpen/browser/models/cloudStudies.h"
#include "foundation/study/ReadableName.h"

namespace {

// "20260301" gives 1 March 2026. Empty or short text yields zeros and so an invalid date, which
// callers test for.
QDate DateOf(const QString& text) {
    return {text.midRef(0, 4).toInt(), text.midRef(4, 2).toInt(), text.midRef(6, 2).toInt()};
}

/// Patients added by hand are listed with the time, others with the day.
QDateTime CreationOf(const QString& text) {
    const QDateTime time = QDateTime::fromString(text, Qt::ISODate);
    return time.isValid() ? time : QDateTime(DateOf(text), {});
}

}  // namespace

void StudyModel::setStudy(const TStudy& record) {
    m_study = record;
    setStudyInstanceUID(record.study_instance_UID);
    setPatientName(ReadableName(record.patient_name));
    setPatientId(record.patient_id_num);
    setPatientDob(DateOf(record.patient_dob));
    setStudyDescription(record.study_description);
    setStudyDate(DateOf(record.study_datetime));
    setModalities(record.study_modalities);
    setImagesCount(record.images_count.toInt());
    setImportDate(record.import_date);
    setDoctorName(ReadableName(record.doctorName));
    updateProjectBasedFields();
}

void StudyModel::setCloud(const ssc::Project& record) {
    setIsInCloud(true);
    m_cloud = record;
    // Set before the early return, because messages count for local studies as well.
    setUnreadMessages(record.unread.value("CHAT"));
    if (isHere()) return;
    setStudy(StudyOf(record));
}

void StudyModel::addProject(ProjectDataModel* project) {
    m_projects.push_back(project);
    const auto tellMessages = [=, this] { project->setStudyMessages(unreadMessages()); };
    connect(this, &StudyModel::unreadMessagesChanged, project, tellMessages);
    // The connection only reports later changes, so the present number is passed on once by hand.
    tellMessages();
    connect(project, &ProjectDataModel::lastModifiedDateTimeChanged, this, &StudyModel::updateProjectBasedFields);
    connect(project, &ProjectDataModel::latestProjectTypeShortChanged, this, &StudyModel::updateProjectBasedFields);
    updateProjectBasedFields();
}

void StudyModel::removeProject(ProjectDataModel* project) {
    disconnect(project, nullptr, this, nullptr);
    std::erase(m_projects, project);
    updateProjectBasedFields();
}

void StudyModel::removeFile(FileItemModel* file) {
    std::erase(m_files, file);
}

void StudyModel::updateProjectBasedFields() {
    // Newest first; the stable sort leaves projects of the same time in their order.
    std::stable_sort(m_projects.begin(), m_projects.end(), [](const ProjectDataModel* a, const ProjectDataModel* b) {
        return b->lastModifiedDateTime() < a->lastModifiedDateTime();
    });
    // Without projects the import day counts, at midnight. Records made by StudyOf have no import
    // date, so they show created_at, the time of the cloud's last change.
    const QDate imported = DateOf(m_study.import_date);
    setLastModified(!m_projects.empty()  ? m_projects.front()->lastModifiedDateTime()
                    : imported.isValid() ? QDateTime(imported, {})
                                         : CreationOf(m_study.created_at));
    setStudyStatus(m_projects.empty() ? QString() : m_projects.front()->latestProjectTypeShort());
}
