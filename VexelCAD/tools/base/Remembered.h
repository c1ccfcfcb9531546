#pragma once

#include <functional>
#include <vector>

#include "VexelCAD/tools/params/elements.h"

/// Values of a panel that outlive their tool. Each is read when it is named, and all are written when this ends; so
/// declare it after the panel.
class Remembered {
public:
    /// For each mode of the document its own values, or with `everywhere` the same for all.
    explicit Remembered(QString context, bool everywhere = false)
        : m_context(std::move(context)), m_everywhere(everywhere) {}
    ~Remembered();
    Remembered(const Remembered&) = delete;
    Remembered& operator=(const Remembered&) = delete;

    template <class T>
    void Keep(params::Number<T>& element, const QString& key) {
        element.Value = element.Clamped(static_cast<T>(Read(key, element.Value)));
        m_writers.emplace_back([this, &element, key] { Write(key, element.Value); });
    }
    void Keep(params::Switch& element, const QString& key);
    /// The place of what is selected.
    void Keep(params::Selection& element, const QString& key);

private:
    float Read(const QString& key, float fallback) const;
    int Read(const QString& key, int fallback) const;
    void Write(const QString& key, float value) const;
    void Write(const QString& key, int value) const;

    const QString m_context;
    const bool m_everywhere;
    std::vector<std::function<void()>> m_writers;
};
