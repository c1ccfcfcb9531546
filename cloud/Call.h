#pragma once

#include <QByteArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPair>
#include <optional>

#include "cloud/json.h"
#include "foundation/Result.h"

namespace ssc {

/// What to ask the server. Paths follow the session's address, whole addresses stand for themselves.
struct Request {
    QString path;
    bool isPost = false;
    QList<QPair<QString, QString>> values;  ///< in the address, or the fields of a form when it is a post
    std::optional<QJsonValue> json;         ///< posted in place of a form
    QString upload;                         ///< a file that goes along with the form
    QString download;                       ///< a file that receives the answer, whole or not at all
    QString token{};                        ///< in place of the session, for the server that `path` names
    QByteArray verb{};                      ///< another one than GET or POST
};

struct Answer {
    int status = 0;
    QByteArray body;
};

/// One thing that the server can do, and how its answer reads. All that exist are listed in tables such as calls.h.
template <class T>
struct Call {
    Request request;
    Result<T> (*read)(const Answer&);
};

template <class T>
Result<T> ReadJson(const Answer& answer) {
    const QJsonDocument document = QJsonDocument::fromJson(answer.body);
    if (document.isNull()) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
    T value;
    FromJson(document.isArray() ? QJsonValue(document.array()) : QJsonValue(document.object()), value);
    return value;
}

inline Status ReadNothing(const Answer&) {
    return {};
}

}  // namespace ssc
