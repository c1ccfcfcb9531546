/*
 * Runs the edit dialog for an existing or a new patient and stores the outcome. Both functions ask
 * first whether the database can be written, so that nobody fills in a form in vain, and both
 * leave everything as it was when the user cancels. A doctor typed in by hand goes into the same
 * DatabaseChange as the study that refers to him. Editing also writes the row into the study's
 * folder, while adding creates that folder.
 */
#include "VexelOpen/browser/edit/editStudy.h"

#include "VexelOpen/browser/edit/TEditStudyDialog.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

namespace {

/// False when the user has changed his mind.
bool Edit(TStudy& study, const QList<TDoctorInfo>& doctors, const QString& title, QWidget* parent,
          bool isShared = false) {
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent ? parent->window() : nullptr, 0.5);
    TEditStudyDialog dialog(study, doctors, parent, isShared);
    if (!title.isEmpty()) dialog.setWindowTitle(title);
    if (dialog.exec() != QDialog::Accepted) return false;
    // `study` changes on acceptance alone, so after a cancel the caller still has its old values.
    study = dialog.study();
    return true;
}

// Adds a row just for a doctor that the dialog has made up: one with an id that the list lacks. No
// doctor, or a listed one, adds nothing.
void ListDoctor(const TStudy& study, const QList<TDoctorInfo>& doctors, DatabaseChange& change) {
    const auto isDoctor = [&](const TDoctorInfo& doctor) { return doctor.id == study.doctor_uuid; };
    if (study.doctor_uuid.isNull() || std::any_of(doctors.begin(), doctors.end(), isDoctor)) return;
    DatabaseRow doctor;
    doctor.setKeyValue("doctor_uuid", study.doctor_uuid.toString());
    doctor.setKeyValue("doctor_name", study.study_ref_phy_name);
    change.addNodeToDocDom(doctor);
}

// Stored names are made readable and trimmed first, because `name` comes from the dialog in that
// form. Upper and lower case count as different.
bool IsKnown(const TDatabase& database, const QString& name) {
    const QList<TStudy> studies = database.loadStudyData("*");
    return std::any_of(studies.begin(), studies.end(),
                       [&](const TStudy& study) { return ReadableName(study.patient_name).trimmed() == name; });
}

}  // namespace

Result<bool> StudiesUtil::editStudy(TDatabase& database, const QString& studyId, bool isShared, QWidget* parent) {
    if (Status may = database.checkWritable(); !may) return tl::unexpected(may.error());
    const QList<TStudy> studies = database.loadStudyData(studyId);
    if (studies.isEmpty()) return Fail(Failure::Kind::NotFound, "The patient isn't in the list any more.");
    const QList<TDoctorInfo> doctors = database.loadDoctorData();
    TStudy study = studies[0];
    if (!Edit(study, doctors, {}, parent, isShared)) return false;

    DatabaseChange change;
    // `studies[0]` still holds the values from before the dialog. Without this test, correcting a
    // note could add a doctor who is missing from the list.
    if (study.doctor_uuid != studies[0].doctor_uuid) ListDoctor(study, doctors, change);
    const DatabaseRow row = ModificationFiles::RowOf(study);
    change.addNodeToStdDom(row);
    if (Status written = database.writeDom(change); !written) return tl::unexpected(written.error());
    // The same row goes to both places, the database first. An error here therefore means that the
    // lists already have the new data and the folder doesn't.
    if (Status written = ModificationFiles::Write(database.folder() + "/Storage/" + studyId, row); !written)
        return tl::unexpected(written.error());
    return true;
}

Result<QString> StudiesUtil::addPatient(TDatabase& database, QWidget* parent, const QString& doctorId) {
    if (Status may = database.checkWritable(); !may) return tl::unexpected(may.error());
    const QList<TDoctorInfo> doctors = database.loadDoctorData();
    const QString title = TEditStudyDialog::tr("Add patient");
    TStudy study;
    // Fills in the doctor before the dialog opens. An id that matches nobody leaves the patient
    // unassigned.
    for (const TDoctorInfo& doctor : doctors) {
        if (doctor.id != QUuid(doctorId)) continue;
        study.doctor_uuid = doctor.id;
        study.study_ref_phy_name = doctor.name;
    }
    // Repeats until the name will do. A blank name simply opens the dialog again; a known one
    // needs the user's consent, which is the answer 0. As `study` is kept between rounds, what was
    // typed before is still there.
    do {
        if (!Edit(study, doctors, title, parent)) return QString();
    } while (study.patient_name.isEmpty() ||
             (IsKnown(database, study.patient_name) &&
              xError::ShowError(
                  TEditStudyDialog::tr("There is a patient named %1 already. Add another one?").arg(study.patient_name),
                  title, true, parent, true) != 0));
    // This id names both the row and the folder under Storage.
    study.study_instance_UID = QUuid::createUuid().toString(QUuid::Id128);
    DatabaseRow row = ModificationFiles::RowOf(study);
    row.setKeyValue("created_at", QDateTime::currentDateTime().toString(Qt::ISODate));
    DatabaseChange change;
    ListDoctor(study, doctors, change);
    change.addNodeToStdDom(row);
    const QString folder = database.folder() + "/Storage/" + study.study_instance_UID;
    // The folder comes before the row, so that no patient is listed whose folder couldn't be made.
    if (Status made = StorageFiles::MakeFolder(folder); !made) return tl::unexpected(made.error());
    if (Status written = database.writeDom(change); !written) return tl::unexpected(written.error());
    return study.study_instance_UID;
}
