#include "VexelOpen/browser/edit/editStudy.h"

#include "VexelOpen/browser/edit/TEditStudyDialog.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "foundation/widgets/xBackgroundOverlay.h"

Result<bool> StudiesUtil::editStudy(TDatabase& database, const QString& studyId, QWidget* parent) {
    const QList<TStudy> studies = database.loadStudyData(studyId);
    if (studies.isEmpty()) return Fail(Failure::Kind::NotFound, "The patient isn't in the list any more.");
    const QList<TDoctorInfo> doctors = database.loadDoctorData();
    TEditStudyDialog dialog(studies[0], doctors, parent);
    {
        const auto dimmed = xBackgroundOverlay::ShowScoped(parent ? parent->window() : nullptr, 0.5);
        if (dialog.exec() != QDialog::Accepted) return false;
    }

    const TStudy study = dialog.study();
    DatabaseChange change;
    const auto isListed = [&](const TDoctorInfo& doctor) { return doctor.id == study.doctor_uuid; };
    if (study.doctor_uuid != studies[0].doctor_uuid && !study.doctor_uuid.isNull() &&
        std::none_of(doctors.begin(), doctors.end(), isListed)) {
        DatabaseRow doctor;
        doctor.setKeyValue("doctor_uuid", study.doctor_uuid.toString());
        doctor.setKeyValue("doctor_name", study.study_ref_phy_name);
        change.addNodeToDocDom(doctor);
    }
    const DatabaseRow row = ModificationFiles::RowOf(study);
    change.addNodeToStdDom(row);
    if (Status written = database.writeDom(change); !written) return tl::unexpected(written.error());
    if (Status written = ModificationFiles::Write(database.folder() + "/Storage/" + studyId, row); !written)
        return tl::unexpected(written.error());
    return true;
}
