#pragma once

#include <QJsonObject>
#include <QList>

#include "foundation/Result.h"
#include "foundation/recorder/RecordedEvent.h"

class QJsonDocument;

/// The JSON form of recorded sessions. Default values are left out.
namespace recording {

struct Recording {
    QList<TimelineEntry> timeline;
    bool loop = false;  ///< starts again after its end
    RecordingMetrics metrics;
};

/// Entries that can't be read are left out; the log names them.
Result<Recording> ParseRecording(const QJsonDocument& document);

QJsonObject EventToJson(const GUIEvent& event);
/// False when the object is no event.
bool EventFromJson(const QJsonObject& json, GUIEvent& event);

QJsonObject WidgetDescriptorToJson(const WidgetDescriptor& widget);
void WidgetDescriptorFromJson(const QJsonObject& json, WidgetDescriptor& widget);

QJsonObject RectToJson(const QRect& rect);
QRect RectFromJson(const QJsonObject& json);

}  // namespace recording
