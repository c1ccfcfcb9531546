/*
 * Keeps the user's choices for the patient list and tells listeners when one really changes. Sort
 * role and order are read from the settings at the start and written back on every change; dates
 * and marks last only as long as the object.
 */
#include "VexelOpen/browser/models/SortFilterModel.h"

#include "foundation/settings/xIni.h"

SortFilterModel::SortFilterModel(QObject* parent) : QObject(parent) {
    const int role = ReadIntegerSetting("SortFilter", "SortRole", PatientListModel::LastModifiedRole);
    const int order = ReadIntegerSetting("SortFilter", "SortOrder", int(SortOrder::DESCENDING));
    // A stored number outside the known roles falls back to the last change, as a missing one
    // does.
    m_sortRole = role >= PatientListModel::LastModifiedRole && role <= PatientListModel::StatusRole
                     ? static_cast<PatientListModel::Role>(role)
                     : PatientListModel::LastModifiedRole;
    m_sortOrder = order >= 0 && order <= 2 ? static_cast<SortOrder>(order) : SortOrder::DESCENDING;
}

void SortFilterModel::saveToSettings() const {
    WriteIntegerSetting("SortFilter", "SortRole", m_sortRole);
    WriteIntegerSetting("SortFilter", "SortOrder", int(m_sortOrder));
}

void SortFilterModel::setSortOrder(SortOrder order) {
    if (m_sortOrder == order) return;
    m_sortOrder = order;
    saveToSettings();
    emit sortOrderChanged();
}

void SortFilterModel::setSortRole(PatientListModel::Role role) {
    if (m_sortRole == role) return;
    m_sortRole = role;
    saveToSettings();
    emit sortRoleChanged();
}

void SortFilterModel::setFilterDateRange(const QDate& start, const QDate& end) {
    if (m_start == start && m_end == end) return;
    // Both ends are set before the one signal, so no listener sees half a range.
    m_start = start;
    m_end = end;
    emit filterStateChanged();
}

void SortFilterModel::setMultiSelectActive(bool active) {
    if (m_multiSelect == active) return;
    m_multiSelect = active;
    // The marks go first: whoever hears selectionChanged already finds the mode off and the set
    // empty.
    if (!active && !m_selected.isEmpty()) {
        m_selected.clear();
        emit selectionChanged();
    }
    emit multiSelectActiveChanged();
}

void SortFilterModel::toggleStudySelection(const QString& studyId) {
    if (studyId.isEmpty()) return;
    // Removing is tried before the limit is checked, so a mark can be taken away even when ten are
    // set.
    if (!m_selected.remove(studyId)) {
        if (m_selected.size() >= mostSelected) {
            emit selectionWarningRequested(m_selected.size(), mostSelected);
            return;
        }
        m_selected.insert(studyId);
    }
    emit selectionChanged();
}
