#pragma once

#include <QString>
#include <functional>
#include <string>

/// Where the messages of the rendering toolkit go. They come from any thread.
struct VtkMessages {
    std::function<bool()> Muted;                                          ///< true: drop everything
    std::function<void(const QString& text)> Log;                         ///< hears every message
    std::function<void(const QString& title, const QString& text)> Show;  ///< those that the user should see

    static void Install(VtkMessages road);
};

/// Collects the messages that come while it lives, instead of showing them: the caller asks afterwards whether the
/// toolkit's work failed. The latest guard gets them.
class VtkGuard {
public:
    VtkGuard();
    ~VtkGuard();
    VtkGuard(const VtkGuard&) = delete;
    VtkGuard& operator=(const VtkGuard&) = delete;

    bool Failed() const;
    std::string Text() const;

private:
    friend class xvtkOutputWindow;
    std::string m_text;
    VtkGuard* m_outer;
};
