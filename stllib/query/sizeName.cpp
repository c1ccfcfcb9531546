/*
 * Takes the diameter, the length and the leading letters out of an implant's name; the prefix is
 * set even when no sizes are found.
 */
#include "stllib/query/sizeName.h"

#include <QRegularExpression>

namespace stllib {

NamedSize parseSizeName(const QString& name) {
    // The closing lookahead refuses a third number: "4.0x10" gives 4 and 10, but "4x10x12" gives
    // zeros.
    static const QRegularExpression sizes(
        QStringLiteral(R"(^\D*?(\d+(?:[.,]\d+)?)\s*[xX×*-]\s*(\d+(?:[.,]\d+)?)\s*(?:mm)?(?!\s*[xX×*-]?\d))"));
    static const QRegularExpression letters(QStringLiteral(R"(^\s*([^\d\s]*))"));
    NamedSize result;
    result.prefix = letters.match(name).captured(1);
    const auto found = sizes.match(name);
    if (!found.hasMatch()) return result;
    result.diameter = found.captured(1).replace(',', '.').toDouble();
    result.length = found.captured(2).replace(',', '.').toDouble();
    return result;
}

}  // namespace stllib
