#pragma once

#include <QStringList>

/// Teeth are named by the two-digit numbers of the quadrants, or by the American ones from 1 to 32.
/// Whether the American ones are in force; `fallback` when nobody chose.
int UseUSToothMap(int fallback);

/// From the patient's right to the left.
class TTeethUtil {
public:
    static QStringList getMaxillaTeethNames();
    static QStringList getMandibleTeethNames();
    /// Quadrant and position of a tooth in the numbering in force; 0: no tooth.
    static int ToFdi(const QString& name);
    /// The same tooth in the other numbering; what names no tooth stays as it is.
    static QString Converted(const QString& name, bool toUS);
};
