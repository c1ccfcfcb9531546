/*
 * Holds the studies as rows and turns their change signals into dataChanged for the role
 * concerned. addPatient connects the signals and appends the row; removePatient undoes both.
 * Proxies on top rely on these announcements to sort and filter anew, so a property they judge by
 * needs a signal here even if no role returns it.
 */
#include "VexelOpen/browser/models/PatientListModel.h"

#include "VexelOpen/browser/models/StudyModel.h"

int PatientListModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(m_patients.size());
}

QObject* PatientListModel::get(int index) const {
    // The range check also covers the row -1 of an invalid index, for which data then returns an
    // empty value.
    return index >= 0 && index < rowCount() ? m_patients[static_cast<std::size_t>(index)] : nullptr;
}

QVariant PatientListModel::data(const QModelIndex& index, int role) const {
    auto* const patient = static_cast<StudyModel*>(get(index.row()));
    if (!patient) return {};
    switch (role) {
        case PatientObjectRole:
            return QVariant::fromValue<QObject*>(patient);
        case LastModifiedRole:
            return patient->lastModified();
        case NameRole:
            return patient->patientName();
        case DateOfBirthRole:
            return patient->patientDob();
        case StatusRole:
            return patient->studyStatus();
        case StudyId:
            return patient->studyInstanceUID();
        default:
            return {};
    }
}

QHash<int, QByteArray> PatientListModel::roleNames() const {
    return {{PatientObjectRole, "patientObject"}, {LastModifiedRole, "lastModified"}, {NameRole, "nameRole"},
            {DateOfBirthRole, "dateOfBirthRole"}, {StatusRole, "statusRole"},         {StudyId, "studyIdRole"}};
}

void PatientListModel::addPatient(StudyModel* patient) {
    const auto follow = [&](void (StudyModel::*signal)(), Role role) {
        // The study is captured instead of its row, because a removal shifts the rows behind it:
        // once row 0 is gone, the study of row 2 is at 1.
        connect(patient, signal, this, [this, patient, role] { Refresh(patient, role); });
    };
    follow(&StudyModel::lastModifiedChanged, LastModifiedRole);
    follow(&StudyModel::patientNameChanged, NameRole);
    // The description has no role of its own. It is reported under the name, as PatientProxyModel
    // searches both.
    follow(&StudyModel::studyDescriptionChanged, NameRole);
    follow(&StudyModel::patientDobChanged, DateOfBirthRole);
    follow(&StudyModel::studyStatusChanged, StatusRole);
    // Neither the doctor nor the study it's listed under has a role, yet both decide whether the
    // proxy shows the row, so the object itself is reported as changed.
    follow(&StudyModel::doctorUuidChanged, PatientObjectRole);
    follow(&StudyModel::listedUnderChanged, PatientObjectRole);
    beginInsertRows({}, rowCount(), rowCount());
    m_patients.push_back(patient);
    endInsertRows();
}

void PatientListModel::removePatient(StudyModel* patient) {
    const auto found = std::find(m_patients.begin(), m_patients.end(), patient);
    if (found == m_patients.end()) return;
    // Drops every connection from this study to the model, so that no lambda keeps answering for a
    // study that has left.
    disconnect(patient, nullptr, this, nullptr);
    const int row = static_cast<int>(found - m_patients.begin());
    beginRemoveRows({}, row, row);
    m_patients.erase(found);
    endRemoveRows();
}

void PatientListModel::Refresh(StudyModel* patient, Role role) {
    const auto found = std::find(m_patients.begin(), m_patients.end(), patient);
    if (found == m_patients.end()) return;
    const QModelIndex row = index(static_cast<int>(found - m_patients.begin()));
    emit dataChanged(row, row, {role});
}
