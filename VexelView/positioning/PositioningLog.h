/*
 * Writes named numbers to the global log, one line per call, with six significant digits:
 * 1234.5678 becomes 1234.57.
 */
#pragma once

#include <QStringList>
#include <initializer_list>

#include "foundation/log/xLog.h"

namespace positioning {

inline QString LogText(double value) {
    return QString::number(value, 'g', 6);
}

/// One line in the log of the CAD module: { names } = { values }.
template <class... Values>
void Log(std::initializer_list<const char*> names, const Values&... values) {
    // Each value must convert to double. The numbers of names and values aren't compared, so the
    // caller has to keep them equal and in the same order.
    QStringList left, right{LogText(static_cast<double>(values))...};
    for (const char* name : names) left << name;
    logging::xGlobalLogger::GetLogger()->WriteString("{ " + left.join(", ") + " } = { " + right.join(", ") + " }");
}

/// name = { values }.
template <class Range>
void LogVector(const char* name, const Range& values) {
    QStringList text;
    for (const double value : values) text << LogText(value);
    logging::xGlobalLogger::GetLogger()->WriteString(QString(name) + " = { " + text.join(", ") + " }");
}

}  // namespace positioning
