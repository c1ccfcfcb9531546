/*
 * Carries out the requests of the patient list to add or delete a doctor. ServeDoctors connects
 * both signals to handlers that ask the user, change the database through AddDoctor or
 * DeleteDoctor and show an error if there is one. Both then reload the list, even after a failure,
 * so that it shows what the database really holds.
 */
#include "VexelOpen/browser/edit/doctors.h"

#include <QCoreApplication>

#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/list/SignalHandlers.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TDoctorInfo.h"
#include "foundation/study/TStudy.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/xError.h"

namespace {

// Free functions have no tr() of their own. The context is part of the key by which translations
// are found, so it must match the one in the translation files.
QString Text(const char* text) {
    return QCoreApplication::translate("BlueberryPatientList", text);
}

/// The id of the new doctor, or of the one who has this name already.
Result<QString> AddDoctor(TDatabase& database, const QString& name) {
    // Names are compared exactly: "Roe" and "roe" are two doctors.
    for (const TDoctorInfo& doctor : database.loadDoctorData())
        if (doctor.name == name) return doctor.id.toString();
    DatabaseRow row;
    row.setKeyValue("doctor_uuid", QUuid::createUuid().toString());
    row.setKeyValue("doctor_name", name);
    DatabaseChange change;
    change.addNodeToDocDom(row);
    if (Status written = database.writeDom(change); !written) return tl::unexpected(written.error());
    return row.value("doctor_uuid");
}

/// The doctor stays when one of his patients can't be deleted.
Status DeleteDoctor(TDatabase& database, const QString& doctorId) {
    // Patients go first and the doctor last. When one fails, those before it are already deleted,
    // while the doctor remains listed for the rest.
    for (const TStudy& study : database.loadStudyData("*"))
        if (study.doctor_uuid == QUuid(doctorId))
            if (Status done = StudiesUtil::deleteStudy(database, study.study_instance_UID); !done) return done;
    DatabaseChange change;
    change.removeDoctorDom(doctorId);
    if (Status written = database.writeDom(change); !written) return written;
    // The backup comes after the change, so it holds the lists without the doctor. If it fails,
    // the caller gets an error although the doctor is gone.
    return database.backupDBFiles(BackupRegular);
}

}  // namespace

void ServeDoctors(PatientList& list, TDatabase& database, QWidget* window) {
    const StudySignalHandler* const asked = &list.studies();
    // Queued, so a handler runs after the signal's sender has returned and can reload the list
    // without pulling it from under that sender. With `window` as context, the connections end
    // when the window is destroyed.
    const auto serve = [&](auto signal, auto slot) {
        QObject::connect(asked, signal, window, slot, Qt::QueuedConnection);
    };
    serve(&StudySignalHandler::addDoctor, [&list, &database, window] {
        const QString title = Text("Doctor name");
        const QString name = GetInputText(window, title, Text("Enter the new doctor name")).trimmed();
        if (name.isEmpty()) return;
        const Result<QString> doctor = AddDoctor(database, name);
        if (!doctor) xError::ShowError(QString::fromStdString(doctor.error().text), title, false, window);
        list.reloadStudies();
        // Must follow the reload, as a new doctor isn't in the list before it.
        if (doctor) list.selectFirstFromDoctor(*doctor);
    });
    serve(&StudySignalHandler::deleteDoctor, [&list, &database, window](const QString& doctor) {
        const QString question = Text("Are you sure you want to delete the selected doctor and all of his studies?");
        // Zero is the answer that agrees; anything else leaves the doctor alone.
        if (xError::ShowError(question, Text("Delete doctor"), true, window, true) != 0) return;
        if (const Status done = DeleteDoctor(database, doctor); !done)
            xError::ShowError(Text("Error while deleting a doctors study, the process is aborted") + "\n\n" +
                                  QString::fromStdString(done.error().text),
                              Text("Delete doctor"), false, window);
        list.reloadStudies();
    });
}
