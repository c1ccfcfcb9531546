/*
 * Turns the numbered texts of a design into one compact JSON string and back. Write makes an array
 * with an object for each text, its number among the fields, and Read looks up the same keys, so a
 * key renamed on one side has to be renamed on the other. Vectors travel as arrays of x, y and z.
 */
#include "VexelCAD/reconstructions/steps/PlacedTexts.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using ml::vec3d;

namespace {

QJsonArray ToJson(const vec3d& v) {
    return {v.x, v.y, v.z};
}
vec3d FromJson(const QJsonValue& value) {
    // A missing or damaged coordinate reads as 0.
    return {value[0].toDouble(), value[1].toDouble(), value[2].toDouble()};
}

}  // namespace

QString placedtexts::Write(const std::map<int, PlacedText>& texts) {
    QJsonArray list;
    for (const auto& [number, text] : texts) {
        QJsonArray curve;
        for (const ml::vec3f& p : text.curve) curve.append(ToJson(vec3d(p)));
        list.append(QJsonObject{{"number", number},
                                {"text", text.text},
                                {"size", text.size},
                                {"depth", text.depth},
                                {"spacing", text.spacing},
                                {"engraved", text.engraved},
                                {"anchor", ToJson(text.anchor)},
                                {"direction", ToJson(text.direction)},
                                {"up", ToJson(text.up)},
                                {"curve", curve}});
    }
    // Without texts the result is a null string, not "[]".
    return list.isEmpty() ? QString() : QString::fromUtf8(QJsonDocument(list).toJson(QJsonDocument::Compact));
}

std::map<int, PlacedText> placedtexts::Read(const QString& stored) {
    std::map<int, PlacedText> texts;
    // What doesn't parse as a JSON array gives an empty one, and so no texts.
    for (const QJsonValue& value : QJsonDocument::fromJson(stored.toUtf8()).array()) {
        PlacedText text{value["text"].toString(),
                        static_cast<float>(value["size"].toDouble()),
                        static_cast<float>(value["depth"].toDouble()),
                        static_cast<float>(value["spacing"].toDouble()),
                        value["engraved"].toBool(true),
                        FromJson(value["anchor"]),
                        FromJson(value["direction"]),
                        FromJson(value["up"]),
                        {}};
        for (const QJsonValue& p : value["curve"].toArray()) text.curve.emplace_back(FromJson(p));
        // A number that is missing or broken reads as 0 and drops the text here. Of two with the
        // same number the later one stays.
        if (value["number"].toInt() > 0 && !text.text.isEmpty()) texts[value["number"].toInt()] = std::move(text);
    }
    return texts;
}
