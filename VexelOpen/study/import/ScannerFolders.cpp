/*
 * Imports the export folders of three kinds of scanner into the database and returns the id of the
 * study that received them. One import reads the patient from a JSON or XML recording and copies
 * the folder itself; the other two leave the sorting to importDir and add what is special to their
 * folders. They share the helpers for new ids, patient rows and copying. Each reports the first
 * failure to the caller and stops there, apart from the last import, which first takes back the
 * study it entered.
 */
#include "VexelOpen/study/import/ScannerFolders.h"

#include <QDate>
#include <QDirIterator>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>
#include <QXmlStreamReader>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/importDir.h"
#include "foundation/study/TStudy.h"

namespace {

struct Patient {
    QString name, birth;
};

Patient PatientOf(const QMap<QString, QString>& texts) {
    // Either part may be missing, which leaves a stray space for the trim below; with both missing
    // the name is empty.
    const QString name = texts["first_name"].trimmed() + ' ' + texts["last_name"].trimmed();
    // "1980-03-07" becomes "19800307". A missing or malformed date is an invalid QDate, whose text
    // is empty.
    const QDate birth = QDate::fromString(texts["born"].trimmed(), "yyyy-MM-dd");
    return {name.trimmed(), birth.toString("yyyyMMdd")};
}

Patient FromJson(const QByteArray& text) {
    const QJsonObject top = QJsonDocument::fromJson(text).object(), inner = top["dental_measurement"].toObject();
    // The patient stands either at the top or inside "dental_measurement". Text that is no valid
    // JSON gives empty objects all the way down, and so a patient without name or birth date.
    const QJsonObject patient = (top.contains("patient") ? top : inner)["patient"].toObject();
    QMap<QString, QString> texts;
    // Going through a variant also turns numbers into text, where a plain string conversion would
    // give nothing.
    for (const QString& key : patient.keys()) texts[key] = patient[key].toVariant().toString();
    return PatientOf(texts);
}

Patient FromXml(const QByteArray& text) {
    QXmlStreamReader xml(text);
    QMap<QString, QString> texts;
    // The reader is also at its end after a syntax error, so broken XML stops the loop and what
    // was read until then is used.
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != "patient") continue;
        while (xml.readNextStartElement()) {
            const QString key = xml.name().toString();
            // Consumes the child up to its end tag, which the loop needs to reach the next
            // sibling. Nested elements are skipped instead of raising an error.
            texts[key] = xml.readElementText(QXmlStreamReader::SkipChildElements);
        }
        // Only the first patient element counts.
        break;
    }
    return PatientOf(texts);
}

Status AddPatient(TDatabase& database, const QString& id, const Patient& patient, const QString& description) {
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", id);
    row.setKeyValue("patient_name", patient.name);
    // An unknown birth date is left out of the row rather than set to an empty text.
    if (!patient.birth.isEmpty()) row.setKeyValue("patient_dob", patient.birth);
    row.setKeyValue("study_description", description);
    row.setKeyValue("created_at", QDateTime::currentDateTime().toString(Qt::ISODate));
    DatabaseChange change;
    change.addNodeToStdDom(row);
    return database.writeDom(change);
}

QString NewId() {
    // 32 hexadecimal digits without braces or hyphens, used both as the study's id and as its
    // folder name.
    return QUuid::createUuid().toString(QUuid::Id128);
}

/// Files that are there already stay.
Status CopyFiles(const QString& folder, const QStringList& names, const QString& target, StorageFiles& storage) {
    // An empty list of names sets no filter, so it takes every file the iterator finds. Paths
    // relative to the folder keep its subfolders in the copy.
    for (QDirIterator file(folder, names, QDir::Files, QDirIterator::Subdirectories); file.hasNext();) {
        const QString source = file.next(), copy = target + '/' + QDir(folder).relativeFilePath(source);
        if (QFile::exists(copy)) continue;
        if (Status made = StorageFiles::MakeFolder(QFileInfo(copy).path()); !made) return made;
        if (Status copied = storage.Copy(source, copy); !copied) return copied;
    }
    return {};
}

/// The jaws' names tell the planner which is which.
void MarkJaws(const QString& projects) {
    const std::pair<const char*, const char*> marks[] = {{"Upper", "[Anatomy]"}, {"Lower", "[Antagonist]"}};
    // "UpperJaw.stl" becomes "[Anatomy]UpperJaw.stl". A marked name no longer begins with the jaw,
    // so a second run leaves it alone. The path must end with a slash because the mark is appended
    // to it directly.
    for (const QFileInfo& mesh : QDir(projects).entryInfoList({"*.ply", "*.stl"}, QDir::Files))
        for (const auto& [begin, mark] : marks)
            if (mesh.fileName().startsWith(begin)) QFile::rename(mesh.filePath(), projects + mark + mesh.fileName());
}

}  // namespace

