/*
 * Ties a slider with a value field to a number of type T. The widget works in double, and a change
 * by the user is cast back to T before it is written. Updates from the object run inside Quietly,
 * so they don't set off that write. Pressing and releasing invoke the methods at places 7 and 8.
 */
#pragma once

#include <cmath>

#include "VexelCAD/gui/params/ElementBinding.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"

/// A number of a parameter object: caption, slider, value and unit. T is int, float or double.
template <class T>
class TToolSpinBox : public TDoubleSpinboxSlider, public ToolElement {
public:
    TToolSpinBox(QObject* params, const TToolMethods& methods, QWidget* parent)
        : TDoubleSpinboxSlider(parent), ToolElement(params, methods, 14, 17) {
        OnParameterAllChanged();
        m_element.On(2, this, [this] { Quietly([this] { setValue(m_element.Get(0, T())); }); });
        m_element.On(13, this, [this] { OnParameterAllChanged(); });
        FollowVisible(this, 9, 10);
        const auto enable = [this] { TDoubleSpinboxSlider::setEnabled(m_element.Get(11, false)); };
        enable();
        m_element.On(12, this, enable);
        connect(this, &TDoubleSpinboxSlider::valueChanged, this,
                [this](double value) { m_element.Set(1, static_cast<T>(value)); });
        connect(this, &TDoubleSpinboxSlider::pressed, this, [this] { m_element.Invoke(7); });
        connect(this, &TDoubleSpinboxSlider::released, this, [this] { m_element.Invoke(8); });
    }

    void OnParameterAllChanged() {
        Quietly([this] {
            const T step = m_element.Get(6, T(1));
            setDecimals(DecimalsOf(step));
            setRange(m_element.Get(4, T()), m_element.Get(5, T()));
            setValue(m_element.Get(0, T()));
            setSingleStep(step);
            setUnit(m_element.Get(15, QString()));
            setLabel(m_element.Get(3, QString()));
            setDoubleRowLayout(m_element.Get(16, false));
        });
    }

    /// As many as the step needs, up to three.
    static int DecimalsOf(T step) {
        // Whole steps end here, and so does any int; a negative step gives 0 as well.
        if (step - std::trunc(step) <= 0) return 0;
        // The last digit that isn't 0 decides: 0.125 gives 125 and 3 decimals, 0.25 gives 250 and
        // 2, 1.5 gives 1500 and 1.
        const auto thousandths = static_cast<long>(std::floor(step * 1000));
        return thousandths % 10 != 0 ? 3 : thousandths % 100 != 0 ? 2 : thousandths % 1000 != 0 ? 1 : 0;
    }

private:
    /// Values that come from the object aren't written back to it.
    template <class Change>
    void Quietly(Change&& change) {
        // Holds back all signals of this widget, pressed and released included, until the change
        // is done.
        const QSignalBlocker quiet(this);
        change();
    }
};
