/*
 * Records removals as edits, which DatabaseList and ImageLists carry out later. Each method
 * appends one edit or more, whose row holds only the ids that a doomed row must match. The fewer
 * ids it holds, the more rows go: "*" as the series leaves that id out, and the edit then covers
 * the whole study.
 */
#include "VexelOpen/study/DatabaseChange.h"

namespace {

DatabaseRow Ids(const QString& study, const QString& series) {
    DatabaseRow ids;
    ids.setKeyValue("study_instance_UID", study);
    if (series != "*") ids.setKeyValue("series_instance_UID", series);
    return ids;
}

}  // namespace

// Each list needs an edit of its own, since removing the study's row takes nothing out of the
// other two.
void DatabaseChange::removeStudyWithAll(const QString& study) {
    removeImagesDom(study, "*");
    removeSeriesDom(study, "*");
    removeStudyDom(study);
}

void DatabaseChange::removeStudyDom(const QString& study) {
    m_edits.push_back({DatabaseListId::Studies, true, Ids(study, "*")});
}

void DatabaseChange::removeSeriesDom(const QString& study, const QString& series) {
    m_edits.push_back({DatabaseListId::Series, true, Ids(study, series)});
}

void DatabaseChange::removeImagesDom(const QString& study, const QString& series) {
    m_edits.push_back({DatabaseListId::Images, true, Ids(study, series)});
}

void DatabaseChange::removeImageDom(const QString& study, const QString& series, const QString& fileName) {
    DatabaseRow ids = Ids(study, series);
    ids.setKeyValue("image_filename", fileName);
    m_edits.push_back({DatabaseListId::Images, true, ids});
}

void DatabaseChange::removeDoctorDom(const QString& doctor) {
    DatabaseRow ids;
    ids.setKeyValue("doctor_uuid", doctor);
    m_edits.push_back({DatabaseListId::Doctors, true, ids});
}