Result<QString> ScannerFolders::norvikdImport(TDatabase& database, const QString& folder, Job&) {
    const QFileInfoList recordings = QDir(folder).entryInfoList({"*.json", "*.xml"}, QDir::Files, QDir::Name);
    // With an empty list, value(0) gives a default entry instead of reading out of bounds; the
    // check below then returns before the file is opened. Of several recordings only the first by
    // name is read.
    QFile file(recordings.value(0).filePath());
    if (recordings.isEmpty() || !file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::NotFound, "No XML or JSON files found!");
    const bool isJson = recordings[0].suffix().toLower() == "json";
    Patient patient = isJson ? FromJson(file.readAll()) : FromXml(file.readAll());
    if (patient.name.isEmpty()) patient.name = "Unknown";

    // A name alone may be another patient's.
    QString id;
    // Without a birth date the list stays empty and the scan gets a new study. Otherwise name and
    // date must both agree, and the first match wins.
    for (const TStudy& study : patient.birth.isEmpty() ? QList<TStudy>() : database.loadStudyData("*"))
        if (id.isEmpty() && study.patient_name.trimmed() == patient.name &&
            study.patient_dob.trimmed() == patient.birth)
            id = study.study_instance_UID;
    const bool isNew = id.isEmpty();
    if (isNew) id = NewId();
    StorageFiles storage(database.folder());
    const QString projects = database.folder() + "/Storage/" + id + "/Projects";
    if (Status copied = CopyFiles(folder, {}, projects, storage); !copied) return tl::unexpected(copied.error());
    // The study is listed only once its files are copied and flushed, so a failed copy leaves no
    // entry without files. Keep comes last, when nothing else can fail.
    if (Status flushed = storage.Flush(); !flushed) return tl::unexpected(flushed.error());
    if (isNew)
        if (Status added = AddPatient(database, id, patient, "NORVIKD imported"); !added)
            return tl::unexpected(added.error());
    if (Status kept = storage.Keep(); !kept) return tl::unexpected(kept.error());
    return id;
}

Result<QString> ScannerFolders::velmoraImport(TDatabase& database, const QString& folder, QString& series, Job& job) {
    ImportRequest request;
    request.sources << folder;
    const Result<ImportReport> report = importDir(database, request, job);
    if (!report) return tl::unexpected(report.error());
    // The pictures carry no patient of their own here, so they can be filed only when the import
    // ended in exactly one study.
    if (report->studyId.isEmpty()) return Fail(Failure::Kind::NotFound, "The folder holds no images of a patient.");
    if (report->studies.size() > 1)
        return Fail(Failure::Kind::BadInput,
                    "The folder holds images of several patients, so it isn't clear whose the pictures are. Hand over "
                    "one patient at a time.");
    // Set before the pictures are copied, so the caller may find it filled even when the call
    // fails afterwards.
    series = report->seriesId;
    const QString projects = database.folder() + "/Storage/" + report->studyId + "/Projects/";
    StorageFiles storage(database.folder());
    if (Status copied = CopyFiles(folder, {"*.jpg"}, projects, storage); !copied) return tl::unexpected(copied.error());
    if (Status kept = storage.Keep(); !kept) return tl::unexpected(kept.error());
    // Goes over all meshes directly in the study's project folder, not just those of this import.
    MarkJaws(projects);
    return report->studyId;
}

Result<QString> ScannerFolders::meditImport(TDatabase& database, const QString& folder, Job& job) {
    // The study is entered first so that importDir has a target to file the scans under. Every
    // failure after this has to remove it again.
    const QString id = NewId();
    if (Status added = AddPatient(database, id, {"Medit import", {}}, "Medit imported"); !added)
        return tl::unexpected(added.error());
    ImportRequest request;
    request.sources << folder;
    request.targetStudy = id;
    // The study bears a fixed name in place of a patient's, so data in the folder that names a
    // patient can't agree with it.
    request.acceptOtherPatient = true;
    const Result<ImportReport> report = importDir(database, request, job);
    // An import that succeeds but brings neither an image nor a copied file counts as a failure
    // too, and falls through to the removal.
    if (report && report->images + report->filesCopied > 0) return id;
    DatabaseChange change;
    change.removeStudyDom(id);
    (void)database.writeDom(change);
    // The result of the removal is dropped so that the caller learns why the import failed.
    if (!report) return tl::unexpected(report.error());
    return Fail(Failure::Kind::NotFound, "The folder holds no scans.");
}
