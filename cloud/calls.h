#pragma once

#include "cloud/Call.h"
#include "cloud/records.h"

/// The cloud server's calls, one line each. `study` is the study's id.
namespace ssc::calls {

Call<Session> OpenSession(const QString& username, const QString& password);
/// With the token of a link.
Call<Session> OpenSessionWithToken(const QString& loginToken);
Call<void> CloseSession();
/// What the user wants, such as "receiveEmailNotifications": "true", or his "language".
Call<void> SetUserParameter(const QString& name, const QString& value);

/// Pages count from 1. The files of these records are there, too.
Call<ProjectPage> Projects(int page, int pageSize);
Call<Project> WholeProject(qint64 id);
/// Gives the one that is there when the study is known already. Its owner tells who the patient is by now.
Call<Project> CreateProject(const QString& study, const Patient& patient);

/// With all that it holds. Where it is somebody else's, only the user's own sharing ends.
Call<void> RemoveProject(const QString& study);

struct NewFile {
    QString study, name;
    QString type;  ///< "project", "mobile", "document"...
    QString path;
    QString replaces;  ///< the `changeDate` of the version that may go; empty: none is there; "*": whichever is
    Metadata metadata;
    QJsonObject order{};  ///< what a production centre needs to make the plan
};
/// Fails, and changes nothing, when the server has another version than `replaces`.
Call<ProjectFile> AddFile(const NewFile& file);
Call<void> FetchFile(const QString& study, const ProjectFile& file, const QString& target);
Call<void> RemoveFile(const QString& study, const QString& name);

struct ShareWith {
    QString email, message;
    bool anonymize = false, editable = true;
};
Call<void> ShareFile(const QString& study, const QString& name, const ShareWith& with);
Call<QList<User>> KnownUsers();
Call<void> SetOwner(const QString& study, const QString& email);
Call<void> SetEditableAsPro(const QString& study, const QString& name, bool editable);

/// All messages, in their order.
Call<QList<ChatMessage>> Chat(const QString& study);
Call<void> AddToChat(const QString& study, const QString& text);
/// `project`: the number of the study there; `message`: the last one that the user has seen.
Call<void> SetChatRead(qint64 project, int message);
/// The file has to be among the study's.
Call<void> AddFileToChat(const QString& study, const QString& text, const QString& fileName);

// Orders at production centres.
/// All of them, with their materials.
Call<QByteArray> ProductionCenters();
struct NewOrder {
    QString id;  ///< of the order's own study
    QString study, project;
    Patient patient;
};
Call<void> CreateOrder(const NewOrder& order);
Call<void> AcceptRevision(const PrescriptionOrder& order);
/// How many messages about orders the user hasn't seen.
Call<int> OrderMessages();

/// Gives the address of its page; empty when there is none.
Call<QString> AddDrillReport(const QString& path, const QString& patient);
Call<void> AddLogs(const QString& text);

// Libraries.
Call<QByteArray> LibraryCatalogue();
Call<QByteArray> LibraryMesh(quint64 id);
/// Archives for the CAD module, with the dates of their last changes.
Call<QMap<QString, QString>> Assets();
Call<void> FetchAsset(const QString& name, const QString& target);

/// A page that the server makes for the signed-in user.
Call<QString> ServerLink(const QJsonObject& request);

}  // namespace ssc::calls
