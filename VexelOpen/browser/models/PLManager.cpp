/*
 * Passes the database's signals and the user's choices on to the list models. Patients go straight
 * from the database to their list, while projects and files are let in only when they belong to
 * the chosen study. Changes of sorting, search text and dates arrive from SortFilterModel and are
 * handed to the patient proxy. Choosing a study refills the lists of projects and files through
 * fullUpdateForStudy.
 */
#include "VexelOpen/browser/models/PLManager.h"

#include "VexelOpen/browser/models/GroupedStudyModel.h"
#include "VexelOpen/browser/models/ObjectListModel.h"
#include "VexelOpen/browser/models/PatientProxyModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"

PLManager::PLManager(QVPatientsProjectDatabase& database, const Lists& lists, bool cdMode, QObject* parent)
    : QObject(parent), m_database(database), m_lists(lists), m_sortFilter(new SortFilterModel(this)), m_cdMode(cdMode) {
    using Database = QVPatientsProjectDatabase;
    connect(&database, &Database::patientAdded, lists.patients, &PatientListModel::addPatient);
    connect(&database, &Database::patientRemoved, lists.patients, &PatientListModel::removePatient);
    // Removed ones leave at once; the rest waits until the study is refreshed as a whole.
    connect(&database, &Database::projectRemoved, this,
            [this](auto* project) { m_lists.projects->removeProject(project); });
    connect(&database, &Database::fileRemoved, this, [this](auto* file) { m_lists.files->removeFile(file); });
    connect(&database, &Database::projectAdded, this, [this](ProjectDataModel* project) {
        // shownStudy comes first because a project may belong to an order of the chosen study
        // instead of the study itself.
        if (m_database.shownStudy(project->studyId()) == m_studyId) m_lists.projects->addProject(project);
    });
    connect(&database, &Database::fileAdded, this, [this](FileItemModel* file) {
        if (m_database.shownStudy(file->studyId()) == m_studyId) m_lists.files->addFile(file);
    });

    connect(m_sortFilter, &SortFilterModel::sortRoleChanged, this, &PLManager::ApplySorting);
    connect(m_sortFilter, &SortFilterModel::sortOrderChanged, this, &PLManager::ApplySorting);
    connect(m_sortFilter, &SortFilterModel::filterStringChanged, this,
            [this] { m_lists.shown->setFilterString(m_sortFilter->filterString()); });
    connect(m_sortFilter, &SortFilterModel::filterStateChanged, this, [this] {
        // The proxy needs the new dates before the doctors are counted, since their model asks it
        // which patients the dates leave.
        m_lists.shown->setFilterDateRange(m_sortFilter->filterStartDate(), m_sortFilter->filterEndDate());
        m_lists.doctors->rebuildGroups();
    });
    // The signals tell only of later changes, so the initial role and order are applied here.
    ApplySorting();
}

void PLManager::ApplySorting() {
    using Order = SortFilterModel::SortOrder;
    const Order order = m_sortFilter->sortOrder();
    m_lists.shown->setSortRole(m_sortFilter->sortRole());
    // Column -1 gives the source's own order back, so NONE lists patients in the order in which
    // they were added.
    m_lists.shown->sort(order == Order::NONE ? -1 : 0,
                        order == Order::DESCENDING ? Qt::DescendingOrder : Qt::AscendingOrder);
}

QObject* PLManager::sortFilterObject() const {
    return m_sortFilter;
}

QObject* PLManager::selectedStudyObject() const {
    return m_database.getStudyById(m_studyId);
}

void PLManager::setSelectedStudyId(const QString& studyId) {
    if (m_studyId == studyId) return;
    // Has to be set before the update, which compares against it and would return at once. The
    // signal comes last, when the lists already fit the new study.
    m_studyId = studyId;
    fullUpdateForStudy(studyId);
    emit selectedStudyIdChanged();
}

void PLManager::setSelectedDoctorId(const QString& doctorId) {
    if (m_doctorId == doctorId) return;
    m_doctorId = doctorId;
    // No id and the null id differ: an empty string lifts the filter, the null id leaves the
    // patients without a doctor.
    m_lists.shown->setDoctor(doctorId.isEmpty() ? std::nullopt : std::optional(QUuid(doctorId)));
    if (doctorId.isEmpty()) m_lists.doctors->rebuildGroups();
    emit selectedDoctorIdChanged();
}

void PLManager::fullUpdateForStudy(const QString& studyId) {
    // The id of an order passes too when shownStudy leads it to the chosen study. Any other study
    // leaves the lists as they are.
    if (m_database.shownStudy(studyId) != m_studyId) return;
    const std::vector<StudyModel*> studies = m_database.withOrders(m_studyId);
    std::vector<FileItemModel*> files;
    std::vector<ProjectDataModel*> projects;
    for (StudyModel* const study : studies) {
        // Loading precedes the reading of files and projects, so that the lists get what it found.
        m_database.localLoadForStudy(study);
        files.insert(files.end(), study->files().begin(), study->files().end());
        projects.insert(projects.end(), study->projects().begin(), study->projects().end());
    }
    m_lists.files->setFiles(files);
    m_lists.projects->setProjects(projects);
    // By now the lists follow their objects, so a changed date of a project reaches its row.
    for (const StudyModel* const study : studies) m_database.updateStudyWithProjects(study->studyInstanceUID());
}
