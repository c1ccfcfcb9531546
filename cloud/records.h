#pragma once

#include <QDateTime>
#include <QList>
#include <QMap>
#include <optional>

/// What the cloud server knows. Members are named after its keys.
namespace ssc {

struct User {
    int id = 0;
    QString username;  ///< an e-mail address
    QString name;
    bool isElearningEnabled = false;
    QString elearningURL;
    bool legacyProductionCenterEnabled = false;
    bool receiveEmailNotifications = true;

    static void Fields(auto&& field) {
        field("id", &User::id);
        field("username", &User::username);
        field("name", &User::name);
        field("isElearningEnabled", &User::isElearningEnabled);
        field("elearningURL", &User::elearningURL);
        field("legacyProductionCenterEnabled", &User::legacyProductionCenterEnabled);
        field("receiveEmailNotifications", &User::receiveEmailNotifications);
    }
};

struct Patient {
    QString firstName, lastName, notes;
    QDateTime dateOfBirth;
    QMap<QString, QString> extra;  ///< "patientName": the whole name as the study has it; "patientID"

    static void Fields(auto&& field) {
        field("firstName", &Patient::firstName);
        field("lastName", &Patient::lastName);
        field("notes", &Patient::notes);
        field("dateOfBirth", &Patient::dateOfBirth);
        field("extra", &Patient::extra);
    }
};

struct Share {
    bool anonymized = false, editable = false;
    User withUser;

    static void Fields(auto&& field) {
        field("anonymized", &Share::anonymized);
        field("editable", &Share::editable);
        field("withUser", &Share::withUser);
    }
};

/// What the server has stored for a file.
struct Content {
    QString changeDate;  ///< as the server wrote it: it names the version
    qint64 size = 0;

    static void Fields(auto&& field) {
        field("changeDate", &Content::changeDate);
        field("size", &Content::size);
    }
};

struct Metadata {
    struct Extra {
        QString latestProjectStepShort;
        QString sha256;  ///< of the project's content, as its sender packed it

        static void Fields(auto&& field) {
            field("latestProjectStepShort", &Extra::latestProjectStepShort);
            field("sha256", &Extra::sha256);
        }
    };
    QString format;  ///< "json" for a project in that form
    Extra extra;

    static void Fields(auto&& field) {
        field("format", &Metadata::format);
        field("extra", &Metadata::extra);
    }
};

struct ProjectFile {
    const QString& content() const { return metadata.extra.sha256; }

    qint64 id = 0;
    QString name;
    QString type;  ///< "project", "mobile", "document"...
    bool editable = false;
    bool editableAsPro = false;
    User uploadedBy;
    Content file;
    Metadata metadata;
    QList<Share> shares;
    QString address;  ///< where it lies when that isn't among the server's files

    static void Fields(auto&& field) {
        field("id", &ProjectFile::id);
        field("name", &ProjectFile::name);
        field("type", &ProjectFile::type);
        field("editable", &ProjectFile::editable);
        field("editableAsPro", &ProjectFile::editableAsPro);
        field("uploadedBy", &ProjectFile::uploadedBy);
        field("file", &ProjectFile::file);
        field("metadata", &ProjectFile::metadata);
        field("shares", &ProjectFile::shares);
    }
};

/// What a production centre makes for a patient. The order has a study of its own in the cloud.
struct PrescriptionOrder {
    qint64 id = 0, revisionPfId = 0;  ///< the second: the file in which the centre has changed the project
    qint64 statusId = 0;
    int productionCenterId = 0, projectId = 0;
    QString originProjectReference, originProjectFileReference;  ///< the study and project that it was made from
    QString projectName;                                         ///< its own study
    QString step, status, caseNumber;
    QDateTime estimatedShippingDate;
    bool allowsUserEditing = false, awaitUserConfirmation = false;

    static void Fields(auto&& field) {
        field("id", &PrescriptionOrder::id);
        field("revisionPfId", &PrescriptionOrder::revisionPfId);
        field("statusId", &PrescriptionOrder::statusId);
        field("productionCenterId", &PrescriptionOrder::productionCenterId);
        field("projectId", &PrescriptionOrder::projectId);
        field("originProjectReference", &PrescriptionOrder::originProjectReference);
        field("originProjectFileReference", &PrescriptionOrder::originProjectFileReference);
        field("projectName", &PrescriptionOrder::projectName);
        field("step", &PrescriptionOrder::step);
        field("status", &PrescriptionOrder::status);
        field("caseNumber", &PrescriptionOrder::caseNumber);
        field("estimatedShippingDate", &PrescriptionOrder::estimatedShippingDate);
        field("allowsUserEditing", &PrescriptionOrder::allowsUserEditing);
        field("awaitUserConfirmation", &PrescriptionOrder::awaitUserConfirmation);
    }
};

/// What a scanner has sent to the patient. It lies elsewhere.
struct CaseFile {
    QString download_url, filename, type;
    qint64 filesize = 0;

    static void Fields(auto&& field) {
        field("download_url", &CaseFile::download_url);
        field("filename", &CaseFile::filename);
        field("filesize", &CaseFile::filesize);
        field("type", &CaseFile::type);
    }
};

/// A study in the cloud: the server calls it a project, and its planning projects are among the files.
struct Project {
    qint64 id = 0;
    QString name;  ///< the study's id
    QString type;
    Patient patientData;
    QDateTime createDate, changeDate;
    bool mine = true;
    User owner;
    QList<ProjectFile> files;
    QList<CaseFile> icFiles;
    QList<Share> shares;  ///< of all its files
    QString lastProjectStep;
    QList<PrescriptionOrder> orders;  ///< that it belongs to
    QMap<QString, int> unread;        ///< messages, by "CHAT" and "NOTIFICATION"

    static void Fields(auto&& field) {
        field("id", &Project::id);
        field("name", &Project::name);
        field("type", &Project::type);
        field("patientData", &Project::patientData);
        field("createDate", &Project::createDate);
        field("changeDate", &Project::changeDate);
        field("mine", &Project::mine);
        field("owner", &Project::owner);
        field("files", &Project::files);
        field("icFiles", &Project::icFiles);
        field("shares", &Project::shares);
        field("lastProjectStep", &Project::lastProjectStep);
        field("orders", &Project::orders);
        field("unreadNotificationsPerChannel", &Project::unread);
    }
};

struct ChatMessage {
    enum Type { Notification = 1 };
    int id = 0, type = 0;
    QString fromUser, text;
    QDateTime date;

    static void Fields(auto&& field) {
        field("id", &ChatMessage::id);
        field("type", &ChatMessage::type);
        field("fromUser", &ChatMessage::fromUser);
        field("text", &ChatMessage::text);
        field("date", &ChatMessage::date);
    }
};

struct PageMeta {
    qint64 count = 0, pageSize = 0, offset = 0;

    static void Fields(auto&& field) {
        field("count", &PageMeta::count);
        field("pageSize", &PageMeta::pageSize);
        field("offset", &PageMeta::offset);
    }
};

struct ProjectPage {
    QList<Project> data;
    PageMeta meta;

    static void Fields(auto&& field) {
        field("data", &ProjectPage::data);
        field("meta", &ProjectPage::meta);
    }
};

struct Session {
    QString sessionId;
    User user;

    static void Fields(auto&& field) {
        field("sessionId", &Session::sessionId);
        field("user", &Session::user);
    }
};

}  // namespace ssc
