#pragma once

#include <QString>
#include <array>

class xVarororAzerudiDocument;

/// What the header of a report tells of patient and study. The user may change it for this report.
struct HeaderData {
    QString PatientName, PatientId, PatientDob, StudyName, StudyDate, StudyId, InstitutionName, RefPhys;

    struct Field {
        const char* Key;    ///< in documents
        const char* Label;  ///< to be translated
        const char* Shown;  ///< the setting that hides it; null: it always shows
        QString HeaderData::*Text;
    };
    /// The first four stand at the left.
    static const std::array<Field, 8> Fields;
    std::array<bool, 8> Visible{true, true, true, true, true, true, true, true};

    void SaveToXML(xVarororAzerudiDocument& document) const;
    /// What the document doesn't tell is empty then.
    void LoadFromXML(const xVarororAzerudiDocument& document);
};
