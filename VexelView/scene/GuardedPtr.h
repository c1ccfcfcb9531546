#pragma once

#include <memory>

/// Base of what a GuardedPtr can watch. GUI thread only.
class Guardable {
public:
    Guardable() = default;
    Guardable(const Guardable&) = delete;
    Guardable& operator=(const Guardable&) = delete;
    virtual ~Guardable() = default;

private:
    template <class T>
    friend class GuardedPtr;
    std::shared_ptr<char> m_life = std::make_shared<char>();
};

/// A pointer that turns null when its object goes. Unlike QPointer it also watches interfaces.
template <class T>
class GuardedPtr {
public:
    GuardedPtr() = default;
    GuardedPtr(T* object) : m_object(object) {
        if (object) m_life = static_cast<const Guardable*>(object)->m_life;
    }

    T* get() const { return m_life.expired() ? nullptr : m_object; }
    T* operator->() const { return get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    T* m_object = nullptr;
    std::weak_ptr<char> m_life;
};
