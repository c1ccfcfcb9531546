/*
 * Converts records to and from JSON by overloads on the type of each member. For a record, both
 * directions hand a lambda to its Fields, which calls back with a key and a member pointer; the
 * lambda then picks the overload for that member. Lists, maps and optionals do the same for their
 * items, so records can nest to any depth.
 */
#pragma once

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>
#include <QList>
#include <QMap>
#include <optional>

/// Records as JSON, one form for every interface. A record lists its values in `Fields(auto&& field)`, under the keys
/// that the server uses. Unknown keys are skipped; what is missing or of another type stays as it was.
namespace ssc {

// The empty lambda just probes whether Fields takes a key and a member. Being constrained, the
// record overloads win over the general ToJson.
template <class T>
concept Record = requires {
    T::Fields([](const char*, auto) {});
};

// Declared ahead because the containers below call it for their items, while its own definition
// calls them.
template <Record T>
void FromJson(const QJsonValue& json, T& value);
template <Record T>
QJsonValue ToJson(const T& value);

inline void FromJson(const QJsonValue& json, QString& value) {
    value = json.toString(value);
}
inline void FromJson(const QJsonValue& json, bool& value) {
    value = json.toBool(value);
}
// A fraction counts as another type here: 2.5 leaves the value alone.
inline void FromJson(const QJsonValue& json, int& value) {
    value = json.toInt(value);
}
inline void FromJson(const QJsonValue& json, double& value) {
    value = json.toDouble(value);
}
inline void FromJson(const QJsonValue& json, qint64& value) {
    if (json.isDouble()) value = static_cast<qint64>(json.toDouble());
}
inline void FromJson(const QJsonValue& json, QJsonObject& value) {
    value = json.toObject(value);
}
inline void FromJson(const QJsonValue& json, QDateTime& value) {
    const QDateTime read = QDateTime::fromString(json.toString(), Qt::ISODate);
    if (read.isValid()) value = read;
}

template <class T>
void FromJson(const QJsonValue& json, std::optional<T>& value) {
    if (json.isNull() || json.isUndefined()) return;
    // Starts afresh, so nothing of an earlier value shines through. A value of the wrong type
    // still fills the optional: "x" for an int gives 0, not empty.
    value.emplace();
    FromJson(json, *value);
}
template <class T>
void FromJson(const QJsonValue& json, QList<T>& value) {
    if (!json.isArray()) return;
    // An array replaces the list as a whole. Items that can't be read stay as defaults, so
    // positions match: [1,"x",3] gives 1, 0, 3.
    value.clear();
    for (const QJsonValue& item : json.toArray()) {
        value.append(T());
        FromJson(item, value.back());
    }
}
template <class T>
void FromJson(const QJsonValue& json, QMap<QString, T>& value) {
    const QJsonObject object = json.toObject();
    // Merges, unlike a list: keys that the JSON lacks keep their values.
    for (auto item = object.begin(); item != object.end(); ++item) FromJson(*item, value[item.key()]);
}

template <Record T>
void FromJson(const QJsonValue& json, T& value) {
    const QJsonObject object = json.toObject();
    // Walks the record's keys, not the JSON's. Where two keys name one member, the later in Fields
    // wins if both are there.
    T::Fields([&](const char* key, auto member) {
        const auto found = object.find(QLatin1String(key));
        if (found != object.end()) FromJson(*found, value.*member);
    });
}
// For what QJsonValue takes directly, such as strings, numbers and objects; another type won't
// compile.
template <class T>
QJsonValue ToJson(const T& value) {
    return value;
}
inline QJsonValue ToJson(const QDateTime& value) {
    return value.isValid() ? value.toUTC().toString(Qt::ISODate) : QJsonValue(QJsonValue::Undefined);
}
template <class T>
QJsonValue ToJson(const std::optional<T>& value) {
    return value ? ToJson(*value) : QJsonValue(QJsonValue::Undefined);
}
template <class T>
QJsonValue ToJson(const QList<T>& value) {
    QJsonArray array;
    for (const T& item : value) array.append(ToJson(item));
    return array;
}
template <class T>
QJsonValue ToJson(const QMap<QString, T>& value) {
    QJsonObject object;
    for (auto item = value.begin(); item != value.end(); ++item) object.insert(item.key(), ToJson(*item));
    return object;
}
template <Record T>
QJsonValue ToJson(const T& value) {
    QJsonObject object;
    T::Fields([&](const char* key, auto member) {
        const QJsonValue written = ToJson(value.*member);
        // Undefined stands for an invalid date or an empty optional: the key is left out rather
        // than written as null.
        if (!written.isUndefined()) object.insert(QLatin1String(key), written);
    });
    return object;
}

}  // namespace ssc
