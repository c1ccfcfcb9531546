/*
 * Lays a translucent black child over a widget and takes the user's input for it. ShowScoped finds
 * or creates the layer in a map keyed by widget and counts one more user; each token gives its use
 * back in Release, and the last one deletes the layer. The shade itself follows the size of its
 * parent, and borrows the keyboard focus until it is destroyed.
 */
#include "foundation/widgets/xBackgroundOverlay.h"

#include <QApplication>
#include <QInputEvent>
#include <QPainter>

namespace {

class Shade : public QWidget {
public:
    // The focus widget is noted before the shade takes over. Focus is taken only if it was at the
    // parent or inside it, so typing elsewhere in the window goes on.
    Shade(QWidget* parent, double opacity)
        : QWidget(parent), m_opacity(opacity), m_focus(parent->window()->focusWidget()) {
        setFocusPolicy(Qt::StrongFocus);
        parent->installEventFilter(this);
        setGeometry(parent->rect());
        raise();
        show();
        if (m_focus && (m_focus == parent || parent->isAncestorOf(m_focus))) setFocus();
    }
    ~Shade() override {
        // Gives the focus back only if the shade still has it; the QPointer is null if the earlier
        // widget is gone.
        if (m_focus && hasFocus()) m_focus->setFocus();
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), QColor::fromRgbF(0, 0, 0, m_opacity)); }
    bool eventFilter(QObject* watched, QEvent* event) override {
        // No layout manages the shade, so it follows by hand. The parent already has its new size
        // when the event arrives.
        if (event->type() == QEvent::Resize) setGeometry(parentWidget()->rect());
        return QWidget::eventFilter(watched, event);
    }
    bool event(QEvent* event) override {
        // Input from the window system ends here; without accept() it could travel on to the
        // parent. Events sent by the program itself are handled as usual.
        if (event->spontaneous() && dynamic_cast<QInputEvent*>(event)) {
            event->accept();
            return true;
        }
        return QWidget::event(event);
    }
    // Claims that the focus has moved, so that Tab does not leave the shade.
    bool focusNextPrevChild(bool) override { return true; }

private:
    double m_opacity;
    QPointer<QWidget> m_focus;
};

}  // namespace

xBackgroundOverlay* xBackgroundOverlay::Singleton() {
    static xBackgroundOverlay overlay;
    return &overlay;
}

xBackgroundOverlay::TScopedShow xBackgroundOverlay::ShowScoped(QWidget* widget, double opacity) {
    if (!widget) return {};
    Layer& layer = Singleton()->m_layers[widget];
    // The shade dies with its parent, but the map entry may stay. A new widget at the same address
    // then finds a null pointer, and the count must restart at 0 or the new layer would never come
    // down.
    if (!layer.widget) layer = {new Shade(widget, opacity), 0};
    ++layer.users;
    return TScopedShow(widget);
}

void xBackgroundOverlay::TScopedShow::Release() {
    if (!m_widget) return;
    auto& layers = Singleton()->m_layers;
    const auto found = layers.find(m_widget);
    // Cleared first, so that a second Release, such as the one in the destructor, does not count
    // again.
    m_widget = nullptr;
    // With two users the first release leaves 1 and keeps the layer; the second reaches 0 and goes
    // on to delete it.
    if (found == layers.end() || --found->second.users > 0) return;
    delete found->second.widget;
    layers.erase(found);
}

QWidget* xBackgroundOverlay::TScopedShow::operator->() const {
    const auto& layers = Singleton()->m_layers;
    const auto found = layers.find(m_widget);
    return m_widget && found != layers.end() ? found->second.widget.data() : nullptr;
}
