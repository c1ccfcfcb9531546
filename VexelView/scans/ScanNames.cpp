/*
 * Guesses from a file's name which jaw or bite it shows, by the beginnings of its words.
 */
#include "VexelView/scans/ScanNames.h"

#include <QFileInfo>
#include <QRegularExpression>

ScannedPart PartOf(const QString& file) {
    QString name = QFileInfo(file).completeBaseName();
    // Must precede toLower, which erases the borders: "ScanUpperJaw" becomes "Scan Upper Jaw", and
    // "upper" begins a word.
    name.replace(QRegularExpression("([a-z])([A-Z])"), "\\1 \\2");
    bool upper = false, lower = false, bite = false;
    for (const QString& word : name.toLower().split(QRegularExpression("[^a-z]+"), Qt::SkipEmptyParts)) {
        const auto begins = [&](std::initializer_list<const char*> stems) {
            return std::any_of(stems.begin(), stems.end(), [&](const char* stem) { return word.startsWith(stem); });
        };
        upper |= begins({"upper", "maxill", "oberkiefer", "superior"});
        lower |= begins({"lower", "mandib", "unterkiefer", "inferior"});
        bite |= begins({"bite", "buccal", "occlusion", "biss", "vestibul"});
    }
    // Bite goes first, as such names may mention a jaw too. Both jaws or neither tell nothing.
    if (bite) return ScannedPart::Bite;
    if (upper == lower) return ScannedPart::Unknown;
    return upper ? ScannedPart::UpperJaw : ScannedPart::LowerJaw;
}
