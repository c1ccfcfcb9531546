#pragma once

#include <QObject>
#include <QSet>
#include <atomic>
#include <deque>
#include <functional>

#include "cloud/Client.h"
#include "cloud/ProjectController.h"
#include "cloud/transfers/KnownVersions.h"

class PatientList;
class ProjectDataModel;
class StudyModel;
class QMenu;
class TDatabase;
class TLoader;
struct CloudStudy;
struct LoadRequest;
struct ProjectPlace;
struct StudyContent;
namespace ssc::calls {
struct ShareWith;
}

/// Sends a project that was saved in the planner back to its order. Shows the progress.
Status UpdateOrder(ssc::Client& client, KnownVersions& versions, const CloudStudy& order, const QString& folder,
                   const QString& project);

/// The patient browser's side of the cloud: the account, the cloud's patients in the list, and what is sent and
/// fetched. Nothing is sent without the user's click.
class BrowserCloud : public QObject {
    Q_OBJECT
public:
    /// All but `client` belong to the browser's window, the parent.
    BrowserCloud(ssc::Client& client, TDatabase& database, PatientList& list, TLoader& loader, QWidget* window);
    ~BrowserCloud() override;

    /// With the account that was remembered, if there is one.
    void signInAgain();
    void showLogin();
    /// What can be done with the account.
    void fillMenu(QMenu& menu);
    /// Asks first when something is on its way. False to go on with it.
    bool mayEnd(const QString& question);

    void upload(const QString& studyId, const QString& projectName);
    void download(const QString& studyId, const QString& projectName);
    void share(const QString& studyId, const QString& projectName);
    /// Sends somebody a copy of the project, which becomes a patient of its own.
    void shareWithThirdParty(const QString& studyId, const QString& projectName);
    void transferOwnership(const QString& studyId, const QString& projectName);
    /// Lets professional accounts edit the project, or no longer.
    void shareAsPro(const QString& studyId, const QString& projectName);
    /// Takes the project out of the cloud; for others with whom it is shared, only their own sharing ends.
    void remove(const QString& studyId, const QString& projectName);
    void removeFile(const QString& studyId, const QString& fileName);
    void removeStudies(const QStringList& studyIds);
    /// Who the patient is, after the user has changed that here.
    void sendPatient(const QString& studyId);
    /// In the web browser.
    void openStudyPage(const QString& studyId);

    void uploadFile(const QString& studyId, const QString& fileName);
    void downloadFile(const QString& studyId, const QString& fileName);
    void uploadSeries(const QString& studyId, const QString& seriesId);

    // All of a study that lies on this computer.
    void uploadStudy(const QString& studyId);
    void shareStudy(const QString& studyId);
    void openChat(const QString& studyId);
    /// Those of all patients.
    void showNotifications();

    /// Sends the project to a production centre. The rest of the order is filled in on a web page.
    void order(const QString& studyId, const QString& projectName);
    void openOrder(const QString& studyId, const QString& projectName);
    /// Takes over what the production centre has changed in the project.
    void acceptRevision(const QString& studyId, const QString& projectName);

    /// Lets the user choose a case at a scanner maker's portal, "import_itero" or "import_3shape". False without one.
    bool fetchCase(const QString& portal, const QString& folder);

    /// Opens the project of a link, for which the link signs in. Asks first.
    void openLink(const QUrl& link);

signals:
    void settingsWanted();
    void projectWanted(const LoadRequest& request);
    /// To be imported before this returns.
    void imagesFetched(const QString& folder, const QString& studyId);
    /// How the account's button reads now.
    void stateChanged(const QString& text);
    void onlineChanged(bool isOnline);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    /// The planner sends and orders projects through the user's session.
    void ServePlanner();
    /// `design`: a mesh file that is sent in place of the project.
    void PlaceOrder(const QString& studyId, const QString& projectName, const QString& design);
    QWidget* Front() const;  ///< the planner's window while it is open
    void FollowSession();
    void Hear(const QString& type, const QJsonObject& message);
    void ShowUser();
    void CountOrderMessages();
    void Merge(const ssc::Project& study);
    void FetchPage(int page, const std::shared_ptr<QSet<QString>>& seen);
    /// Pictures, and those of projects, that are only in the cloud.
    void FetchPreviews(const QString& studyId);
    void FetchPreviewsOf(const StudyModel& study);
    void FetchPicture(const QString& studyId, const ssc::ProjectFile& file);
    void RefreshStudy(const QString& studyId);
    void Finish(const QString& title, const QString& studyId, const Status& done);
    void Remove(const QString& title, const QString& studyId, const QList<ssc::Call<void>>& calls);
    /// Runs it once neither a dialog nor the planner is open: they may work with the same files.
    void WhenIdle(std::function<void()> work);
    Status FileProject(const QString& studyId, const ssc::ProjectFile& file, const QString& unpacked);
    Status AddStudy(const QString& studyId);
    /// Tells about a failure and, if there is something to say, about success.
    void OpenServerPage(const QJsonObject& page, const QString& failure, const QString& success = {});
    void CheckLibraries();
    void FetchProductionCenters();
    bool AcceptLiability(const ProjectDataModel& project);
    /// From the server, about news in the cloud.
    void SetMails(bool wanted);
    /// Sends logs while the user allows it.
    void FollowLogs();
    ProjectDataModel* Find(const QString& studyId, const QString& projectName) const;
    CloudStudy Whose(const QString& studyId) const;
    ProjectPlace PlaceOf(const ProjectDataModel& project) const;
    StudyContent ContentOf(const QString& studyId) const;
    std::optional<ssc::calls::ShareWith> AskWithWhom(const QString& productionCenter = {});
    Status FileFetched(const QString& studyId, const ssc::ProjectFile& file, const QString& path);

    ssc::Client& m_client;
    ProjectController& m_transfers;
    TDatabase& m_database;
    PatientList& m_list;
    TLoader& m_loader;
    QWidget* const m_window;
    QHash<QString, QString> m_previews;         ///< versions of the summaries that are here
    std::shared_ptr<KnownVersions> m_versions;  ///< null while nobody is signed in
    std::deque<std::function<void()>> m_waiting;
    std::atomic<bool> m_uploadsLogs = false;
    bool m_getsMails = true;
    int m_orderMessages = 0;
    bool m_isCounting = false, m_countsAgain = false;
    int m_timer = 0;
};
