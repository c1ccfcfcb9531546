/*
 * Turns widget descriptors into compact JSON and back. Both directions use the one table in
 * ShortKeys, so a property stored under a short name gets its long one again on reading. Empty
 * texts, properties and paths are left out when writing and come back as empty values.
 */
#include <QJsonArray>

#include "foundation/recorder/AddReconstruction.h"
#include "foundation/recorder/RecordingFile.h"

namespace recording {
namespace {

// The properties of the chooser of reconstructions are stored under short names.
struct ShortValue {
    const char *value, *shortValue;
};
// With no `values` only the key is shortened, and its value is stored as it is.
struct ShortKey {
    const char *key, *shortKey;
    std::vector<ShortValue> values;
};
// The short names stand in saved recordings. If one is changed here, Lengthened no longer knows
// the old one and passes it through as a foreign key.
const std::vector<ShortKey>& ShortKeys() {
    static const std::vector<ShortKey> keys = {
        {kAutomationContextKey, "ac", {{kAddReconstructionContext, "ar"}}},
        {kAddReconstructionRoleKey,
         "arr",
         {{kAddReconstructionDesignRole, "d"}, {kAddReconstructionWorkflowRole, "w"}}},
        {kAddReconstructionTypeKey, "art", {}},
        {kAddReconstructionNameKey, "arn", {}}};
    return keys;
}

// The context key with the value kAddReconstructionContext becomes "ac" and "ar". With another
// value the key is still "ac", but the value stays whole. Unknown keys pass unchanged.
std::pair<QString, QString> Shortened(const QString& key, const QString& value) {
    for (const ShortKey& known : ShortKeys()) {
        if (key != known.key) continue;
        for (const ShortValue& one : known.values)
            if (value == one.value) return {known.shortKey, one.shortValue};
        return {known.shortKey, value};
    }
    return {key, value};
}

std::pair<QString, QString> Lengthened(const QString& key, const QString& value) {
    for (const ShortKey& known : ShortKeys()) {
        // The long key is accepted too, so properties stored under their full names also read
        // correctly.
        if (key != known.shortKey && key != known.key) continue;
        for (const ShortValue& one : known.values)
            if (value == one.shortValue) return {known.key, one.value};
        return {known.key, value};
    }
    return {key, value};
}

}  // namespace

QJsonObject WidgetDescriptorToJson(const WidgetDescriptor& widget) {
    QJsonObject json;
    const auto put = [](QJsonObject& object, const char* key, const QString& text) {
        if (!text.isEmpty()) object[key] = text;
    };
    put(json, "c", widget.className);
    put(json, "o", widget.objectName);
    put(json, "tx", widget.text);
    put(json, "wt", widget.windowTitle);

    QJsonObject properties;
    for (auto property = widget.automationProperties.cbegin(); property != widget.automationProperties.cend();
         ++property) {
        const auto [key, value] = Shortened(property.key(), property.value());
        // A property with an empty value isn't stored, so after reading it is absent rather than
        // empty.
        if (!value.isEmpty()) properties[key] = value;
    }
    if (!properties.isEmpty()) json["ap"] = properties;

    QJsonArray path;
    for (const WidgetPathStep& step : widget.path) {
        QJsonObject object;
        put(object, "c", step.className);
        put(object, "o", step.objectName);
        // A negative index means that none is known. It is left out, and the reader turns the gap
        // back into -1.
        if (step.siblingIndex >= 0) object["si"] = step.siblingIndex;
        path.append(object);
    }
    if (!path.isEmpty()) json["p"] = path;
    return json;
}

void WidgetDescriptorFromJson(const QJsonObject& json, WidgetDescriptor& widget) {
    // Replaces the whole descriptor, so nothing of its earlier content survives. The values must
    // stand in the order of the fields; a missing key gives an empty string.
    widget = {json["c"].toString(), json["o"].toString(), json["tx"].toString(), json["wt"].toString(), {}, {}};
    const QJsonObject properties = json["ap"].toObject();
    for (auto property = properties.begin(); property != properties.end(); ++property) {
        const auto [key, value] = Lengthened(property.key(), property.value().toString());
        if (!value.isEmpty()) widget.automationProperties[key] = value;
    }
    for (const QJsonValue value : json["p"].toArray()) {
        const QJsonObject step = value.toObject();
        // A step without content is dropped, since it would fit any child.
        if (!step.isEmpty()) widget.path.append({step["c"].toString(), step["o"].toString(), step["si"].toInt(-1)});
    }
}

}  // namespace recording
