/*
 * Decides which studies are seen and in what order, reading each StudyModel directly through the
 * object role. Every setter stores its criterion and makes the proxy judge the rows again, which
 * leads to filterAcceptsRow and, for the order, to lessThan. The text and date tests are public so
 * that others can apply the same rules to a study.
 */
#include "VexelOpen/browser/models/PatientProxyModel.h"

#include "VexelOpen/browser/models/PatientListModel.h"
#include "VexelOpen/browser/models/StudyModel.h"

namespace {
StudyModel* Study(const QModelIndex& index) {
    return static_cast<StudyModel*>(index.data(PatientListModel::PatientObjectRole).value<QObject*>());
}
}  // namespace

PatientProxyModel::PatientProxyModel(QObject* parent) : QSortFilterProxyModel(parent) {
    // The latest change comes first until another sorting is set.
    setSortRole(PatientListModel::LastModifiedRole);
    sort(0, Qt::DescendingOrder);
}

void PatientProxyModel::setFilterString(const QString& text) {
    // Spaces around the text don't count, so typing one after a word doesn't filter again.
    if (m_filter == text.trimmed()) return;
    m_filter = text.trimmed();
    invalidateFilter();
}

void PatientProxyModel::setFilterDateRange(const QDate& start, const QDate& end) {
    m_start = start;
    m_end = end;
    invalidateFilter();
}

void PatientProxyModel::setDoctor(const std::optional<QUuid>& doctor) {
    if (m_doctor == doctor) return;
    m_doctor = doctor;
    invalidateFilter();
}

void PatientProxyModel::setPinnedStudyId(const QString& studyId) {
    if (m_pinned == studyId) return;
    m_pinned = studyId;
    // The pin affects the order as well as the filter, so invalidateFilter alone wouldn't do.
    invalidate();
}

int PatientProxyModel::getItemIndex(const QString& studyId) const {
    const QModelIndexList found = sourceModel()->match(sourceModel()->index(0, 0), PatientListModel::StudyId, studyId,
                                                       1, Qt::MatchExactly | Qt::MatchCaseSensitive);
    // A study that the source has but the filter hides maps to an invalid index, whose row is -1
    // as well.
    return found.isEmpty() ? -1 : mapFromSource(found.front()).row();
}

QString PatientProxyModel::getStudyIdAtIndex(int row) const {
    return index(row, 0).data(PatientListModel::StudyId).toString();
}

bool PatientProxyModel::hasText(const StudyModel& study, const QString& text) {
    return text.isEmpty() || study.patientName().contains(text, Qt::CaseInsensitive) ||
           study.studyDescription().contains(text, Qt::CaseInsensitive);
}

bool PatientProxyModel::isInDateRange(const StudyModel& study) const {
    // One missing date switches the filter off. Otherwise both ends count: with start and end on
    // the same day, that whole day stays. A study without a valid date of change is then left out.
    if (!m_start.isValid() || !m_end.isValid()) return true;
    const QDate day = study.lastModified().date();
    return day.isValid() && day >= m_start && day <= m_end;
}

bool PatientProxyModel::filterAcceptsRow(int row, const QModelIndex& parent) const {
    const StudyModel* const study = Study(sourceModel()->index(row, 0, parent));
    // These two tests come before the pin, so even a pinned study is hidden when it's listed under
    // another or belongs to another doctor.
    if (!study->listedUnder().isEmpty() || (m_doctor && study->doctorUuid() != *m_doctor)) return false;
    if (!m_pinned.isEmpty() && study->studyInstanceUID() == m_pinned) return true;
    return hasText(*study, m_filter) && isInDateRange(*study);
}

bool PatientProxyModel::lessThan(const QModelIndex& left, const QModelIndex& right) const {
    const StudyModel *const a = Study(left), *const b = Study(right);
    // In descending order the greater row comes first, so the pinned study must then be the
    // greater one. If a is pinned, true == false gives false; if b is, false == false gives true.
    // Ascending reverses both.
    if (!m_pinned.isEmpty() && (a->studyInstanceUID() == m_pinned) != (b->studyInstanceUID() == m_pinned))
        return (a->studyInstanceUID() == m_pinned) == (sortOrder() == Qt::AscendingOrder);
    switch (sortRole()) {
        case PatientListModel::NameRole:
            return a->patientName().trimmed().localeAwareCompare(b->patientName().trimmed()) < 0;
        case PatientListModel::StatusRole:
            return a->studyStatus().trimmed().localeAwareCompare(b->studyStatus().trimmed()) < 0;
        case PatientListModel::DateOfBirthRole:
            return a->patientDob() < b->patientDob();
        // Any other sort role falls back to the date of change.
        default:
            return a->lastModified() < b->lastModified();
    }
}
