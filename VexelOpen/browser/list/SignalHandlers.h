#pragma once

#include <QObject>
#include <QStringList>

// What the user asks for in the patient list. QML emits these signals, the browser's window serves them.

class StudySignalHandler : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
signals:
    /// The study's newest project or, without one, its images.
    void openStudy(const QString& studyId);
    void deleteStudies(const QStringList& studyIds);
    void exportStudiesZip(const QStringList& studyIds);
    /// What a patient's disc holds, in a folder or on the disc.
    void copyStudyToFolder(const QString& studyId);
    void burnStudyToCd(const QString& studyId);
    /// Import into this study.
    void addObject(const QString& studyId);
    void locateStudy(const QString& studyId);
    void editStudy(const QString& studyId);
    // All that is on this computer, to the cloud.
    void uploadStudy(const QString& studyId);
    void shareStudy(const QString& studyId);
    void openChat(const QString& studyId);
    /// Its page on the web.
    void openCloudStudy(const QString& studyId);
    void addPatient();
    void addDoctor();
    void addStudyToDoctor(const QString& doctorId);
    void deleteDoctor(const QString& doctorId);
    /// Import without a study: one of the toolbar's import actions.
    void importPatient(const QString& what);
};

class ProjectSignalHandler : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
signals:
    void openProject(const QString& studyId, const QString& projectName);
    void deleteProject(const QString& studyId, const QString& projectName);
    void exportProject(const QString& studyId, const QString& projectName);
    void locateProjectFolder(const QString& studyId, const QString& projectName);
    // To and from the cloud.
    void uploadProject(const QString& studyId, const QString& projectName);
    void downloadProject(const QString& studyId, const QString& projectName);
    void shareProject(const QString& studyId, const QString& projectName);
    void transferOwnership(const QString& studyId, const QString& projectName);
    void shareAsPro(const QString& studyId, const QString& projectName);
    void shareWithThirdParty(const QString& studyId, const QString& projectName);
    // Orders at production centres.
    void sendToZazadaz(const QString& studyId, const QString& projectName);
    void openInZazadaz(const QString& studyId, const QString& projectName);
    void acceptRevision(const QString& studyId, const QString& projectName);
};

class SeriesSignalHandler : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
signals:
    void openSeries(const QString& studyId, const QString& seriesId);
    void deleteSeries(const QString& studyId, const QString& seriesId);
    void locateSeries(const QString& studyId, const QString& seriesId);
    void uploadSeries(const QString& studyId, const QString& seriesId);
};

class FileSignalHandler : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
signals:
    void openFile(const QString& studyId, const QString& fileName);
    void deleteFile(const QString& studyId, const QString& fileName);
    void locateFile(const QString& studyId, const QString& fileName);
    void uploadFile(const QString& studyId, const QString& fileName);
    void downloadFile(const QString& studyId, const QString& fileName);
};
