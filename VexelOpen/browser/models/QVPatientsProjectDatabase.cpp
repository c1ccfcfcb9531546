/*
 * Merges two sources, the local storage and the cloud, into one set of study, project and file
 * objects, and removes a row when neither side has it any more. Rows first get what a folder scan
 * or the cloud's metadata tells; deeper reads run in a thread pool on copies of the records and
 * return to the GUI thread by queued calls. A result is taken only if the file time and cloud
 * revision still match and the row hasn't been read that far, so each change to a project's cloud
 * side must raise its cloudRevision. Orders are tied to the studies they came from through
 * m_origins.
 */
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"

#include <QPointer>
#include <QSet>

#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/ProjectLoader.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/models/cloudStudies.h"
#include "VexelOpen/study/ForEach.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/studyNames.h"
#include "cloud/transfers/ProjectTransfer.h"

namespace {

/// Empty for a file that isn't a planning project. In an order the portal may have sent projects and designs, each
/// with its picture.
QString ProjectNameOf(const ssc::ProjectFile& file, const ssc::Project& study) {
    // "case.zip" gives "case"; a project file with another ending gives nothing.
    if (file.type == "project") return file.name.endsWith(".zip") ? file.name.chopped(4) : QString();
    const bool isDesign = file.type == "project_reconstruction";
    if (study.type != "prescription" || (file.type != "project_attachment" && !isDesign)) return {};
    const QString name = CloudBaseName(file.name);
    // A picture counts when its base name matches. Type "mobile" serves both kinds,
    // "project_attachment_preview" only attachments, so a design that has just such a preview
    // stays hidden.
    const bool isShown = std::any_of(study.files.begin(), study.files.end(), [&](const ssc::ProjectFile& other) {
        const bool isPicture = other.type == "mobile" || (other.type == "project_attachment_preview" && !isDesign);
        return isPicture && CloudBaseName(other.name) == name;
    });
    return isShown ? name : QString();
}

// Builds a row from metadata alone. Its folder is the preview folder, where loadStepFull then
// looks for the summary. The cloud side itself isn't set here; callers add it.
Project OnlyInCloud(const QString& name, const QString& study, const ssc::ProjectFile& file) {
    Project project;
    project.name = name;
    project.studyId = study;
    project.projectDir = PreviewFolder(study);
    project.isHere = project.isLoading = false;
    project.lastModified = QDateTime::fromString(file.file.changeDate, Qt::ISODate).toLocalTime();
    project.isVersion6 = file.metadata.format == "json";
    project.latestProjectTypeShort = project.latestProjectType = file.metadata.extra.latestProjectStepShort;
    return project;
}

// Carries the cloud side over to a newly made record. The raised revision makes reads of the old
// record miss. The comparison result isn't carried over, since the files may have changed;
// loadStepFull works it out again.
void WithCloudOf(const Project& known, Project& project) {
    project.cloud = known.cloud;
    project.isMine = known.isMine;
    project.versions = known.versions;
    project.cloudRevision = known.cloudRevision + 1;
}

}  // namespace

QVPatientsProjectDatabase::QVPatientsProjectDatabase(const TDatabase& lists, QObject* parent)
    : QObject(parent), m_lists(lists), m_centers(ProductionCenters::Read()) {
    m_loads.setMaxThreadCount(3);
}

// Reads that have begun can't be dropped and still use this object to deliver their result, so
// they must end before it goes.
QVPatientsProjectDatabase::~QVPatientsProjectDatabase() {
    m_loads.clear();
    m_loads.waitForDone();
}

QString QVPatientsProjectDatabase::studyFolder(const QString& studyId) const {
    return m_lists.folder() + "/Storage/" + studyId;
}

ProjectDataModel* QVPatientsProjectDatabase::getProjectByName(const QString& studyId, const QString& name) const {
    if (const StudyModel* const study = getStudyById(studyId))
        for (ProjectDataModel* project : study->projects())
            if (project->name() == name) return project;
    return nullptr;
}

