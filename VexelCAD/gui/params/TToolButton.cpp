/*
 * Sets up a button from the object's values and afterwards updates its checked state, visibility
 * and enabling. Label, icon and width are read in the constructor alone. A click first restores
 * the checked state from the object and then invokes the method at place 0.
 */
#include "VexelCAD/gui/params/TToolButton.h"

TToolButton::TToolButton(QObject* params, const TToolMethods& methods, QWidget* parent)
    : TButton(parent), ToolElement(params, methods, 8, 14) {
    const auto label = m_element.Get(1, QString()), icon = m_element.Get(9, QString());
    const bool iconOnly = m_element.Get(10, false), okCancel = m_element.Get(13, false);
    const auto width = m_element.Get(15, std::optional<int>());
    setSizePolicy(width ? QSizePolicy::Minimum : QSizePolicy::Preferred, QSizePolicy::Fixed);
    if (width) setMinimumWidth(*width);
    setText(label);
    setHintText(label);
    setProperty("toolPanelButton", !iconOnly);
    if (!icon.isEmpty() && iconOnly) {
        // The icon is square: a width of 40 asks for 40 by 40, no width for 32 by 32.
        const int size = width.value_or(32);
        createColorSchemeIcons(icon, label, false, size, size, false);
    } else if (!icon.isEmpty()) {
        const int size = okCancel ? 26 : 22;
        createColorSchemeBesideIcons(icon, size, size);
        setProperty("okCancelButton", okCancel);
    }
    if (m_element.Get(11, false)) addAIIcon();
    setCheckable(true);
    const auto read = [this] { setChecked(m_element.Get(2, false)); };
    read();
    m_element.On(3, this, read);
    FollowVisible(this, 4, 5);
    FollowEnable(this, 6, 7);
    connect(this, &TButton::clicked, this, [this, read] {
        // The press has flipped it; only the object decides how it looks.
        read();
        m_element.Invoke(0);
    });
}
