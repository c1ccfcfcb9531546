#pragma once

#include <QString>
#include <vector>

#include "VexelOpen/study/DatabaseRow.h"

enum class DatabaseListId : quint8 { Studies, Series, Images, Doctors };

/// Edits that reach the patient lists together or not at all.
///
/// Adding a row whose ids are listed already updates it: the given attributes replace the old ones,
/// all others stay. So an edit names only what it changes, besides the ids. Ids: study_instance_UID;
/// for a series series_instance_UID too; for an image also image_filename; doctor_uuid for a doctor.
class DatabaseChange {
public:
    void addNodeToStdDom(const DatabaseRow& study) { m_edits.push_back({DatabaseListId::Studies, false, study}); }
    void addNodeToSerDom(const DatabaseRow& series) { m_edits.push_back({DatabaseListId::Series, false, series}); }
    void addNodeToDom(const DatabaseRow& image) { m_edits.push_back({DatabaseListId::Images, false, image}); }
    void addNodeToDocDom(const DatabaseRow& doctor) { m_edits.push_back({DatabaseListId::Doctors, false, doctor}); }

    /// With its series and images.
    void removeStudyWithAll(const QString& study);
    void removeStudyDom(const QString& study);
    /// "*" stands for all series of the study.
    void removeSeriesDom(const QString& study, const QString& series);
    void removeImagesDom(const QString& study, const QString& series);
    void removeImageDom(const QString& study, const QString& series, const QString& fileName);
    void removeDoctorDom(const QString& doctor);

    bool isEmpty() const { return m_edits.empty(); }

    struct Edit {
        DatabaseListId list;
        bool remove;
        DatabaseRow row;  ///< for a removal: the ids that a row must have
    };
    const std::vector<Edit>& edits() const { return m_edits; }
    void add(Edit edit) { m_edits.push_back(std::move(edit)); }

private:
    std::vector<Edit> m_edits;
};