FileItemModel* QVPatientsProjectDatabase::getFileByName(const QString& studyId, const QString& fileName) const {
    if (const StudyModel* const study = getStudyById(studyId))
        for (FileItemModel* file : study->files())
            if (file->filename() == fileName) return file;
    return nullptr;
}

// Scans all folders first and touches the rows afterwards. Then come the studies that the lists no
// longer have, and last the orders, whose place depends on which studies exist.
void QVPatientsProjectDatabase::reloadLocalStudies() {
    QHash<QUuid, QString> doctors;
    m_doctors = m_lists.loadDoctorData();
    for (const TDoctorInfo& doctor : m_doctors) doctors.insert(doctor.id, doctor.name);

    QList<TStudy> records = m_lists.loadStudyData("*");
    std::vector<std::vector<Project>> projects(static_cast<std::size_t>(records.size()));
    const QString storage = studyFolder({});
    // Each index writes only its own slot, made beforehand, and reads through at(), which doesn't
    // detach the list. Scans can therefore run side by side without a lock.
    const auto scan = [&](std::size_t i) -> Status {
        const QString& id = records.at(static_cast<int>(i)).study_instance_UID;
        projects[i] = ProjectLoader::getProjectsFromDirectory(storage + id + "/Projects", id);
        return {};
    };
    (void)ForEach(projects.size(), scan, Job::Silent());

    QSet<QString> listed;
    // Walks in step with the records, so each pass must take exactly one entry. Leaving a pass
    // early would give the later studies the wrong projects.
    auto found = projects.begin();
    for (TStudy& record : records) {
        listed.insert(record.study_instance_UID);
        record.doctorName = doctors.value(record.doctor_uuid, record.study_ref_phy_name);
        if (record.is_cloned == "true") record.study_description = "cloned";
        StudyModel* study = getStudyById(record.study_instance_UID);
        const bool isNew = !study;
        if (isNew) study = new StudyModel(this);
        study->setIsHere(true);
        study->setStudy(record);
        // A doctor who isn't in the list becomes a null id, while the name above falls back to the
        // one in the study's record.
        study->setDoctorUuid(doctors.contains(record.doctor_uuid) ? record.doctor_uuid : QUuid());
        // Must come before the projects are loaded, because they are looked up through m_byId.
        if (isNew) {
            m_studies.push_back(study);
            m_byId.insert(record.study_instance_UID, study);
        }
        loadLocalProjectsForStudy(study, *found++);
        // The study already has its projects by now, so listeners get projectAdded for a new study
        // before its patientAdded.
        if (isNew) emit patientAdded(study);
    }
    // Goes through a copy because removePatient erases from m_studies.
    for (StudyModel* study : std::vector(m_studies)) {
        if (listed.contains(study->studyInstanceUID())) continue;
        if (!study->isInCloud()) {
            removePatient(study);
            continue;
        }
        // The cloud still has the study, so the row stays; loading again turns projects whose
        // files are gone into cloud rows or removes them.
        study->setIsHere(false);
        localLoadForStudy(study);
    }
    placeOrders();
}

// Lists each order under the study at the start of its chain. If C was ordered from B and B from
// A, both B and C come under A. When that study is unknown, the order keeps a row of its own.
void QVPatientsProjectDatabase::placeOrders() {
    for (auto order = m_origins.begin(); order != m_origins.end(); ++order) {
        StudyModel* const study = getStudyById(order.key());
        // An order may have been made from another one.
        QString origin = *order;
        // The count bounds the walk should orders refer to each other in a circle; the origin is
        // then still an order itself, and the study is listed on its own.
        for (int i = 0; i < m_origins.size() && m_origins.contains(origin); ++i) origin = m_origins[origin];
        const bool isListed = getStudyById(origin) && !m_origins.contains(origin);
        if (study) study->setListedUnder(isListed ? origin : QString());
    }
}

QString QVPatientsProjectDatabase::shownStudy(const QString& studyId) const {
    const StudyModel* const study = getStudyById(studyId);
    return study && !study->listedUnder().isEmpty() ? study->listedUnder() : studyId;
}

