/*
 * Reads a whole recorded session from a JSON document. ParseRecording first refuses what it can't
 * understand as a whole, then logs the build, reads the metrics and collects the events in file
 * order. A bad single entry doesn't make the file fail. The other functions turn parts of the JSON
 * into plain values, with defaults for keys that are absent.
 */
#include "foundation/recorder/RecordingFile.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <algorithm>

#include "foundation/recorder/ReplayLog.h"

namespace recording {
namespace {

// Both ends are included.
constexpr int kOldestVersion = 5, kNewestVersion = 6;

void LogBuild(const QJsonObject& build) {
    if (build.isEmpty()) return;
    QStringList parts;
    // A key that the file lacks still appears, with nothing after its "=".
    for (const char* key : {"version", "fullVersion", "tag", "commit", "branch", "buildId"})
        parts << QString("%1=%2").arg(key, build[key].toString());
    replay::Log("QEventLogger loaded recording build " + parts.join(' '));
}

RecordingMetrics MetricsFromJson(const QJsonObject& json) {
    RecordingMetrics metrics;
    metrics.valid = json["v"].toBool();
    metrics.screenName = json["sn"].toString();
    metrics.screenGeometry = RectFromJson(json["sg"].toObject());
    metrics.availableGeometry = RectFromJson(json["ag"].toObject());
    metrics.devicePixelRatio = json["dpr"].toDouble();
    metrics.logicalDpi = json["ld"].toDouble();
    metrics.physicalDpi = json["pd"].toDouble();
    // Absent widths become -1 and not 0, the same "unknown" that RecordingMetrics starts with.
    metrics.wizardWidth = json["ww"].toInt(-1);
    metrics.pnlParentWidth = json["pw"].toInt(-1);
    return metrics;
}

}  // namespace

QJsonObject RectToJson(const QRect& rect) {
    // Stores width and height rather than the right and bottom edges, which in QRect lie one less
    // than x + width and y + height.
    return {{"x", rect.x()}, {"y", rect.y()}, {"w", rect.width()}, {"h", rect.height()}};
}

QRect RectFromJson(const QJsonObject& json) {
    // Absent keys read as 0, so an empty object gives an empty rectangle at the origin.
    return {json["x"].toInt(), json["y"].toInt(), json["w"].toInt(), json["h"].toInt()};
}

Result<Recording> ParseRecording(const QJsonDocument& document) {
    if (document.isNull()) return Fail(Failure::Kind::BadFile, "Failed to parse JSON data");
    const QJsonObject json = document.object();
    // A document whose root is an array gives an empty object here, so its version becomes -1 and
    // the next test refuses it.
    const int version = json["v"].toInt(-1);
    if (version < kOldestVersion || version > kNewestVersion)
        return Fail(Failure::Kind::BadFile, QString("Unsupported event logger format version: %1 supported: %2-%3")
                                                .arg(version)
                                                .arg(kOldestVersion)
                                                .arg(kNewestVersion)
                                                .toStdString());
    if (!json.contains("tl")) return Fail(Failure::Kind::BadFile, "Missing 'tl' timeline array in JSON file");

    LogBuild(json["build"].toObject());
    Recording recording;
    recording.loop = json["r"].toBool();
    // Without this object `metrics.valid` stays false, which tells users of the recording not to
    // rely on the other metrics.
    if (json["m"].isObject()) recording.metrics = MetricsFromJson(json["m"].toObject());
    // Entries that are dropped leave no gap: if the second of three is bad, the third gets index
    // 1. An index into the timeline can therefore differ from the position in the file.
    for (const QJsonValue value : json["tl"].toArray()) {
        TimelineEntry entry;
        if (!value.isObject())
            replay::Log("Invalid timeline entry object format in JSON");
        else if (EventFromJson(value.toObject(), entry.event))
            recording.timeline.append(entry);
    }
    return recording;
}

}  // namespace recording
