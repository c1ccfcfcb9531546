/*
 * Turns a recorded event into a compact JSON object and back. Tables pair short keys with fields
 * of GUIEvent, and both directions walk the same tables, so they can't drift apart. Many fields
 * are left out at their default, and reading a missing key restores that default. Optional parts,
 * such as the positions, the view and the camera, are recognised by the presence of their keys.
 */
#include <QJsonArray>

#include "foundation/recorder/RecordingFile.h"

namespace recording {
namespace {

// Integers and texts that are left out while they have their default.
struct IntKey {
    const char* key;
    // A pointer to a member, so one loop can write or read different fields through event.*field.
    int GUIEvent::*field;
};
// An entry here serves writing and reading alike. It suits fields whose default is 0, since 0
// isn't written and a missing key reads as 0.
constexpr IntKey kIntKeys[] = {{"x", &GUIEvent::x},          {"y", &GUIEvent::y},
                               {"gx", &GUIEvent::globalX},   {"gy", &GUIEvent::globalY},
                               {"a", &GUIEvent::keyOrDelta}, {"lwt", &GUIEvent::topLevelWindowType}};
// Kept apart because these are written together, zeros included, whenever the event has a view.
constexpr IntKey kViewKeys[] = {{"vx", &GUIEvent::vtkX},
                                {"vy", &GUIEvent::vtkY},
                                {"vw", &GUIEvent::vtkWidth},
                                {"vh", &GUIEvent::vtkHeight},
                                {"vrw", &GUIEvent::renderWindowWidth},
                                {"vrh", &GUIEvent::renderWindowHeight}};
struct FlagKey {
    const char* key;
    bool GUIEvent::*field;
};
constexpr FlagKey kFlagKeys[] = {
    {"lm", &GUIEvent::topLevelModal}, {"lp", &GUIEvent::topLevelPopup}, {"f", &GUIEvent::targetHadFocus}};

void Put(QJsonObject& json, const char* key, const QString& text) {
    if (!text.isEmpty()) json[key] = text;
}
// Row 0 is a real index and is written; a negative one means there is none and is left out.
void Put(QJsonObject& json, const char* key, int index) {
    if (index >= 0) json[key] = index;
}

template <std::size_t N>
QJsonArray Numbers(const std::array<double, N>& numbers) {
    QJsonArray json;
    for (const double number : numbers) json.append(number);
    return json;
}

template <std::size_t N>
bool ReadNumbers(const QJsonValue& json, std::array<double, N>& numbers) {
    const QJsonArray array = json.toArray();
    // A missing key gives an empty array and fails here, before the caller's numbers are touched.
    if (array.size() != static_cast<int>(N)) return false;
    for (std::size_t i = 0; i < N; ++i) numbers[i] = array[static_cast<int>(i)].toDouble();
    return true;
}

QJsonObject PopupToJson(const PopupTargetDescriptor& popup) {
    QJsonObject json;
    Put(json, "mao", popup.menuActionObjectName);
    Put(json, "mat", popup.menuActionText);
    Put(json, "mai", popup.menuActionIndex);
    Put(json, "mr", popup.row);
    Put(json, "mc", popup.column);
    Put(json, "mt", popup.modelText);
    return json;
}

PopupTargetDescriptor PopupFromJson(const QJsonObject& json) {
    // The values are positional and must follow the order of the members. The -1 matches the
    // negative index that Put leaves out.
    return {json["mao"].toString(), json["mat"].toString(), json["mai"].toInt(-1),
            json["mr"].toInt(-1),   json["mc"].toInt(-1),   json["mt"].toString()};
}

QJsonObject CameraToJson(const RecorderCameraSetting& camera) {
    QJsonObject json{{"vu", Numbers(camera.viewUp)},
                     {"fp", Numbers(camera.focalPoint)},
                     {"pos", Numbers(camera.position)},
                     {"ps", camera.parallelScale}};
    if (camera.hasClippingRange) json["cr"] = Numbers(camera.clippingRange);
    return json;
}

bool CameraFromJson(const QJsonObject& json, RecorderCameraSetting& camera) {
    // These three vectors are required. The scale and the clipping range may be missing.
    if (!ReadNumbers(json["vu"], camera.viewUp) || !ReadNumbers(json["fp"], camera.focalPoint) ||
        !ReadNumbers(json["pos"], camera.position))
        return false;
    camera.parallelScale = json["ps"].toDouble();
    ReadNumbers(json["cr"], camera.clippingRange);
    // The range counts only if its end lies beyond its start, so 5 to 5 is none.
    camera.hasClippingRange = camera.clippingRange[1] > camera.clippingRange[0];
    return true;
}

}  // namespace

QJsonObject EventToJson(const GUIEvent& event) {
    // Time and type are written even when 0. With the rest at its default, an event of type 2 at
    // 150 ms with x = 10 and y = 0 holds "t", "e" and "x" but no "y".
    QJsonObject json{{"t", event.timeMs}, {"e", event.type}};
    for (const auto& [key, field] : kIntKeys)
        if (event.*field != 0) json[key] = event.*field;
    for (const auto& [key, field] : kFlagKeys)
        if (event.*field) json[key] = true;
    Put(json, "d", event.desc);
    Put(json, "d1", event.desc1);
    if (event.hasNormalizedTarget) {
        json["ntx"] = event.normalizedTarget.x();
        json["nty"] = event.normalizedTarget.y();
    }
    if (event.hasNormalizedTopLevel) {
        json["nlx"] = event.normalizedTopLevel.x();
        json["nly"] = event.normalizedTopLevel.y();
    }
    if (!event.topLevel.IsEmpty()) json["tl"] = WidgetDescriptorToJson(event.topLevel);
    if (!event.target.IsEmpty()) json["w"] = WidgetDescriptorToJson(event.target);
    if (HasPopupTarget(event.popup)) json["pt"] = PopupToJson(event.popup);
    if (event.hasVTKContext) {
        for (const auto& [key, field] : kViewKeys) json[key] = event.*field;
        json["vd"] = event.devicePixelRatio;
    }
    if (event.camera) {
        json["ca"] = CameraToJson(*event.camera);
        // Stored only beside a camera and read only there.
        if (event.postEventCamera) json["cat"] = true;
    }
    return json;
}

bool EventFromJson(const QJsonObject& json, GUIEvent& event) {
    // Clears what an earlier use left in the event. When reading fails later on, the event stays
    // partly filled, so callers must go by the result.
    event = {};
    if (!json.contains("e")) return false;
    event.type = static_cast<inputType>(json["e"].toInt());
    event.timeMs = json["t"].toInt();
    for (const auto& [key, field] : kIntKeys) event.*field = json[key].toInt();
    for (const auto& [key, field] : kFlagKeys) event.*field = json[key].toBool();
    event.desc = json["d"].toString();
    event.desc1 = json["d1"].toString();
    // Position 0, 0 is valid, so the keys tell whether there is one, and both are needed.
    event.hasNormalizedTarget = json.contains("ntx") && json.contains("nty");
    event.normalizedTarget = {json["ntx"].toDouble(), json["nty"].toDouble()};
    event.hasNormalizedTopLevel = json.contains("nlx") && json.contains("nly");
    event.normalizedTopLevel = {json["nlx"].toDouble(), json["nly"].toDouble()};
    WidgetDescriptorFromJson(json["tl"].toObject(), event.topLevel);
    WidgetDescriptorFromJson(json["w"].toObject(), event.target);
    event.popup = PopupFromJson(json["pt"].toObject());
    // "vx" is written even when 0, so it can mark the whole group.
    event.hasVTKContext = json.contains("vx");
    for (const auto& [key, field] : kViewKeys) event.*field = json[key].toInt();
    event.devicePixelRatio = json["vd"].toDouble();
    if (json.contains("ca")) {
        RecorderCameraSetting camera;
        // An event without a camera is fine, but one with an incomplete camera is rejected as a
        // whole.
        if (!CameraFromJson(json["ca"].toObject(), camera)) return false;
        event.camera = camera;
        event.postEventCamera = json["cat"].toBool();
    }
    return true;
}

}  // namespace recording
