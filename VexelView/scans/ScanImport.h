#pragma once

#include <QStringList>

class T3DObjectMatchingWizard;
class TImplant;
class TMainForm;

/// How surfaces come into the plan: from files, with the place that the user chooses.
class ScanImport {
public:
    ScanImport(TMainForm& form, T3DObjectMatchingWizard& matching) : m_form(form), m_matching(matching) {}

    /// Asks what it is, where it goes, and for the files. With an object, that one gets another place.
    void importSTLObject(TImplant* existing);

    /// The files that the user chose; none when he changed his mind.
    static QStringList GetSTLImportFileName(TMainForm& form);

private:
    TMainForm& m_form;
    T3DObjectMatchingWizard& m_matching;
};
