#pragma once

#include <QHash>
#include <QList>
#include <QPointF>
#include <QRect>
#include <QString>
#include <array>
#include <optional>

/// A recorded session as plain values. The numbers of the enumerations are stored in files.
namespace recording {

enum inputType : int {
    None = 0,
    MouseMove = 1,
    MousePress = 2,
    MouseRelease = 3,
    KeyRelease = 4,
    KeyPress = 5,
    Wheel = 6,
    ReplayPause = 7,  ///< replay halts here until it is resumed
};
/// "mouse-move" and so on; "unknown" for other values.
QString InputTypeToString(int type);

/// One step down a widget tree.
struct WidgetPathStep {
    QString className;
    QString objectName;
    int siblingIndex = -1;  ///< among all direct child widgets; -1 when unknown

    bool operator==(const WidgetPathStep&) const = default;
};

/// How a widget is recognised in another run. Empty texts say nothing.
struct WidgetDescriptor {
    QString className;
    QString objectName;
    QString text;  ///< of a button, without "&"
    QString windowTitle;
    QHash<QString, QString> automationProperties;
    QList<WidgetPathStep> path;  ///< from below the window down to the widget

    bool operator==(const WidgetDescriptor&) const = default;
    bool IsEmpty() const { return *this == WidgetDescriptor(); }
};

/// The menu action or item-view cell under the pointer.
struct PopupTargetDescriptor {
    QString menuActionObjectName;
    QString menuActionText;
    int menuActionIndex = -1;
    int row = -1;
    int column = -1;
    QString modelText;

    bool WantsAction() const;
    bool WantsCell() const;
};
bool HasPopupTarget(const PopupTargetDescriptor& popup);

struct RecorderCameraSetting {
    std::array<double, 3> viewUp{};
    std::array<double, 3> focalPoint{};
    std::array<double, 3> position{};
    double parallelScale = 0;
    std::array<double, 2> clippingRange{};
    bool hasClippingRange = false;
};

/// One input event. `desc` holds button letters and modifier words, as in "Lshiftctrl"; `desc1` the
/// letters of the buttons that are held, or a key's text.
struct GUIEvent {
    int x = 0;  ///< in the receiver; for keys 1 when the press repeats itself
    int globalX = 0;
    int y = 0;
    int globalY = 0;
    int keyOrDelta = 0;
    inputType type = None;
    QString desc;
    QString desc1;
    int timeMs = 0;            ///< since the event before
    QPointF normalizedTarget;  ///< fractions of the target's size
    QPointF normalizedTopLevel;
    WidgetDescriptor topLevel;
    WidgetDescriptor target;
    PopupTargetDescriptor popup;
    bool hasNormalizedTarget = false;
    bool hasNormalizedTopLevel = false;
    bool topLevelModal = false;
    bool topLevelPopup = false;
    int topLevelWindowType = 0;
    bool targetHadFocus = false;
    bool acceptedAtCapture = false;
    int vtkX = 0;
    int vtkY = 0;
    int vtkWidth = 0;
    int vtkHeight = 0;
    int renderWindowWidth = 0;
    int renderWindowHeight = 0;
    double devicePixelRatio = 0;
    bool hasVTKContext = false;  ///< the seven fields above are set
    std::optional<RecorderCameraSetting> camera;
    bool postEventCamera = false;  ///< `camera` is the one after this event, not before it

    /// The event's own window is a menu or another popup.
    bool IsRecordedPopup() const;
    /// ...or it aims at an action or a cell.
    bool IsPopupRelated() const { return IsRecordedPopup() || HasPopupTarget(popup); }
    bool IsPointerInput() const {
        return type == MouseMove || type == MousePress || type == MouseRelease || type == Wheel;
    }
};

struct TimelineEntry {
    enum Kind : int { QtEvent = 0 };
    int kind = QtEvent;
    GUIEvent event;
};

/// Screen and layout of the machine that recorded.
struct RecordingMetrics {
    bool valid = false;
    QString screenName;
    QRect screenGeometry;
    QRect availableGeometry;
    double devicePixelRatio = 0;
    double logicalDpi = 0;
    double physicalDpi = 0;
    int wizardWidth = -1;
    int pnlParentWidth = -1;
};

Qt::MouseButton MouseButtonFromDescription(const QString& desc);
Qt::MouseButtons MouseButtonsFromDescription(const QString& desc1);
Qt::KeyboardModifiers ModifiersFromDescription(const QString& desc);
/// The second press of a double click says so in its `desc`.
bool IsDoubleClick(const QString& desc);

}  // namespace recording
