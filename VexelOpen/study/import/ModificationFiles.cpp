/*
 * Moves corrected patient and series data between the database rows and small key-value files in a
 * study's folder. RowOf and Write take a study's data out to its file, and Apply reads the files
 * back and queues what they name in a DatabaseChange. NameAfterProject fills the same kind of
 * change from a saved project instead. The caller has to write the change, as nothing here touches
 * the database itself.
 */
#include "VexelOpen/study/import/ModificationFiles.h"

#include <QDate>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/settings/plainIni.h"
#include "foundation/study/TStudy.h"

namespace {

constexpr char studyFile[] = "changesStudy.ini", seriesFile[] = "changesSeries.ini";

// These lists decide what is carried: Write stores just the study keys, and Read ignores an entry
// whose key is missing here.
constexpr const char* studyKeys[] = {"study_description", "patient_name", "patient_id_num",     "study_accession_no",
                                     "study_modalities",  "doctor_uuid",  "study_ref_phy_name", "patient_dob"};
constexpr const char* seriesKeys[] = {"series_description", "series_modality", "series_comment", "body_part_examined",
                                      "protocol_name"};

/// True when the file names any of the keys.
template <class Keys>
bool Read(const QString& path, const Keys& keys, DatabaseRow& row) {
    const QMap<QString, QString> values = plainIni::Read(path);
    bool found = false;
    for (const char* key : keys) {
        const auto value = values.find(key);
        // An absent key leaves the row alone, but a key with an empty value still counts as found
        // and is set.
        if (value == values.end()) continue;
        row.setKeyValue(key, *value);
        found = true;
    }
    return found;
}

}  // namespace

bool ModificationFiles::isOne(const QString& fileName) {
    return fileName == studyFile || fileName == seriesFile;
}

DatabaseRow ModificationFiles::RowOf(const TStudy& study) {
    DatabaseRow row;
    // The id isn't one of the study keys, so it is set apart. Write leaves it out of the file for
    // the same reason, and Apply gets it from its caller.
    row.setKeyValue("study_instance_UID", study.study_instance_UID);
    for (const char* key : studyKeys) row.setKeyValue(key, study.returnValue(key));
    return row;
}

Status ModificationFiles::Write(const QString& studyFolder, const DatabaseRow& study) {
    if (Status made = StorageFiles::MakeFolder(studyFolder); !made) return made;
    QMap<QString, QString> values;
    for (const char* key : studyKeys) values[key] = study.value(key);
    return plainIni::Write(studyFolder + '/' + studyFile, values);
}

void ModificationFiles::Apply(const QString& studyFolder, const QString& study, const QString& series,
                              DatabaseChange& change) {
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", study);
    // Copied before Read fills the study row, so that the series row starts with the ids alone and
    // takes over no study fields.
    DatabaseRow seriesRow = row;
    seriesRow.setKeyValue("series_instance_UID", series);
    // Queued only when the file named a key; otherwise the row would hold nothing but the id.
    if (Read(studyFolder + '/' + studyFile, studyKeys, row)) change.addNodeToStdDom(row);
    if (!series.isEmpty() && Read(studyFolder + '/' + seriesFile, seriesKeys, seriesRow))
        change.addNodeToSerDom(seriesRow);
}

void ModificationFiles::NameAfterProject(const TDatabase& database, const QString& project, const QString& study,
                                         DatabaseChange& change) {
    const QString known = database.returnStudyDom(study).value("patient_name");
    // A blank name or one like "Unknown-patient 3" may be replaced; any other stays. Testing this
    // first also saves loading the project.
    if (!known.trimmed().isEmpty() && !known.startsWith("Unknown-patient")) return;
    const auto document = xVarororAzerudiDocument::LoadAuto(project);
    QString patient;
    if (document) document->GetData("PATIENT_DATA", patient);
    // Only the first line of the text is the name: "Doe\n1970" gives "Doe". Without a document the
    // text is empty and nothing is queued.
    const QString name = patient.section('\n', 0, 0).trimmed();
    if (name.isEmpty()) return;
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", study);
    row.setKeyValue("patient_name", name);
    row.setKeyValue("import_date", QDate::currentDate().toString("yyyyMMdd"));
    change.addNodeToStdDom(row);
}
