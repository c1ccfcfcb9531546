/*
 * Turns patient lines into fields by line number, whatever key stands before the equals sign.
 */
#include "VexelView/window/PatientText.h"

#include <QStringList>

PatientText PatientText::Parse(const QString& text) {
    const QStringList lines = text.split('\n');
    const auto value = [&lines](int line) {
        const QString whole = lines.value(line);
        // Only the first '=' cuts, so "ID=A=7" gives "A=7"; without one, indexOf's -1 becomes
        // mid(0), the whole line.
        return whole.mid(whole.indexOf('=') + 1);
    };
    return {value(0), value(1), value(2), value(3), value(4), value(5), value(7), value(10), value(11) == "1"};
}
