/*
 * Lets spin boxes hold an out-of-range number during typing and corrects it when the entry is
 * completed. Both validate and fixup strip the prefix and suffix with Bare and ask BeyondLimits
 * whether the rest is a number outside the range.
 */
#include "foundation/widgets/NumberBoxes.h"

#include <QCoreApplication>
#include <QToolTip>
#include <optional>

namespace {

int DecimalsOf(const QDoubleSpinBox& box) {
    return box.decimals();
}
int DecimalsOf(const QSpinBox&) {
    return 0;
}

template <class Box>
QString Bare(const Box& box, QString text) {
    if (text.startsWith(box.prefix())) text.remove(0, box.prefix().size());
    if (text.endsWith(box.suffix())) text.chop(box.suffix().size());
    return text.trimmed();
}

// Gives the number only when it is outside the range. Text with too many decimals gives nothing:
// with 2 decimals, "1.234" has 3 digits after the point and stays refused.
template <class Box>
std::optional<double> BeyondLimits(const Box& box, const QString& text) {
    bool isNumber = false;
    const double number = box.locale().toDouble(text, &isNumber);
    const int point = text.indexOf(box.locale().decimalPoint());
    const bool isFineEnough = point < 0 || (DecimalsOf(box) > 0 && text.size() - point - 1 <= DecimalsOf(box));
    if (!isNumber || !isFineEnough) return {};
    return number < box.minimum() || number > box.maximum() ? std::optional(number) : std::nullopt;
}

}  // namespace

template <class Box>
QValidator::State LimitingBox<Box>::validate(QString& text, int& cursor) const {
    const QValidator::State state = Box::validate(text, cursor);
    if (state != QValidator::Invalid) return state;
    const QString bare = Bare(*this, text);
    // With a maximum of 10, "16" is refused by Qt but becomes Intermediate here. A lone minus must
    // pass too, or no negative number could be started.
    return bare == "-" || BeyondLimits(*this, bare) ? QValidator::Intermediate : state;
}

template <class Box>
void LimitingBox<Box>::fixup(QString& text) const {
    // Continuing that example, "16" is rewritten as the text for 10.
    const auto beyond = BeyondLimits(*this, Bare(*this, text));
    if (!beyond) return Box::fixup(text);
    const bool tooMuch = *beyond > this->maximum();
    const QString limit = this->textFromValue(tooMuch ? this->maximum() : this->minimum());
    text = this->prefix() + limit + this->suffix();
    if (!this->isVisible()) return;
    const QString told = tooMuch ? QCoreApplication::translate("NumberBox", "At most %1")
                                 : QCoreApplication::translate("NumberBox", "At least %1");
    QToolTip::showText(this->mapToGlobal(QPoint(0, this->height() / 2)), told.arg(limit + this->suffix()));
}

// The header declares these instances extern, so they must be instantiated here, where the bodies
// are.
template class LimitingBox<QDoubleSpinBox>;
template class LimitingBox<QSpinBox>;
