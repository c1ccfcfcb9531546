#pragma once

#include <QDate>
#include <QUuid>
#include <vector>

#include "VexelOpen/browser/models/Property.h"
#include "cloud/records.h"
#include "foundation/study/TStudy.h"

class FileItemModel;
class ProjectDataModel;

/// One study of a patient, as the patient list shows it. Its state and time follow the newest project.
/// Projects and files belong to the database, which takes them out before it destroys them.
class StudyModel : public QObject {
    Q_OBJECT
    QV_PROPERTY(QString, studyInstanceUID, setStudyInstanceUID)
    QV_PROPERTY(QString, patientName, setPatientName)
    QV_PROPERTY(QString, patientId, setPatientId)
    QV_PROPERTY(QDate, patientDob, setPatientDob)
    QV_PROPERTY(QString, studyDescription, setStudyDescription)
    QV_PROPERTY(QDate, studyDate, setStudyDate)
    QV_PROPERTY(QString, modalities, setModalities)
    QV_PROPERTY(int, imagesCount, setImagesCount)
    QV_PROPERTY(QString, importDate, setImportDate)
    QV_PROPERTY(QString, studyStatus, setStudyStatus)
    QV_PROPERTY(QString, doctorName, setDoctorName)
    /// Null when the doctor isn't in the list of doctors.
    QV_PROPERTY(QUuid, doctorUuid, setDoctorUuid)
    /// When the newest project was saved, else when the patient was added.
    QV_PROPERTY(QDateTime, lastModified, setLastModified)
    // It lies on this computer, in the cloud, or in both places.
    QV_PROPERTY(bool, isHere, setIsHere)
    QV_PROPERTY(bool, isInCloud, setIsInCloud)
    /// Of an order the study that it was made from, whose row shows its projects, too. Empty: it has its own row.
    QV_PROPERTY(QString, listedUnder, setListedUnder)
    /// Chat messages that the user hasn't seen.
    QV_PROPERTY(int, unreadMessages, setUnreadMessages)

public:
    using QObject::QObject;

    /// Refreshes every property from the record.
    void setStudy(const TStudy& record);
    const TStudy& study() const { return m_study; }
    /// Who the patient is, only the lists of this computer change: the cloud says it of studies that lie only there.
    void setCloud(const ssc::Project& record);
    /// What the cloud says, while it is there.
    const ssc::Project& cloud() const { return m_cloud; }

    void addProject(ProjectDataModel* project);
    void removeProject(ProjectDataModel* project);
    /// The newest first.
    const std::vector<ProjectDataModel*>& projects() const { return m_projects; }

    void addFile(FileItemModel* file) { m_files.push_back(file); }
    void removeFile(FileItemModel* file);
    const std::vector<FileItemModel*>& files() const { return m_files; }

private:
    void updateProjectBasedFields();

    TStudy m_study;
    ssc::Project m_cloud;
    std::vector<ProjectDataModel*> m_projects;
    std::vector<FileItemModel*> m_files;
};