std::vector<StudyModel*> QVPatientsProjectDatabase::withOrders(const QString& studyId) const {
    std::vector<StudyModel*> studies;
    // Studies with a row of their own have an empty listedUnder, so an empty id would match all of
    // them.
    if (studyId.isEmpty()) return studies;
    for (StudyModel* const study : m_studies)
        if (study->studyInstanceUID() == studyId || study->listedUnder() == studyId) studies.push_back(study);
    return studies;
}

// Projects and files are children of the database, not of the study, so they have to be deleted
// here. The study can still be found by its id while the signals are sent. As this shortens
// m_studies, callers must not be iterating over it.
void QVPatientsProjectDatabase::removePatient(StudyModel* study) {
    for (ProjectDataModel* project : study->projects()) {
        emit projectRemoved(project);
        project->deleteLater();
    }
    for (FileItemModel* file : study->files()) {
        emit fileRemoved(file);
        file->deleteLater();
    }
    emit patientRemoved(study);
    std::erase(m_studies, study);
    m_byId.remove(study->studyInstanceUID());
    study->deleteLater();
}

void QVPatientsProjectDatabase::localLoadForStudy(StudyModel* study) {
    const QString id = study->studyInstanceUID();
    loadLocalProjectsForStudy(study, ProjectLoader::getProjectsFromDirectory(studyFolder(id) + "/Projects", id));
    loadLocalFilesForStudy(study);
}

// Unchanged projects keep their object and what has been read; changed ones start again at
// INITIAL. Rows whose file is gone then either fall back to the cloud's side or are removed.
void QVPatientsProjectDatabase::loadLocalProjectsForStudy(StudyModel* study, const std::vector<Project>& records) {
    const QString id = study->studyInstanceUID();
    QSet<QString> found;
    for (const Project& record : records) {
        // A project may lie there in two forms.
        if (found.contains(record.name)) continue;
        found.insert(record.name);
        ProjectDataModel* project = getProjectByName(id, record.name);
        // The database may have moved, with all times as they were.
        if (project && project->project().isHere && project->project().lastModified == record.lastModified &&
            project->projectDir() == record.projectDir)
            continue;
        const bool isNew = !project;
        if (isNew) project = new ProjectDataModel(this);
        Project merged = record;
        // A scanned record knows nothing of the cloud; without this a saved project would lose its
        // cloud side.
        if (!isNew) WithCloudOf(project->project(), merged);
        project->setProject(merged, ProjectLoadStep::INITIAL);
        if (isNew) {
            study->addProject(project);
            emit projectAdded(project);
        }
        // Comes after setProject because the current record is copied at once, and its time and
        // revision must match when the result arrives.
        enqueueProjectLoad(project, ProjectLoadStep::MOBILE);
    }
    for (ProjectDataModel* project : std::vector(study->projects())) {
        // Rows that are only in the cloud were never expected in the folder.
        if (found.contains(project->name()) || !project->project().isHere) continue;
        if (!project->project().cloud) {
            removeProject(study, project);
            continue;
        }
        Project left = OnlyInCloud(project->name(), id, *project->project().cloud);
        WithCloudOf(project->project(), left);
        project->setProject(left, ProjectLoadStep::INITIAL);
    }
}

// Unlike in removePatient, the project has already left its study when listeners hear of it.
void QVPatientsProjectDatabase::removeProject(StudyModel* study, ProjectDataModel* project) {
    study->removeProject(project);
    emit projectRemoved(project);
    project->deleteLater();
}

// Studies missing from the list stay as they are; taking them away is clearCloud's part. Projects
// are merged before the study's orders, which look them up by name.
void QVPatientsProjectDatabase::mergeCloud(const QList<ssc::Project>& studies,
                                           const std::shared_ptr<const KnownVersions>& versions) {
    for (const ssc::Project& sent : studies) {
        // The id names a folder once something is downloaded.
        if (!isFolderName(sent.name)) continue;
        const ssc::Project record = Completed(sent);
        StudyModel* study = getStudyById(record.name);
        const bool isNew = !study;
        if (isNew) {
            study = new StudyModel(this);
            m_studies.push_back(study);
            m_byId.insert(record.name, study);
        }
        study->setCloud(record);
        mergeCloudProjects(study, record, versions);
        mergeOrders(record.orders);
        if (isNew) emit patientAdded(study);
    }
}

