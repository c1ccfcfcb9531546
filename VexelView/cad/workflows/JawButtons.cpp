/*
 * Makes a row of buttons, one for each jaw given, and keeps them exclusive by hand through Check.
 * No button is on until Check is called or one is clicked.
 */
#include "VexelView/cad/workflows/JawButtons.h"

#include <QHBoxLayout>
#include <QToolButton>

#include "VexelCAD/document/xDocument.h"
#include "VexelView/pages/PageForm.h"

JawButtons::JawButtons(const std::vector<int>& jaws, const std::function<void(int jaw)>& chosen, QWidget* parent)
    : QWidget(parent) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    for (const int jaw : jaws) {
        const char* const name = jaw == xDocument::Mandible ? "btnMandible" : "btnMaxilla";
        m_buttons[jaw] = page::Button(row, name, xDocument::GetBoneType(jaw), true);
        connect(m_buttons[jaw], &QToolButton::clicked, this, [=, this] {
            // Clicking the button that is on switches it off; this puts it on again before
            // `chosen` hears of it.
            Check(jaw);
            chosen(jaw);
        });
    }
    setVisible(jaws.size() > 1);
}

void JawButtons::Check(int jaw) {
    for (const auto& [each, button] : m_buttons) button->setChecked(each == jaw);
}
