/*
 * Translates between the cloud's projects and the study records of this computer. StudyOf and
 * PatientOf share one table of keys, so a field written by one is found by the other. Completed
 * makes a cloud project uniform, with every attached file in the one list of files.
 */
#include "VexelOpen/browser/models/cloudStudies.h"

#include <QCoreApplication>

#include "foundation/study/ReadableName.h"

namespace {
constexpr char day[] = "yyyyMMdd", doctor[] = "doctor_uuid";
// Each cloud key with the member of TStudy that holds its text. A new pair here is at once both
// read and written.
constexpr std::pair<const char*, QString TStudy::*> extras[] = {{"study_instance_UID", &TStudy::study_instance_UID},
                                                                {"patientName", &TStudy::patient_name},
                                                                {"patientID", &TStudy::patient_id_num},
                                                                {"examId", &TStudy::study_accession_no},
                                                                {"description", &TStudy::study_description},
                                                                {"modality", &TStudy::study_modalities},
                                                                {"doctor_name", &TStudy::study_ref_phy_name}};
}  // namespace

TStudy StudyOf(const ssc::Project& record) {
    const ssc::Patient& patient = record.patientData;
    TStudy study;
    for (const auto& [key, text] : extras) study.*text = patient.extra.value(key);
    study.doctor_uuid = QUuid(patient.extra.value(doctor));
    // Must follow the loop, which may have put another text there: the name of the project is what
    // identifies the study.
    study.study_instance_UID = record.name;
    if (study.patient_name.isEmpty()) study.patient_name = (patient.firstName + ' ' + patient.lastName).trimmed();
    // The sender may have kept the name back.
    if (study.patient_name.isEmpty())
        study.patient_name = QCoreApplication::translate("QApplication", "Unknown patient");
    study.patient_dob = patient.dateOfBirth.date().toString(day);
    // A project that was never changed counts from its creation. The time is written as local time
    // because the text carries no time zone.
    const QDateTime& changed = record.changeDate.isValid() ? record.changeDate : record.createDate;
    study.created_at = changed.toLocalTime().toString(Qt::ISODate);
    return study;
}

ssc::Project Completed(ssc::Project record) {
    // Users are compared by name, so one who already has the file isn't added twice and keeps the
    // share set for that file.
    for (ssc::ProjectFile& file : record.files)
        for (const ssc::Share& share : record.shares)
            if (std::none_of(file.shares.begin(), file.shares.end(), [&](const ssc::Share& known) {
                    return known.withUser.username == share.withUser.username;
                }))
                file.shares << share;
    for (const ssc::CaseFile& one : record.icFiles) {
        ssc::ProjectFile file;
        file.name = one.filename;
        // A type that was sent wins. Without one, "upper.stl" becomes "stl" and "notes.txt"
        // becomes "document".
        file.type = !one.type.isEmpty() ? one.type : one.filename.endsWith(".stl") ? "stl" : "document";
        file.file.size = one.filesize;
        file.address = one.download_url;
        record.files << file;
    }
    return record;
}

ssc::Patient PatientOf(const TStudy& study) {
    ssc::Patient patient;
    const QString name = ReadableName(study.patient_name);
    patient.lastName = name.section(' ', -1);
    patient.firstName = name.section(' ', 0, -2);
    const QDate birth = QDate::fromString(study.patient_dob, day);
    // Midnight in UTC, so the day is the same in every time zone when StudyOf takes it back.
    if (birth.isValid()) patient.dateOfBirth = QDateTime(birth, {}, Qt::UTC);
    // Empty fields leave no key behind; value() gives StudyOf an empty text for them all the same.
    for (const auto& [key, text] : extras)
        if (!(study.*text).isEmpty()) patient.extra[key] = study.*text;
    if (!study.doctor_uuid.isNull()) patient.extra[doctor] = study.doctor_uuid.toString();
    return patient;
}
