/*
 * Builds a description of a request for every call in the header and pairs it with the reader that
 * turns the server's Answer into the promised type; nothing is sent from here. Plain requests go
 * through Get, Post and Do, while those with a raw, tiny or peculiar answer bring a reader of
 * their own. Records and flags become text first, because form values are strings. No state is
 * kept between calls, so order matters just where one call needs what another gave, such as the
 * number of a study.
 */
#include "cloud/calls.h"

namespace ssc::calls {

namespace {

using Values = QList<QPair<QString, QString>>;

// The inner braces fill the request by position: path, whether it posts, values, JSON body, file
// to upload, file to write the answer to. A value in the wrong place may still compile, as several
// are strings.
template <class T>
Call<T> Get(const QString& path, const Values& values = {}) {
    return {{path, false, values, {}, {}, {}}, &ReadJson<T>};
}
// `upload` is the path of a local file that goes along with the values; empty when there is none.
template <class T>
Call<T> Post(const QString& path, const Values& values, const QString& upload = {}) {
    return {{path, true, values, {}, upload, {}}, &ReadJson<T>};
}
// For posts whose answer holds nothing for the caller. CreateOrder starts from this and then puts
// in another reader.
Call<void> Do(const QString& path, const Values& values) {
    return {{path, true, values, {}, {}, {}}, &ReadNothing};
}

// Hands the body on unparsed, so the caller has to know its format.
Result<QByteArray> ReadBytes(const Answer& answer) {
    return answer.body;
}

QString Text(bool value) {
    return value ? "true" : "false";
}
// Packs a record into one form value. A Patient with just the first name Ann gives
// {"extra":{},"firstName":"Ann","lastName":"","notes":""}: empty strings are written, an invalid
// date of birth is not.
template <Record T>
QString Text(const T& record) {
    return QJsonDocument(ToJson(record).toObject()).toJson(QJsonDocument::Compact);
}

}  // namespace

Call<Session> OpenSession(const QString& username, const QString& password) {
    return Post<Session>("session", {{"username", username}, {"password", password}});
}
// Same path as with a password; the names of the values tell the two ways apart.
Call<Session> OpenSessionWithToken(const QString& loginToken) {
    return Post<Session>("session", {{"login_token", loginToken}});
}
Call<void> CloseSession() {
    return Do("session/close", {});
}
Call<void> SetUserParameter(const QString& name, const QString& value) {
    return Do("user/parameter", {{"name", name}, {"value", value}});
}

Call<ProjectPage> Projects(int page, int pageSize) {
    // Sorting by name gives the pages a fixed order to be cut from: page 3 with 50 items holds the
    // 101st to the 150th study.
    return Get<ProjectPage>("project/slim", {{"with_files", "true"},
                                             {"items_per_page", QString::number(pageSize)},
                                             {"page", QString::number(page)},
                                             {"sortColumn", "NAME"},
                                             {"sortDirection", "ASC"},
                                             {"search", ""},
                                             {"filterPatients", "ALL"}});
}
// `id` is the server's number, Project::id, and not the study's id that most other calls take as
// `project_name`.
Call<Project> WholeProject(qint64 id) {
    return Get<Project>(QString("project/%1/full").arg(id));
}
Call<Project> CreateProject(const QString& study, const Patient& patient) {
    return Post<Project>("project",
                         {{"project_name", study}, {"project_type", "user"}, {"patient_data", Text(patient)}});
}
Call<void> RemoveProject(const QString& study) {
    return Do("project/remove", {{"project_name", study}});
}

// The metadata travels as JSON text beside the uploaded file, so whatever belongs in it has to be
// added before the call is built.
Call<ProjectFile> AddFile(const NewFile& file) {
    QJsonObject metadata = ToJson(file.metadata).toObject();
    // Without an order neither "erp" key is written, rather than an empty object.
    if (!file.order.isEmpty()) {
        // toObject() gives a copy, so `extra` must be assigned back below or the order would be
        // lost. What the record has put there, such as `sha256`, stays.
        QJsonObject extra = metadata["extra"].toObject();
        extra["erp"] = file.order;
        metadata["extra"] = extra;
        metadata["erp"] = file.order;
    }
    return Post<ProjectFile>("project/file",
                             {{"project_name", file.study},
                              {"file_name", file.name},
                              {"type", file.type},
                              {"replaces", file.replaces},
                              {"metadata", QJsonDocument(metadata).toJson(QJsonDocument::Compact)}},
                             file.path);
}
Call<void> FetchFile(const QString& study, const ProjectFile& file, const QString& target) {
    // An address takes the place of the server's path and needs no values. ProjectFile::Fields
    // doesn't list `address`, so reading a server's answer leaves it empty; it has to be set by
    // other means.
    if (!file.address.isEmpty()) return {{file.address, false, {}, {}, {}, target}, &ReadNothing};
    return {{"project/file", false, {{"project_name", study}, {"file_name", file.name}}, {}, {}, target}, &ReadNothing};
}
Call<void> RemoveFile(const QString& study, const QString& name) {
    return Do("project/file/remove", {{"project_name", study}, {"file_name", name}});
}

Call<void> ShareFile(const QString& study, const QString& name, const ShareWith& with) {
    return Do("project/file/share", {{"project_name", study},
                                     {"file_name", name},
                                     {"email", with.email},
                                     {"message", with.message},
                                     {"anonymize", Text(with.anonymize)},
                                     {"editable", Text(with.editable)}});
}
Call<void> SetOwner(const QString& study, const QString& email) {
    return Do("project/setOwner", {{"project_name", study}, {"owner", email}});
}
Call<void> SetEditableAsPro(const QString& study, const QString& name, bool editable) {
    return Do("project/file/setEditableAsPro",
              {{"project_name", study}, {"file_name", name}, {"editable", Text(editable)}});
}
Call<QList<User>> KnownUsers() {
    return Get<QList<User>>("project/share/knownUsers");
}

// Posts although it just reads. AddToChat uses the same path and `file_name`, which must stay
// equal in both for them to meet in one chat; "since" asks for messages, "text" adds one.
Call<QList<ChatMessage>> Chat(const QString& study) {
    return Post<QList<ChatMessage>>("project/chat",
                                    {{"project_name", study}, {"file_name", "chat_test"}, {"since", "0"}});
}
Call<void> AddToChat(const QString& study, const QString& text) {
    return Do("project/chat", {{"project_name", study}, {"file_name", "chat_test"}, {"text", text}});
}

Call<void> SetChatRead(qint64 project, int message) {
    // The time is taken when the call is built, not when it is sent, and is in UTC whatever the
    // computer's time zone.
    return Do("project/chat/readMessages", {{"project_id", QString::number(project)},
                                            {"client_time", QDateTime::currentDateTimeUtc().toString(Qt::ISODate)},
                                            {"max_read_id", QString::number(message)}});
}
Call<void> AddFileToChat(const QString& study, const QString& text, const QString& fileName) {
    // The "text" value is itself JSON: "See" with a.png becomes
    // {"imageName":"a.png","text":"See"}. Just the name is sent, no content, hence the file must
    // be there before.
    const QJsonObject message{{"text", text}, {"imageName", fileName}};
    return Do("project/chat/media", {{"project_name", study},
                                     {"channel", "CHAT"},
                                     {"text", QJsonDocument(message).toJson(QJsonDocument::Compact)}});
}

// A post without any values, which is why it doesn't go through Get.
Call<QByteArray> ProductionCenters() {
    return {{"presvia/productionCenter/list/fullInfo", true, {}, {}, {}, {}}, &ReadBytes};
}
Call<void> CreateOrder(const NewOrder& order) {
    Call<void> call = Do("project/prescription", {{"project_name", order.id},
                                                  {"origin_project_name", order.study},
                                                  {"origin_project_file_name", order.project},
                                                  {"patient_data", Text(order.patient)}});
    // The reader of Do would ignore the body, but here a refusal is told in it. A missing
    // "success", or a body that isn't JSON, counts as false and so fails as well.
    call.read = [](const Answer& answer) -> Status {
        const QJsonObject result = QJsonDocument::fromJson(answer.body).object();
        if (result["success"].toBool()) return {};
        return Fail(Failure::Kind::BadInput, "There was an error while creating a Zazadaz order.");
    };
    return call;
}
Call<void> AcceptRevision(const PrescriptionOrder& order) {
    // Each arg() fills the lowest marker left: centre 7, order 12 and revision 345 give
    // zazadaz/productionCenter/7/prescription/12/revision/345/accept. The arguments are numbers
    // and can't bring in new markers.
    const QString path = "zazadaz/productionCenter/%1/prescription/%2/revision/%3/accept";
    return {{path.arg(order.productionCenterId).arg(order.id).arg(order.revisionPfId), false, {}, {}, {}, {}},
            &ReadNothing};
}

Call<int> OrderMessages() {
    // A missing or unreadable "count" reads as 0, not as a failure.
    return {{"zazadaz/messageCount", false, {}, {}, {}, {}},
            [](const Answer& answer) { return Result<int>(QJsonDocument::fromJson(answer.body)["count"].toInt()); }};
}

Call<void> AddLogs(const QString& text) {
    return Do("logs", {{"text", text}});
}
Call<QString> AddDrillReport(const QString& path, const QString& patient) {
    // `path` is the report to upload. An answer without "reportUrl" succeeds with an empty string.
    return {{"drillReport", true, {{"patient_name", patient}}, {}, path, {}}, [](const Answer& answer) {
                return Result<QString>(QJsonDocument::fromJson(answer.body)["reportUrl"].toString());
            }};
}

Call<QByteArray> LibraryCatalogue() {
    return {{"stllib/getSTLCatalogue", false, {}, {}, {}, {}}, &ReadBytes};
}
Call<QByteArray> LibraryMesh(quint64 id) {
    return {{QString("stllib/stlFile/%1").arg(id), false, {}, {}, {}, {}}, &ReadBytes};
}
Call<QMap<QString, QString>> Assets() {
    return {{"asset", false, {}, {}, {}, {}}, [](const Answer& answer) -> Result<QMap<QString, QString>> {
                QMap<QString, QString> assets;
                // The array shares its data, so it outlives the temporary document. A body that is
                // no array gives an empty map, an asset without a date gets an empty one, and of
                // two with the same name the later wins.
                for (const QJsonValue& asset : QJsonDocument::fromJson(answer.body).array())
                    assets[asset["name"].toString()] = asset["file"]["changeDate"].toString();
                return assets;
            }};
}
Call<void> FetchAsset(const QString& name, const QString& target) {
    return {{"asset/file", false, {{"name", name}}, {}, {}, target}, &ReadNothing};
}

Call<QString> ServerLink(const QJsonObject& request) {
    // The request goes as a JSON body instead of form values. A missing "url" gives an empty
    // string, which the caller has to check.
    return {{"info/url", true, {}, QJsonValue(request), {}, {}}, [](const Answer& answer) -> Result<QString> {
                return QJsonDocument::fromJson(answer.body).object()["url"].toString();
            }};
}

}  // namespace ssc::calls
