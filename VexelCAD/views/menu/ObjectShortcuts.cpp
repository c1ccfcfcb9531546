/*
 * Decides what a middle click does from the keys held at that moment. An event filter on the whole
 * application gathers the pressed keys, and Run weighs them against the settings of four actions
 * and carries out the best match. Hiding puts each batch on a stack of weak pointers, from which
 * restoring takes the latest. Without WatchKeys only the modifiers passed to Run count as held.
 */
#include "VexelCAD/views/menu/ObjectShortcuts.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <set>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/ShortcutKeys.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "foundation/settings/xIni.h"

using objectcommands::Change;
using objectcommands::Objects;

namespace {

// Sees every key event of the application, so a key counts whichever widget has the focus.
class HeldKeys : public QObject {
public:
    using QObject::QObject;
    std::set<int> keys;

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::KeyPress) keys.insert(static_cast<QKeyEvent*>(event)->key());
        // A key held down repeats as pairs of release and press; taking such a release for a real
        // one would drop the key while it is still down.
        if (event->type() == QEvent::KeyRelease && !static_cast<QKeyEvent*>(event)->isAutoRepeat())
            keys.erase(static_cast<QKeyEvent*>(event)->key());
        if (event->type() == QEvent::ApplicationStateChange) keys.clear();  // their release goes elsewhere
        // False lets each event go on to the widget it was meant for.
        return false;
    }
};
HeldKeys* held = nullptr;

constexpr int NoKey = -1;

// Codes 0 to 2 are modifiers and come from the click; higher ones are places in ShortcutKeys,
// looked up among the watched keys. NoKey counts as held, so an action with one key isn't blocked
// by its empty second place.
bool IsHeld(int code, Qt::KeyboardModifiers modifiers) {
    static constexpr Qt::KeyboardModifier combined[]{Qt::ShiftModifier, Qt::ControlModifier, Qt::AltModifier};
    if (code == NoKey) return true;
    if (code >= 0 && code < 3) return modifiers.testFlag(combined[code]);
    return code > 0 && code < static_cast<int>(std::size(ShortcutKeys)) && held && held->keys.count(ShortcutKeys[code]);
}

/// How many keys of the action are held, all that it wants; otherwise 0.
int Match(const char* action, int key, Qt::KeyboardModifiers modifiers) {
    const int first = ReadIntegerSetting("Shortcuts", QString(action) + "_0", key);
    const int second = ReadIntegerSetting("Shortcuts", QString(action) + "_1", NoKey);
    if (!IsHeld(first, modifiers) || !IsHeld(second, modifiers)) return 0;
    // A pair outranks a single key: when one action wants a key and another wants that key with
    // Shift, holding both gives 1 against 2, and the pair wins.
    return second == NoKey ? 1 : 2;
}

/// What was hidden in one go.
std::vector<std::vector<std::weak_ptr<xVisualObject>>> hidden;

void SetVisible(const Objects& objects, bool visible) {
    Change(objects, QObject::tr("Visible"), [visible](xVisualObject& object) {
        return std::make_unique<xVisualObjectVisibleUndo>(&object, visible, nullptr);
    });
}

void Hide(const std::function<bool(const xVisualObject&)>& which) {
    Objects objects;
    auto& batch = hidden.emplace_back();
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
        constexpr int firstPicture = 184, lastPicture = 187;
        const int type = static_cast<int>(object->GetType());
        if (!object->GetVisibility() || (type >= firstPicture && type <= lastPicture) || !which(*object)) continue;
        objects.push_back(object.get());
        batch.emplace_back(object);
    }
    // Where nothing was left to hide, the batch goes again and no change is made.
    objects.empty() ? hidden.pop_back() : SetVisible(objects, false);
}

bool Restore() {
    // Batches of which nothing is left to show are passed over, so a click isn't spent on objects
    // that were deleted or shown by other means. The index is checked too, because an object that
    // left the document can still be held elsewhere.
    while (!hidden.empty()) {
        Objects objects;
        for (const auto& weak : hidden.back())
            if (const auto object = weak.lock();
                object && !object->GetVisibility() && xDocument::GetInstance()->GetVisualObjectIndex(object.get()) >= 0)
                objects.push_back(object.get());
        hidden.pop_back();
        if (objects.empty()) continue;
        SetVisible(objects, true);
        return true;
    }
    return false;
}

}  // namespace

void objectshortcuts::WatchKeys() {
    if (held || !QCoreApplication::instance()) return;
    held = new HeldKeys(QCoreApplication::instance());
    QCoreApplication::instance()->installEventFilter(held);
}

bool objectshortcuts::Run(xVisualObject* object, Qt::KeyboardModifiers modifiers) {
    const int hide = Match("Hide", 3, modifiers), others = Match("HideAllExcept", 12, modifiers);
    const int toggle = Match("Toggle", 4, modifiers), restore = Match("Restore", 5, modifiers);
    const int best = std::max({hide, others, toggle, restore});
    if (best == 0) return false;
    // Needs no object, so it comes before the check for null. On a tie restoring goes first, then
    // toggling, then hiding all others, then hiding the object.
    if (restore == best) return Restore();
    if (!object) return false;
    if (toggle == best)
        Change({object}, QObject::tr("Opacity"), [](xVisualObject& o) {
            return std::make_unique<xVisualObjectNumberUndo>(&o, xVisualObjectNumberUndo::Property::Opacity,
                                                             o.GetOpacity() == 1 ? 0.5 : 1);
        });
    else
        Hide([&](const xVisualObject& one) { return (&one == object) == (others != best); });
    return true;
}
