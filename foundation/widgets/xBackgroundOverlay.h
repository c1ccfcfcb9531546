#pragma once

#include <QPointer>
#include <QWidget>
#include <map>

/// Dims a window behind a modal dialog and keeps mouse and keyboard away from it. Requests for the
/// same widget share one layer, which has the look of the first.
class xBackgroundOverlay {
public:
    /// Keeps the layer up until it is released or destroyed.
    class TScopedShow {
    public:
        TScopedShow() = default;
        explicit TScopedShow(QWidget* widget) : m_widget(widget) {}
        TScopedShow(TScopedShow&& other) noexcept { swap(other); }
        TScopedShow& operator=(TScopedShow&& other) noexcept {
            TScopedShow taken(std::move(other));
            swap(taken);
            return *this;
        }
        ~TScopedShow() { Release(); }
        void Release();
        /// The layer, or null.
        QWidget* operator->() const;

    private:
        void swap(TScopedShow& other) { std::swap(m_widget, other.m_widget); }
        QPointer<QWidget> m_widget;
    };

    static xBackgroundOverlay* Singleton();
    /// Opacity from 0 to 1. A null widget gives an empty token.
    static TScopedShow ShowScoped(QWidget* widget, double opacity);

private:
    struct Layer {
        QPointer<QWidget> widget;
        int users = 0;
    };
    std::map<const QWidget*, Layer> m_layers;
};
