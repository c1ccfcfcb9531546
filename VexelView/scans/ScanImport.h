#pragma once

#include <QStringList>

#include "VexelView/scans/DoubleScan.h"

class T3DObjectMatchingWizard;
class TSurface;
class TMainForm;

/// How surfaces come into the plan: from files, with the place that the user chooses.
class ScanImport {
public:
    ScanImport(TMainForm& form, T3DObjectMatchingWizard& matching, doublescan::SeriesReader read)
        : m_form(form), m_matching(matching), m_read(std::move(read)) {}

    /// Asks what it is, where it goes, and for the files, unless there is one. With an object, that one gets another
    /// place.
    void importSTLObject(TSurface* existing, const QString& file = {});
    /// The surfaces that were imported with the patient.
    static QStringList PatientFiles(const TMainForm& form);

    /// A prosthesis with markers, from the folder with the CT of it alone.
    void importDoubleScan();

    /// The files that the user chose; none when he changed his mind.
    static QStringList GetSTLImportFileName(TMainForm& form);

private:
    TMainForm& m_form;
    T3DObjectMatchingWizard& m_matching;
    doublescan::SeriesReader m_read;
};
