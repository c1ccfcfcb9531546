#pragma once

#include <QString>
#include <functional>
#include <memory>

class ModuleLogs;
class Paths;
class Settings;

/// What the whole program shares: settings, paths, logs and queued calls. `main` makes the only one
/// on the GUI thread, after the application object and before any window, and destroys it after the
/// last window and worker. A test that needs these services makes its own. Without a context, reads
/// give their defaults, writes are refused and queued calls are dropped.
class Context {
public:
    Context();
    ~Context();
    Context(const Context&) = delete;
    Context& operator=(const Context&) = delete;

    /// The running program's context, or null.
    static Context* Current() noexcept;

    Settings& settings() noexcept { return *m_settings; }
    Paths& paths() noexcept { return *m_paths; }
    ModuleLogs& logs() noexcept { return *m_logs; }

private:
    std::unique_ptr<Settings> m_settings;
    std::unique_ptr<Paths> m_paths;
    std::unique_ptr<ModuleLogs> m_logs;
};

/// A program-wide name for something that the context owns; reads like the pointer itself.
template <class T, T* (*Get)()>
struct SharedPointerName {
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }
};

/// A program-wide name for a text that the context owns; reads like a constant QString.
template <QString (*Get)()>
struct SharedTextName {
    operator QString() const { return Get(); }
    bool isEmpty() const { return Get().isEmpty(); }
    std::string toStdString() const { return Get().toStdString(); }
};
