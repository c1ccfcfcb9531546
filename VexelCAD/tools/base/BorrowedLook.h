#pragma once

#include <functional>

#include "VexelCAD/document/objects/xVisualObject.h"

/// An object's look while a tool shows it in another way. The object has its own look back when this ends, and while
/// the project is being saved. What somebody else changed meanwhile stays.
class BorrowedLook {
public:
    using Change = std::function<void(xVisualObject&)>;
    BorrowedLook(xVisualObject* object, Change change);
    ~BorrowedLook();
    BorrowedLook(const BorrowedLook&) = delete;
    BorrowedLook& operator=(const BorrowedLook&) = delete;

private:
    void Borrow();
    void Return();

    xVisualObject* const m_object;
    const qv::is_live_t m_alive;
    const Change m_change;
    struct Look {
        explicit Look(const xVisualObject& object);
        int render;
        bool visible, pickable;
        double opacity;
        xColor color;
    };
    std::optional<Look> m_own, m_borrowed;
};

/// Hides the object; its stand-ins are the tool's.
inline void HideObject(xVisualObject& object) {
    object.SetRender(0);
}
