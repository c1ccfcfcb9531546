/*
 * Compares names with a collator that reads digits as numbers and ignores case.
 */
#include "stllib/collection/NaturalCompare.h"

#include <QCollator>
#include <QLocale>

namespace {

/// The C locale compares bytes and puts 10 before 9.
QCollator NewCollator() {
    const QLocale locale;
    QCollator collator(locale.language() == QLocale::C ? QLocale(QLocale::English, QLocale::UnitedStates) : locale);
    collator.setNumericMode(true);
    collator.setCaseSensitivity(Qt::CaseInsensitive);
    return collator;
}

}  // namespace

bool stllib::NaturalCompare::operator()(const QString& a, const QString& b) const {
    // One collator for each thread, made at its first comparison; a later change of the default
    // locale doesn't reach it.
    thread_local const QCollator collator = NewCollator();
    return collator.compare(a, b) < 0;
}
