#pragma once

#include <QString>

/// The patient as browser and project describe him: twelve lines KEY=value, known by their place.
struct PatientText {
    QString PatientName, PatientId, StudyId, BirthDate, ReferringPhysician, InstitutionName, StudyDate;
    QString StudyInstanceUid;
    bool CommandLine = false;  ///< the study was opened from the command line

    /// Missing lines count as empty.
    static PatientText Parse(const QString& text);
};
