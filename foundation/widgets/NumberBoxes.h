#pragma once

#include <QDoubleSpinBox>

/// Takes a number beyond the limits while it is typed, and then brings it to the limit and names that. Qt's own boxes
/// refuse the digit that leads beyond, so that 16 becomes 1.
template <class Box>
class LimitingBox : public Box {
public:
    using Box::Box;
    QValidator::State validate(QString& text, int& cursor) const override;
    void fixup(QString& text) const override;
};

using NumberBox = LimitingBox<QDoubleSpinBox>;
using WholeNumberBox = LimitingBox<QSpinBox>;
extern template class LimitingBox<QDoubleSpinBox>;
extern template class LimitingBox<QSpinBox>;
