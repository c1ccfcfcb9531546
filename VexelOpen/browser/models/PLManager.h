#pragma once

#include "VexelOpen/browser/models/Property.h"

class FileListModel;
class GroupedStudyModel;
class PatientListModel;
class PatientProxyModel;
class ProjectListModel;
class QVPatientsProjectDatabase;
class SortFilterModel;
class StudyModel;

/// Ties the lists that QML shows to the database, the user's sorting and the chosen study.
class PLManager : public QObject {
    Q_OBJECT
public:
    enum class PatientListTab { PROJECT, SERIES, STL, IMAGE, DOCUMENTS };
    Q_ENUM(PatientListTab)
    struct Lists {
        PatientListModel* patients;
        PatientProxyModel* shown;
        ProjectListModel* projects;
        FileListModel* files;
        GroupedStudyModel* doctors;
    };

private:
    QV_PROPERTY(PatientListTab, patientListTabIndex, setPatientListTabIndex)
    Q_PROPERTY(QString selectedStudyId READ selectedStudyId WRITE setSelectedStudyId NOTIFY selectedStudyIdChanged)
    Q_PROPERTY(QObject* selectedStudyObject READ selectedStudyObject NOTIFY selectedStudyIdChanged)
    /// Whose patients are listed; empty for those of all doctors.
    Q_PROPERTY(QString selectedDoctorId READ selectedDoctorId WRITE setSelectedDoctorId NOTIFY selectedDoctorIdChanged)
    Q_PROPERTY(QObject* sortFilterModel READ sortFilterObject CONSTANT)
    Q_PROPERTY(bool isCdMode READ isCdMode CONSTANT)

public:
    /// Everything given must outlive it.
    PLManager(QVPatientsProjectDatabase& database, const Lists& lists, bool cdMode, QObject* parent = nullptr);

    QString selectedStudyId() const { return m_studyId; }
    void setSelectedStudyId(const QString& studyId);
    QObject* selectedStudyObject() const;
    QString selectedDoctorId() const { return m_doctorId; }
    void setSelectedDoctorId(const QString& doctorId);
    SortFilterModel* sortFilterModel() const { return m_sortFilter; }
    bool isCdMode() const { return m_cdMode; }

    /// Fills the lists of projects and files when the study is the chosen one, or an order that belongs to it.
    void fullUpdateForStudy(const QString& studyId);

signals:
    void selectedStudyIdChanged();
    void selectedDoctorIdChanged();

private:
    QObject* sortFilterObject() const;
    void ApplySorting();

    QVPatientsProjectDatabase& m_database;
    const Lists m_lists;
    SortFilterModel* const m_sortFilter;
    const bool m_cdMode;
    QString m_studyId, m_doctorId;
};