void QVPatientsProjectDatabase::mergeOrders(const QList<ssc::PrescriptionOrder>& orders) {
    for (const ssc::PrescriptionOrder& order : orders) {
        ProjectDataModel* const origin =
            getProjectByName(order.originProjectReference, order.originProjectFileReference);
        // Without an order the id is 0, so the first one is taken. With order 12 set, 9 is
        // ignored, while 12 sent again brings its new status.
        if (origin && order.id >= origin->order().id) origin->setOrder(order, m_centers);
        if (const StudyModel* const own = getStudyById(order.projectName))
            for (ProjectDataModel* const project : own->projects()) project->setOrder(order, m_centers);
        // An order that lies in the study it was made from needs no other row, and an entry for it
        // would point to itself.
        if (!order.projectName.isEmpty() && order.originProjectReference != order.projectName)
            m_origins[order.projectName] = order.originProjectReference;
    }
    placeOrders();
}

void QVPatientsProjectDatabase::updateProductionCenters() {
    m_centers = ProductionCenters::Read();
    // The orders are the same, but what a project shows of them is worked out with the centres
    // passed along.
    for (const StudyModel* const study : m_studies)
        for (ProjectDataModel* const project : study->projects()) project->setOrder(project->order(), m_centers);
}

void QVPatientsProjectDatabase::mergeCloudProjects(StudyModel* study, const ssc::Project& record,
                                                   const std::shared_ptr<const KnownVersions>& versions) {
    QSet<QString> found;
    for (const ssc::ProjectFile& file : record.files) {
        const QString name = ProjectNameOf(file, record);
        if (!isFolderName(name)) continue;
        found.insert(name);
        ProjectDataModel* project = getProjectByName(record.name, name);
        const bool isNew = !project;
        if (isNew) project = new ProjectDataModel(this);
        // A project on this computer keeps its own record and gets only a new cloud side; any
        // other is built anew from the metadata.
        Project merged =
            isNew || !project->project().isHere ? OnlyInCloud(name, record.name, file) : project->project();
        merged.cloud = file;
        merged.isMine = record.mine;
        merged.versions = versions;
        // The comparison was made with the previous cloud file; loadStepFull makes a new one.
        merged.change.reset();
        // Counted on from the row's record, since one from OnlyInCloud doesn't carry the revision.
        merged.cloudRevision = project->project().cloudRevision + 1;
        // A fully read local project drops back to MOBILE, so updateStudyWithProjects will read it
        // again and compare it with the new cloud file. One at INITIAL stays there.
        project->setProject(
            merged, merged.isHere ? std::min(project->loadState(), ProjectLoadStep::MOBILE) : ProjectLoadStep::INITIAL);
        if (isNew) {
            study->addProject(project);
            emit projectAdded(project);
        } else if (merged.isHere && project->loadState() < ProjectLoadStep::MOBILE) {
            // A read already under way carries the old revision and will be discarded, so another
            // has to take its place.
            enqueueProjectLoad(project, ProjectLoadStep::MOBILE);
        }
    }
    for (ProjectDataModel* project : std::vector(study->projects()))
        if (project->project().cloud && !found.contains(project->name())) dropCloudSide(study, project);
}

// Removes a project that only the cloud had. A local one loses all three cloud fields together and
// gets a new revision, so that a late result can't bring them back.
void QVPatientsProjectDatabase::dropCloudSide(StudyModel* study, ProjectDataModel* project) {
    if (!project->project().isHere) return removeProject(study, project);
    Project left = project->project();
    left.cloud.reset();
    left.versions.reset();
    left.change.reset();
    ++left.cloudRevision;
    project->setProject(left, std::min(project->loadState(), ProjectLoadStep::MOBILE));
    if (project->loadState() < ProjectLoadStep::MOBILE) enqueueProjectLoad(project, ProjectLoadStep::MOBILE);
}

