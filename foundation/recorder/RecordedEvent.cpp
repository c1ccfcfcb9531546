/*
 * Turns the compact fields of recorded events back into Qt values and answers questions about
 * them. The texts in `desc` and `desc1` are searched for letters and words, so their order doesn't
 * matter and unknown parts are ignored. Nothing here keeps state.
 */
#include "foundation/recorder/RecordedEvent.h"

namespace recording {

QString InputTypeToString(int type) {
    // The position in this list is the stored number, so the order must follow inputType:
    // key-release is 4 and comes before key-press, 5.
    static const char* const texts[] = {"none",        "mouse-move", "mouse-press", "mouse-release",
                                        "key-release", "key-press",  "wheel",       "replay-pause"};
    return type >= None && type <= ReplayPause ? texts[type] : "unknown";
}

bool PopupTargetDescriptor::WantsAction() const {
    // Index 0 is the first action and counts; just a negative index says nothing.
    return menuActionIndex >= 0 || !menuActionObjectName.isEmpty() || !menuActionText.isEmpty();
}

bool PopupTargetDescriptor::WantsCell() const {
    return row >= 0 || column >= 0 || !modelText.isEmpty();
}

bool HasPopupTarget(const PopupTargetDescriptor& popup) {
    return popup.WantsAction() || popup.WantsCell();
}

bool GUIEvent::IsRecordedPopup() const {
    // One sign is enough: the flag, the window type or the class name of a menu.
    return topLevelPopup || topLevelWindowType == Qt::Popup || topLevel.className == "QMenu";
}

Qt::MouseButton MouseButtonFromDescription(const QString& desc) {
    // Capital letters keep button and modifier apart: the small "l" in "ctrl" or "alt" is no left
    // button. With several letters the first test wins, so "LR" gives the left button.
    if (desc.contains('L')) return Qt::LeftButton;
    if (desc.contains('R')) return Qt::RightButton;
    if (desc.contains('M')) return Qt::MiddleButton;
    return Qt::NoButton;
}

Qt::MouseButtons MouseButtonsFromDescription(const QString& desc1) {
    Qt::MouseButtons buttons;
    // Here each letter counts, so "LR" gives both buttons and an empty text gives none.
    buttons.setFlag(Qt::LeftButton, desc1.contains('L'));
    buttons.setFlag(Qt::RightButton, desc1.contains('R'));
    buttons.setFlag(Qt::MiddleButton, desc1.contains('M'));
    return buttons;
}

Qt::KeyboardModifiers ModifiersFromDescription(const QString& desc) {
    Qt::KeyboardModifiers modifiers;
    // "Lshiftctrl" gives Shift and Control; the button letter in front doesn't disturb the search.
    modifiers.setFlag(Qt::ShiftModifier, desc.contains("shift"));
    modifiers.setFlag(Qt::ControlModifier, desc.contains("ctrl"));
    modifiers.setFlag(Qt::AltModifier, desc.contains("alt"));
    modifiers.setFlag(Qt::MetaModifier, desc.contains("meta"));
    return modifiers;
}

bool IsDoubleClick(const QString& desc) {
    return desc.contains("double");
}

}  // namespace recording
