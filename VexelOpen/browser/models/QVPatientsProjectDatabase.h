#pragma once

#include <QHash>
#include <QObject>
#include <QSet>
#include <QThreadPool>
#include <vector>

#include "VexelOpen/browser/models/ProductionCenters.h"
#include "VexelOpen/browser/models/ProjectDataModel.h"
#include "VexelOpen/study/TDoctorInfo.h"

class FileItemModel;
class StudyModel;
class TDatabase;

/// The studies of the patient lists with their projects and files, as objects for QML. Everything
/// lives on the GUI thread; only projects are read on others.
class QVPatientsProjectDatabase : public QObject {
    Q_OBJECT
public:
    /// `lists` must outlive it.
    explicit QVPatientsProjectDatabase(const TDatabase& lists, QObject* parent = nullptr);
    /// Drops what is still to be read.
    ~QVPatientsProjectDatabase() override;

    /// Brings studies and projects in line with the lists and the storage. Those that stay are the same objects.
    /// Files wait until somebody looks at their study.
    void reloadLocalStudies();
    /// Brings the projects and files of one study in line with its folder.
    void localLoadForStudy(StudyModel* study);
    /// Reads everything that the study's projects tell.
    void updateStudyWithProjects(const QString& studyId);

    /// Brings the rows of these studies and their projects in line with the cloud. A row lives while one of the two
    /// sides has it.
    void mergeCloud(const QList<ssc::Project>& studies, const std::shared_ptr<const KnownVersions>& versions);
    /// Takes the cloud's side away from all rows, or from all but those of the studies that it still lists.
    void clearCloud(const QSet<QString>& except = {});

    /// Tells projects about the orders that were made of them, and those that lie in an order.
    void mergeOrders(const QList<ssc::PrescriptionOrder>& orders);
    /// Where the study's projects are listed: an order's under the patient whom it was made for.
    QString shownStudy(const QString& studyId) const;
    /// The study, and the orders that its row shows.
    std::vector<StudyModel*> withOrders(const QString& studyId) const;
    /// Names and colours of orders follow the list of production centres.
    void updateProductionCenters();

    /// Reads everything that the project's files tell once more.
    void readAgain(const QString& studyId, const QString& name);

    const std::vector<StudyModel*>& getStudies() const { return m_studies; }
    const QList<TDoctorInfo>& doctors() const { return m_doctors; }
    /// Null when there is none, as below.
    StudyModel* getStudyById(const QString& studyId) const { return m_byId.value(studyId); }
    ProjectDataModel* getProjectByName(const QString& studyId, const QString& name) const;
    FileItemModel* getFileByName(const QString& studyId, const QString& fileName) const;
    QString studyFolder(const QString& studyId) const;

signals:
    void patientAdded(StudyModel* patient);
    /// The objects of these three live until the events have been handled.
    void patientRemoved(StudyModel* patient);
    void projectRemoved(ProjectDataModel* project);
    void fileRemoved(FileItemModel* file);
    void projectAdded(ProjectDataModel* project);
    void fileAdded(FileItemModel* file);

private:
    void removePatient(StudyModel* study);
    void placeOrders();
    void loadLocalProjectsForStudy(StudyModel* study, const std::vector<Project>& records);
    void mergeCloudProjects(StudyModel* study, const ssc::Project& record,
                            const std::shared_ptr<const KnownVersions>& versions);
    void dropCloudSide(StudyModel* study, ProjectDataModel* project);
    void removeProject(StudyModel* study, ProjectDataModel* project);
    void loadLocalFilesForStudy(StudyModel* study);
    void enqueueProjectLoad(ProjectDataModel* project, ProjectLoadStep step);

    const TDatabase& m_lists;
    std::vector<StudyModel*> m_studies;
    QList<TDoctorInfo> m_doctors;
    QHash<QString, StudyModel*> m_byId;
    QHash<QString, QString> m_origins;  ///< of orders' studies
    ProductionCenters m_centers;
    QThreadPool m_loads;
};
