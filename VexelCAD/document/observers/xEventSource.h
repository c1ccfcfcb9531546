#pragma once

#include <algorithm>
#include <functional>
#include <mutex>
#include <vector>

/// The listeners of one interface. Each is held once, however often it registers, and is called in the order of
/// registration. Listeners may register, leave or die while a notification runs; those that left aren't called.
template <class Listener>
class xEventSource {
public:
    xEventSource() = default;
    virtual ~xEventSource() = default;
    xEventSource(const xEventSource&) = delete;
    xEventSource& operator=(const xEventSource&) = delete;

    void Register(Listener* listener) {
        const std::lock_guard lock(m_mutex);
        if (!IsRegistered(listener)) m_listeners.push_back(listener);
    }
    void Unregister(Listener* listener) {
        const std::lock_guard lock(m_mutex);
        std::erase(m_listeners, listener);
    }
    bool IsRegistered(Listener* listener) const {
        const std::lock_guard lock(m_mutex);
        return std::find(m_listeners.begin(), m_listeners.end(), listener) != m_listeners.end();
    }

    void NotifyListeners(std::function<void(Listener*)>&& call) const {
        std::vector<Listener*> round;
        {
            const std::lock_guard lock(m_mutex);
            round = m_listeners;
        }
        for (Listener* listener : round)
            if (IsRegistered(listener)) call(listener);
    }

protected:
    /// Calls the method on all but the sender, which is also its first argument.
    template <class Sender, class... Declared, class... Args>
    void NotifyOthers(void (Listener::*method)(Sender, Declared...), Sender sender, Args... args) const {
        NotifyListeners([&](Listener* listener) {
            if (listener != sender) (listener->*method)(sender, args...);
        });
    }
    template <class... Declared, class... Args>
    void NotifyAll(void (Listener::*method)(Declared...), Args... args) const {
        NotifyListeners([&](Listener* listener) { (listener->*method)(args...); });
    }

private:
    mutable std::recursive_mutex m_mutex;
    std::vector<Listener*> m_listeners;
};
