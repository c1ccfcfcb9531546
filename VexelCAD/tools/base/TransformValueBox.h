#pragma once

#include <functional>

#include "foundation/widgets/NumberBoxes.h"

/// A small field beside the mouse for an exact value. Return hands it over, unless it is 0; Escape and a click
/// elsewhere close the field.
class TransformValueBox : public NumberBox {
    Q_OBJECT
public:
    /// Stays inside its parent. `place` is in the parent's pixels.
    TransformValueBox(QWidget* parent, QPoint place, const QString& unit, std::function<void(double)> accept);

protected:
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    void Close();

    const std::function<void(double)> m_accept;
};
