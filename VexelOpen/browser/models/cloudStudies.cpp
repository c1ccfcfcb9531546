#include "VexelOpen/browser/models/cloudStudies.h"

#include <QCoreApplication>

#include "foundation/study/ReadableName.h"

namespace {
constexpr char wholeName[] = "patientName", number[] = "patientID", day[] = "yyyyMMdd";
}

TStudy StudyOf(const ssc::Project& record) {
    const ssc::Patient& patient = record.patientData;
    TStudy study;
    study.study_instance_UID = record.name;
    study.patient_name = patient.extra.value(wholeName);
    if (study.patient_name.isEmpty()) study.patient_name = (patient.firstName + ' ' + patient.lastName).trimmed();
    // The sender may have kept the name back.
    if (study.patient_name.isEmpty())
        study.patient_name = QCoreApplication::translate("QApplication", "Unknown patient");
    study.patient_id_num = patient.extra.value(number);
    study.patient_dob = patient.dateOfBirth.date().toString(day);
    const QDateTime& changed = record.changeDate.isValid() ? record.changeDate : record.createDate;
    study.created_at = changed.toLocalTime().toString(Qt::ISODate);
    return study;
}

ssc::Patient PatientOf(const TStudy& study) {
    ssc::Patient patient;
    const QString name = ReadableName(study.patient_name);
    patient.lastName = name.section(' ', -1);
    patient.firstName = name.section(' ', 0, -2);
    const QDate birth = QDate::fromString(study.patient_dob, day);
    if (birth.isValid()) patient.dateOfBirth = QDateTime(birth, {}, Qt::UTC);
    patient.extra[wholeName] = study.patient_name;
    if (!study.patient_id_num.isEmpty()) patient.extra[number] = study.patient_id_num;
    return patient;
}
