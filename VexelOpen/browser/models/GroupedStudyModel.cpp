/*
 * Lists the doctors with the number of their patients that pass the search text and the date
 * range. rebuildGroups does the work: it counts the database's studies by doctor, using the
 * proxy's own tests so that both lists agree, then sorts and filters the groups. The constructor
 * neither fills the model nor watches the database or the proxy, so rebuildGroups has to be called
 * at first and after changes there; the two setters call it themselves.
 */
#include "VexelOpen/browser/models/GroupedStudyModel.h"

#include "VexelOpen/browser/models/PatientProxyModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "foundation/settings/xIni.h"

GroupedStudyModel::GroupedStudyModel(const QVPatientsProjectDatabase& database, const PatientProxyModel& shown,
                                     QObject* parent)
    : QAbstractListModel(parent),
      m_database(database),
      m_shown(shown),
      m_sorted(ReadIntegerSetting("MainSettings", "SortDoctors", 1) == 1) {}

QVariant GroupedStudyModel::data(const QModelIndex& index, int role) const {
    // Also catches an invalid index, whose row is -1.
    if (index.row() < 0 || index.row() >= rowCount()) return {};
    const Group& group = m_groups[static_cast<std::size_t>(index.row())];
    switch (role) {
        case DoctorUuid:
            return group.doctor.id.toString();
        case DoctorName:
            return group.doctor.name;
        case FilteredPatientCount:
            return group.patients;
        default:
            return {};
    }
}

QHash<int, QByteArray> GroupedStudyModel::roleNames() const {
    return {{DoctorUuid, "doctorUuid"}, {DoctorName, "doctorName"}, {FilteredPatientCount, "filteredPatientCount"}};
}

void GroupedStudyModel::setFilterString(const QString& text) {
    if (m_filter == text) return;
    m_filter = text;
    rebuildGroups();
    emit filterStringChanged();
}

// Stored as 1 or 0; the constructor takes every value but 1 as unsorted.
void GroupedStudyModel::setSortDoctors(bool sorted) {
    if (m_sorted == sorted) return;
    m_sorted = sorted;
    WriteIntegerSetting("MainSettings", "SortDoctors", sorted);
    rebuildGroups();
    emit sortDoctorsChanged();
}

// Text that is no UUID gives the null id, which stands for patients without a doctor.
QString GroupedStudyModel::getDoctorName(const QString& doctorId) const {
    const QUuid id(doctorId);
    for (const TDoctorInfo& doctor : m_database.doctors())
        if (doctor.id == id) return doctor.name;
    return tr("Uncategorized patients");
}

// A doctor also counts if only a study names him and the database's list doesn't.
bool GroupedStudyModel::hasDoctor(const QString& doctorId) const {
    const QUuid id(doctorId);
    const auto isHe = [&](const TDoctorInfo& doctor) { return doctor.id == id; };
    const auto isHis = [&](const StudyModel* study) { return study->doctorUuid() == id; };
    const std::vector<StudyModel*>& studies = m_database.getStudies();
    return std::any_of(m_database.doctors().begin(), m_database.doctors().end(), isHe) ||
           std::any_of(studies.begin(), studies.end(), isHis);
}

void GroupedStudyModel::rebuildGroups() {
    const QString search = m_filter.trimmed();
    // Counted in one pass, so each doctor below needs only a lookup; value() gives 0 for one
    // without matches.
    QHash<QUuid, int> patients;
    for (const StudyModel* study : m_database.getStudies())
        if (study->listedUnder().isEmpty() && m_shown.hasText(*study, search) && m_shown.isInDateRange(*study))
            ++patients[study->doctorUuid()];

    std::vector<Group> groups;
    for (const TDoctorInfo& doctor : m_database.doctors()) groups.push_back({doctor, patients.value(doctor.id)});
    // Unsorted, the groups keep the database's order.
    if (m_sorted)
        std::stable_sort(groups.begin(), groups.end(), [](const Group& a, const Group& b) {
            const auto name = [](const Group& group) { return group.doctor.name.trimmed().toLower(); };
            const int order = name(a).localeAwareCompare(name(b));
            // Equal names are ordered by id, so namesakes don't change places between rebuilds.
            return order ? order < 0 : a.doctor.id < b.doctor.id;
        });
    // The null id collects patients without a doctor. Added after sorting, this group always comes
    // last, and only if it has patients.
    if (const int others = patients.value({})) groups.push_back({{{}, getDoctorName({})}, others});
    // A doctor without matching patients stays if his name matches: "mil" keeps "Miller" with 0.
    // An empty search is contained in every name, so it removes nobody.
    std::erase_if(groups, [&](const Group& group) {
        return !group.patients && !group.doctor.name.contains(search, Qt::CaseInsensitive);
    });
    // The new groups are complete by now, so views see either the old list or the new one.
    beginResetModel();
    m_groups = std::move(groups);
    endResetModel();
}
