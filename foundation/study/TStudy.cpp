/*
 * Lets the texts of a study be read and set by their database keys. One table maps a key to a
 * pointer to the member, and both returnValue and setValue go through it, so a new text needs a
 * single row to work in both directions. The doctor's identifier is a QUuid and not a QString, so
 * both methods handle it before they consult the table.
 */
#include "foundation/study/TStudy.h"

#include <QHash>

namespace {

QString TStudy::*Field(const QString& key) {
    static const QHash<QString, QString TStudy::*> fields{
        {"study_instance_UID", &TStudy::study_instance_UID},
        {"patient_name", &TStudy::patient_name},
        {"patient_id_num", &TStudy::patient_id_num},
        {"patient_dob", &TStudy::patient_dob},
        {"patient_address", &TStudy::patient_address},
        {"patient_sex", &TStudy::patient_sex},
        {"study_description", &TStudy::study_description},
        {"study_datetime", &TStudy::study_datetime},
        {"study_accession_no", &TStudy::study_accession_no},
        {"study_code", &TStudy::study_code},
        {"study_modalities", &TStudy::study_modalities},
        {"study_inst_name", &TStudy::study_inst_name},
        {"study_ref_phy_name", &TStudy::study_ref_phy_name},
        {"study_comment", &TStudy::study_comment},
        {"images_count", &TStudy::images_count},
        {"study_instance_UID_real", &TStudy::study_instance_UID_real},
        {"import_date", &TStudy::import_date},
        {"created_at", &TStudy::created_at},
        {"is_cloned", &TStudy::is_cloned},
        {"original_path_for_clones", &TStudy::original_path_for_clones},
    };
    // Null marks an unknown key, and callers have to test for it before they use the pointer.
    return fields.value(key, nullptr);
}

}  // namespace

QString TStudy::returnValue(const QString& key) const {
    // An unset identifier gives the text of the null UUID, not an empty string.
    if (key == "doctor_uuid") return doctor_uuid.toString();
    const auto field = Field(key);
    return field ? this->*field : QString();
}

void TStudy::setValue(const QString& key, const QString& value) {
    // A text that isn't a UUID makes the identifier null.
    if (key == "doctor_uuid")
        doctor_uuid = QUuid(value);
    else if (const auto field = Field(key))
        this->*field = value;
}
