#pragma once

#include <QString>

namespace stllib {

/// The sizes in an implant's name, such as "4.0x10", "N3,5 x 11.5mm" or "BL 4.1-12". Zeros when it doesn't hold just
/// two.
struct NamedSize {
    double diameter = 0;
    double length = 0;
    QString prefix;  ///< what stands before the first digit, without blanks
};
NamedSize parseSizeName(const QString& name);

}  // namespace stllib
