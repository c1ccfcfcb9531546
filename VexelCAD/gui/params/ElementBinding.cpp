/*
 * Runs reactions when a parameter object emits a signal, and uses them to keep a control's
 * visibility and enabled state in line with its getters.
 */
#include "VexelCAD/gui/params/ElementBinding.h"

#include <QWidget>

#include "VexelCAD/gui/params/Relay.h"

void ElementBinding::On(int place, QObject* control, std::function<void()> reaction) const {
    if (!m_params) return;
    auto* const relay = new Relay(control, std::move(reaction));
    QMetaObject::connect(m_params, m_methods.value(place).first, relay, Relay::staticMetaObject.indexOfMethod("Pass()"),
                         Qt::DirectConnection);
}

void ToolElement::FollowVisible(QWidget* control, int getter, int signal) const {
    // A control without a parent yet would become a window.
    if (!m_element.Get(getter, false)) control->hide();
    // The reaction holds a pointer to this element, which must therefore live as long as the
    // control.
    m_element.On(signal, control, [this, control, getter] { control->setVisible(m_element.Get(getter, false)); });
}

void ToolElement::FollowEnable(QWidget* control, int getter, int signal) const {
    // Once the object is gone, the fallback disables the control.
    const auto follow = [this, control, getter] { control->setEnabled(m_element.Get(getter, false)); };
    follow();
    m_element.On(signal, control, follow);
}
