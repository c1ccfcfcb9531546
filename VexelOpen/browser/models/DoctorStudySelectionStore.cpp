/*
 * Keeps a map from doctor to study in memory and mirrors it as one JSON object in a single string
 * setting. It is read once at construction; each real change writes the whole map back. Every id
 * passes through normalizeDoctorId, so reading and writing agree on the key.
 */
#include "VexelOpen/browser/models/DoctorStudySelectionStore.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QUuid>

#include "foundation/settings/xIni.h"

namespace {

constexpr char group[] = "PatientListDoctorSelection", key[] = "DoctorStudyMapJson";

/// The same for every way to write the id; empty when it is none.
QString normalizeDoctorId(const QString& id) {
    static const QRegularExpression uuid("^{?[0-9a-fA-F]{8}(-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}}?$");
    const QString text = id.trimmed();
    // "{ABCDEF01-...}" and "abcdef01-..." both become the second form.
    return uuid.match(text).hasMatch() ? QUuid(text).toString(QUuid::WithoutBraces) : QString();
}

}  // namespace

DoctorStudySelectionStore::DoctorStudySelectionStore() {
    // A missing or unreadable setting gives an empty object, and the store starts empty.
    const QJsonObject stored = QJsonDocument::fromJson(ReadStringSetting(group, key, {}).toUtf8()).object();
    for (auto one = stored.begin(); one != stored.end(); ++one) {
        // A value that isn't a string reads as empty and is dropped.
        const QString doctor = normalizeDoctorId(one.key()), study = one->toString().trimmed();
        if (!doctor.isEmpty() && !study.isEmpty()) m_studies.insert(doctor, study);
    }
}

void DoctorStudySelectionStore::rememberStudyForDoctor(const QString& doctorId, const QString& studyId) {
    const QString doctor = normalizeDoctorId(doctorId), study = studyId.trimmed();
    // Choosing the same study again costs no write.
    if (doctor.isEmpty() || study.isEmpty() || m_studies.value(doctor) == study) return;
    m_studies.insert(doctor, study);
    QJsonObject stored;
    for (auto one = m_studies.begin(); one != m_studies.end(); ++one) stored.insert(one.key(), one.value());
    WriteStringSetting(group, key, QJsonDocument(stored).toJson(QJsonDocument::Compact));
}

QString DoctorStudySelectionStore::studyForDoctor(const QString& doctorId) const {
    // An invalid id becomes the empty key, which is never stored, so the answer is empty.
    return m_studies.value(normalizeDoctorId(doctorId));
}
