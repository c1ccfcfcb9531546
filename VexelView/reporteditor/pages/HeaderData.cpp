/*
 * Moves the header texts of a report to and from a document by walking one table, which ties each
 * key to a label, a setting and a member. Saving and loading both build their keys from it, so
 * they can't drift apart.
 */
#include "VexelView/reporteditor/pages/HeaderData.h"

#include <QtGlobal>

#include "VexelView/document/xVarororAzerudiDocument.h"

// The order counts: a row's index is also its index in Visible, and rows 0 to 3 are drawn at the
// left. The labels are only marked here and get translated when painted, so their context must
// stay the one used there.
const std::array<HeaderData::Field, 8> HeaderData::Fields{{
    {"PATIENT_NAME", QT_TRANSLATE_NOOP("THeaderItem", "Name: "), "ShowHeaderName", &HeaderData::PatientName},
    {"PATIENT_ID", QT_TRANSLATE_NOOP("THeaderItem", "Id: "), nullptr, &HeaderData::PatientId},
    {"PATIENT_DOB", QT_TRANSLATE_NOOP("THeaderItem", "DOB: "), "ShowHeaderDOB", &HeaderData::PatientDob},
    {"STUDY_NAME", QT_TRANSLATE_NOOP("THeaderItem", "St. name: "), "ShowHeaderStudy", &HeaderData::StudyName},
    {"STUDY_DATE", QT_TRANSLATE_NOOP("THeaderItem", "St. date: "), "ShowHeaderStudyDate", &HeaderData::StudyDate},
    {"STUDY_ID", QT_TRANSLATE_NOOP("THeaderItem", "Study ID: "), "ShowHeaderStudyID", &HeaderData::StudyId},
    {"INSTITUTION_NAME", QT_TRANSLATE_NOOP("THeaderItem", "Instit.: "), "ShowHeaderInstitution",
     &HeaderData::InstitutionName},
    {"REF_PHYSICIAN", QT_TRANSLATE_NOOP("THeaderItem", "Ref. phy.: "), "ShowHeaderRefPhy", &HeaderData::RefPhys},
}};

void HeaderData::SaveToXML(xVarororAzerudiDocument& document) const {
    for (const Field& field : Fields) document.SetData(QString("INFO::") + field.Key, this->*field.Text);
}

void HeaderData::LoadFromXML(const xVarororAzerudiDocument& document) {
    for (const Field& field : Fields) document.GetData(QString("INFO::") + field.Key, this->*field.Text);
}
