#pragma once

#include <QMainWindow>
#include <memory>

#include "VexelOpen/study/TLoader.h"

class BrowserCloud;
class PatientList;
class TDatabase;
struct Project;
struct ImportRequest;
class TVexelOpenToolbar;

/// The patient browser, the program's first window: lists patients, imports, and opens studies in the
/// planner, which takes its place until it is closed.
class VexelOpen : public QMainWindow {
    Q_OBJECT
public:
    /// Database and client must outlive it. Without a client it works alone.
    VexelOpen(TDatabase& database, PlannerSource planner, ssc::Client* client = nullptr, QWidget* parent = nullptr);
    ~VexelOpen() override;

    /// Tells of a project that a crash has left half done.
    void checkProjectAutoSave();
    /// True when something was added; the patient is chosen then.
    bool importSources(const QStringList& sources, const QString& targetStudy = {});
    /// Files the folder that a scanner's program hands over: "norvikd", "velmora" or "medit". The second is opened too.
    void importScannerFolder(const QString& scanner, const QString& folder);
    /// Writes what a patient's disc holds of these images into a folder, or onto a disc.
    void createCDFolderFromFile(const QStringList& sources, QString folder);
    void burnCDFromFile(const QStringList& sources);
    /// True when the planner has run.
    bool LoadFiles(const LoadRequest& request);

    /// A link from a web page.
    void openLink(const QString& link);

    TLoader& loader() { return m_loader; }

    /// The program's result when it wants to be started again.
    static constexpr int restartCode = 1000;
    /// Asks once whether sizes should follow a screen that isn't the usual one.
    void askForAdjustment();
    /// Makes the backup that the user wants every few days.
    void checkAndPerformDBBackup();

public slots:
    /// Closes the program so that it starts anew. False when it can't close now.
    bool RestartApplication();
    /// What a user may still write to the disk of the folder; -1 when that can't be told.
    static double getFreeDiskSpaceInGB(const QString& dir);
    /// Warns when the disk of the settings has less, or the one of the patients is nearly full.
    static void checkFreeDiskSpaceInGB(double warnThreshold = 2);
    /// Lets the user choose what to import: one of the toolbar's import actions.
    bool importMenuPressed(const QString& what, const QString& targetStudy = {});
    /// Brings the window to the front, or the planner in its place.
    void showToUser();

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    void initializePatientList();
    void AnswerLoader();
    void ServeCloud();

    /// `what`: one of the toolbar's actions for images.
    QStringList ChooseImages(const QString& what);
    bool Import(const ImportRequest& request);
    void openStudy(const QString& studyId);
    void openProject(const QString& studyId, const QString& projectName);
    void openSeries(const QString& studyId, const QString& seriesId);
    void openFile(const QString& studyId, const QString& fileName);
    void addObject(const QString& studyId);
    /// Surfaces of one kind, which the planner knows by it. Without a kind the user names one.
    bool importObject(QString kind, const QString& targetStudy);
    /// Lets the user choose files for this folder of the study.
    bool AddFiles(const QString& targetStudy, const QString& folder, const QString& filter);
    /// Whether the patient has what this entry of the import menu brings.
    bool IsThere(const QString& what, const QString& study);
    QString ProjectsOf(const QString& study) const;
    QStringList SeriesOf(const QString& description, const QString& study);
    /// The CT of a prosthesis, which takes the place of the one that the patient has for this jaw.
    bool importDoubleScan(const QString& jaw, const QString& from, const QString& targetStudy);
    /// Opens the planner without a CT, for designs on scans.
    bool createProject(LoadRequest::Kind kind, const QString& targetStudy);
    /// Runs the program of a scanner, and files what it leaves.
    bool importFromScanner(const QString& targetStudy);
    bool importFromPortal(const QString& portal, const QString& targetStudy);
    void addPatient(const QString& doctorId);
    void ShowStudy(const QString& studyId);
    void editStudy(const QString& studyId);

    void copyStudyToFolder(const QString& studyId);
    void burnStudyToCd(const QString& studyId);
    void showSettings();
    void AskToRestart(const QString& question, const QString& title);

    void exportPatientsZip(const QStringList& studyIds);
    void exportZIP(const QString& studyId, const QString& projectName);
    void SaveZip(const QVector<QString>& paths, const QString& name);
    void deleteSelectedPatients(const QStringList& studyIds);
    void deleteSerPressed(const QString& studyId, const QString& seriesId);
    void deleteProjectPressed(const QString& studyId, const QString& projectName);
    void deleteFilePressed(const QString& studyId, const QString& fileName);
    bool AskToDelete(const QString& question, const QString& title);
    /// Whether it goes from this computer, and from the cloud.
    std::pair<bool, bool> AskWhichSide(const QString& question, const QString& title);
    std::pair<bool, bool> AskWhereToDelete(const Project& project);

    TDatabase& m_database;
    TVexelOpenToolbar* m_toolbar;
    PatientList* m_list;
    TLoader m_loader;
    BrowserCloud* m_cloud = nullptr;
    QString m_importTarget;  ///< study whose import menu is open
    bool m_restarts = false;
};
