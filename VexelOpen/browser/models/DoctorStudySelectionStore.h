#pragma once

#include <QHash>
#include <QString>

/// Remembers for each doctor which study was looked at last, also across starts of the program.
class DoctorStudySelectionStore {
public:
    DoctorStudySelectionStore();

    /// Nothing is kept for a doctor whose id isn't a UUID.
    void rememberStudyForDoctor(const QString& doctorId, const QString& studyId);
    /// Empty when nothing is remembered.
    QString studyForDoctor(const QString& doctorId) const;

private:
    QHash<QString, QString> m_studies;
};
