/*
 * Ties a check box to one switch of a parameter object: notifications re-read the value, clicks
 * write it.
 */
#include "VexelCAD/gui/params/TToolSwitcher.h"

TToolSwitcher::TToolSwitcher(QObject* params, const TToolMethods& methods, QWidget* parent)
    : TSwitcher(parent), ToolElement(params, methods, 8, 9) {
    setText(m_element.Get(3, QString()));
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    const auto read = [this] {
        // Without the blocker, showing a value would call the setter again.
        const QSignalBlocker quiet(this);
        setChecked(m_element.Get(0, false));
    };
    read();
    m_element.On(2, this, read);
    FollowVisible(this, 4, 5);
    FollowEnable(this, 6, 7);
    connect(this, &QCheckBox::stateChanged, this, [this](int state) { m_element.Set(1, state != Qt::Unchecked); });
}
