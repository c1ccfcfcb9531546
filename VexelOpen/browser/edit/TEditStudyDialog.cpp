/*
 * Edits a copy of a study in a form and hands it back through study() once the dialog is accepted.
 * One table ties each plain text field to a member of TStudy; the constructor and okClicked walk
 * it in the same order, so edits and members are matched by position. The doctor and the date of
 * birth have rules of their own and are handled apart. On OK the date is checked first, and a bad
 * one keeps the dialog open with the study untouched.
 */
#include "VexelOpen/browser/edit/TEditStudyDialog.h"

#include <QComboBox>
#include <QDate>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/xError.h"

namespace {

// `name` becomes the object name of the edit, `label` is the untranslated text, and `text` points
// to the member that is read and written.
struct Field {
    const char *name, *label;
    QString TStudy::*text;
};
// The macro merely marks the labels for translation; tr() looks them up when the form is built. A
// new row here gets its edit and its saving without further code.
constexpr Field fields[] = {
    {"patientName", QT_TRANSLATE_NOOP("TEditStudyDialog", "Patient name:"), &TStudy::patient_name},
    {"patientId", QT_TRANSLATE_NOOP("TEditStudyDialog", "Patient ID:"), &TStudy::patient_id_num},
    {"examId", QT_TRANSLATE_NOOP("TEditStudyDialog", "Exam ID:"), &TStudy::study_accession_no},
    {"note", QT_TRANSLATE_NOOP("TEditStudyDialog", "Note:"), &TStudy::study_description},
    {"modality", QT_TRANSLATE_NOOP("TEditStudyDialog", "Modality:"), &TStudy::study_modalities},
};

// The same day is "05/03/1980" in the form and "19800305" in the study.
constexpr char shownDate[] = "dd/MM/yyyy", storedDate[] = "yyyyMMdd";

/// Images write a name in parts; only a name that the user has changed replaces it.
QString Shown(const TStudy& study, const Field& field) {
    const QString& text = study.*field.text;
    return field.text == &TStudy::patient_name ? ReadableName(text) : text;
}

}  // namespace

TEditStudyDialog::TEditStudyDialog(const TStudy& study, const QList<TDoctorInfo>& doctors, QWidget* parent,
                                   bool isShared)
    : QDialog(parent), m_study(study), m_doctors(doctors) {
    setObjectName("TEditStudyDialog");
    setWindowTitle(tr("Edit Study"));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setMinimumWidth(adjustWidth(520));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 18, 20, 16);
    column->setSpacing(18);
    auto* const form = new QFormLayout;
    form->setSpacing(10);
    column->addLayout(form);
    if (isShared) {
        auto* const about = Named(
            new QLabel(tr("Only Doctor name and Note can be edited locally for patients that were shared with you.")),
            "sharedInfo");
        about->setWordWrap(true);
        form->addRow(about);
    }
    for (const Field& field : fields) {
        m_edits.push_back(Named(new QLineEdit(Shown(study, field)), field.name));
        // Of these fields a shared patient leaves just the note open. The doctor box below stays
        // enabled, the date of birth doesn't.
        m_edits.back()->setEnabled(!isShared || field.text == &TStudy::study_description);
        form->addRow(tr(field.label), m_edits.back());
    }

    m_doctor = Named(new QComboBox, "doctor");
    m_doctor->setEditable(true);
    m_doctor->addItem(tr("Unassigned doctor"));
    // This must be exactly the text that the box shows at first, since okClicked compares with it
    // to see whether the user chose another doctor. The name in the doctor list wins over the one
    // stored in the study.
    m_oldDoctor = study.study_ref_phy_name.isEmpty() ? m_doctor->itemText(0) : ReadableName(study.study_ref_phy_name);
    for (const TDoctorInfo& doctor : doctors) {
        m_doctor->addItem(doctor.name);
        if (doctor.id == study.doctor_uuid) m_oldDoctor = doctor.name;
    }
    m_doctor->setCurrentText(m_oldDoctor);
    form->addRow(tr("Doctor:"), m_doctor);

    m_birth = Named(new QLineEdit, "birthDate");
    m_birth->setEnabled(!isShared);
    m_birth->setInputMask("00/00/0000");
    // A missing or unreadable date is invalid and turns into empty text, so the field starts
    // blank.
    m_birth->setText(QDate::fromString(study.patient_dob, storedDate).toString(shownDate));
    form->addRow(tr("DOB (DD/MM/YYYY)"), m_birth);

    auto* const buttons = new QHBoxLayout;
    buttons->addStretch();
    auto* const ok = Named(new QPushButton(tr("OK")), "okButton");
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    for (QPushButton* button : {ok, cancel}) {
        button->setMinimumWidth(110);
        buttons->addWidget(button);
    }
    buttons->addStretch();
    column->addLayout(buttons);
    ok->setDefault(true);
    connect(ok, &QPushButton::clicked, this, &TEditStudyDialog::okClicked);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    setFileStylesheet("settings_stylesheet.txt", this);
}

void TEditStudyDialog::okClicked() {
    const QDate birth = QDate::fromString(m_birth->text(), shownDate);
    // The mask leaves its slashes in the text, so a blank field reads "//" and has to be stripped
    // before the test.
    const bool isEmpty = m_birth->text().remove('/').trimmed().isEmpty();
    // A blank date is allowed. "31/02/2001" is refused because there is no such day, and so is any
    // day after today.
    if (!isEmpty && (!birth.isValid() || birth > QDate::currentDate())) {
        xError::ShowError(tr("There is no such date of birth: %1").arg(m_birth->text()), windowTitle(), false, this);
        m_birth->setFocus();
        return;
    }
    // For a blank field `birth` is invalid and gives an empty string, which clears the stored
    // date.
    m_study.patient_dob = birth.toString(storedDate);
    auto edit = m_edits.begin();
    for (const Field& field : fields) {
        const QString text = (*edit++)->text().trimmed();
        // The comparison is with the text as shown, not as stored. Otherwise a name kept in parts
        // would be replaced by its readable form on every OK.
        if (text != Shown(m_study, field)) m_study.*field.text = text;
    }
    if (m_doctor->currentText() != m_oldDoctor) TakeDoctor();
    accept();
}

// Blank text or the first entry, "Unassigned doctor", clears both name and id. Any other name gets
// a fresh id, which gives way to the listed one if a doctor has exactly this name.
void TEditStudyDialog::TakeDoctor() {
    const QString name = m_doctor->currentText().trimmed();
    const bool isNone = name.isEmpty() || name == m_doctor->itemText(0);
    m_study.study_ref_phy_name = isNone ? QString() : name;
    m_study.doctor_uuid = isNone ? QUuid() : QUuid::createUuid();
    for (const TDoctorInfo& doctor : m_doctors)
        if (doctor.name == name) m_study.doctor_uuid = doctor.id;
}
