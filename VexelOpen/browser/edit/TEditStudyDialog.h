#pragma once

#include <QDialog>

#include "VexelOpen/study/TDoctorInfo.h"
#include "foundation/study/TStudy.h"

class QComboBox;
class QLineEdit;

/// Lets the user correct what the lists say about a patient and the study.
class TEditStudyDialog : public QDialog {
    Q_OBJECT
public:
    /// `isShared`: the patient is another user's, who alone can change what names him.
    TEditStudyDialog(const TStudy& study, const QList<TDoctorInfo>& doctors, QWidget* parent = nullptr,
                     bool isShared = false);

    /// The study with what the user has changed. A doctor whose name isn't in the list comes with a new id.
    TStudy study() const { return m_study; }

private:
    void okClicked();
    void TakeDoctor();

    TStudy m_study;
    const QList<TDoctorInfo> m_doctors;
    std::vector<QLineEdit*> m_edits;
    QComboBox* m_doctor;
    QLineEdit* m_birth;
    QString m_oldDoctor;
};