void QVPatientsProjectDatabase::clearCloud(const QSet<QString>& except) {
    // An empty set means that the whole cloud goes, and the orders with it; otherwise they stay.
    if (except.isEmpty()) {
        for (StudyModel* const study : m_studies) {
            // Has to be done here, as placeOrders visits only studies in m_origins, which is
            // emptied below.
            study->setListedUnder({});
            for (ProjectDataModel* const project : study->projects()) project->setOrder({}, m_centers);
        }
        m_origins.clear();
    }
    for (StudyModel* study : std::vector(m_studies)) {
        if (!study->isInCloud() || except.contains(study->studyInstanceUID())) continue;
        study->setIsInCloud(false);
        if (!study->isHere()) {
            removePatient(study);
            continue;
        }
        for (ProjectDataModel* project : std::vector(study->projects()))
            if (project->project().cloud) dropCloudSide(study, project);
    }
}

void QVPatientsProjectDatabase::loadLocalFilesForStudy(StudyModel* study) {
    const QString id = study->studyInstanceUID();
    QSet<QString> found;
    std::vector<PatientListFileInfo> records = getFilesForStudy(studyFolder(id), id);
    // Files of both sides go into one list, so a row is removed only when neither has the file.
    if (study->isInCloud()) AddCloudFiles(study->cloud(), studyFolder(id), records);
    for (const PatientListFileInfo& record : records) {
        found.insert(record.filename);
        FileItemModel* file = getFileByName(id, record.filename);
        const bool isNew = !file;
        if (isNew) file = new FileItemModel(this);
        file->updateFromFileInfo(record);
        // A known file is updated in place and keeps its object, so no fileAdded is sent for it.
        if (!isNew) continue;
        study->addFile(file);
        emit fileAdded(file);
    }
    for (FileItemModel* file : std::vector(study->files())) {
        if (found.contains(file->filename())) continue;
        study->removeFile(file);
        emit fileRemoved(file);
        file->deleteLater();
    }
}

// Calling it again before the reads are done queues them twice; the second result is dropped
// because the project is then already at FULL.
void QVPatientsProjectDatabase::updateStudyWithProjects(const QString& studyId) {
    if (const StudyModel* const study = getStudyById(studyId))
        for (ProjectDataModel* project : study->projects())
            if (project->loadState() != ProjectLoadStep::FULL) enqueueProjectLoad(project, ProjectLoadStep::FULL);
}

void QVPatientsProjectDatabase::readAgain(const QString& studyId, const QString& name) {
    ProjectDataModel* const project = getProjectByName(studyId, name);
    if (!project) return;
    // Goes back to INITIAL because a project at FULL would refuse the new result.
    project->setProject(project->project(), ProjectLoadStep::INITIAL);
    enqueueProjectLoad(project, ProjectLoadStep::FULL);
}

// The worker gets its own copy of the record and doesn't touch the project; the guarded pointer is
// looked at only back on the GUI thread. The step's number is also the priority, FULL with 3
// before MOBILE with 2, so the order of the enum matters here as well as in the comparisons.
void QVPatientsProjectDatabase::enqueueProjectLoad(ProjectDataModel* project, ProjectLoadStep step) {
    const auto load = [this, step, record = project->project(), target = QPointer(project)] {
        const bool isFull = step == ProjectLoadStep::FULL;
        const Project result = isFull ? ProjectLoader::loadStepFull(record) : ProjectLoader::loadStepMobile(record);
        // If a MOBILE result arrives after a FULL one, 3 < 2 fails and the fuller data stays.
        const auto apply = [=] {
            // The project may be gone, saved again or read further meanwhile.
            if (target && target->project().lastModified == result.lastModified &&
                target->project().cloudRevision == result.cloudRevision && target->loadState() < step)
                target->setProject(result, step);
        };
        QMetaObject::invokeMethod(this, apply, Qt::QueuedConnection);
    };
    // What the user looks at comes before the long tail of the list.
    m_loads.start(load, static_cast<int>(step));
}
