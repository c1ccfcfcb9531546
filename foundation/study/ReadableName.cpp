/*
 * Turns the raw names and dates of studies into text for display.
 */
#include "foundation/study/ReadableName.h"

#include <QDate>
#include <QObject>
#include <QStringList>

// "A^B=C" becomes "A B / C"; scripts that hold nothing but separators are dropped.
QString ReadableName(const QString& name) {
    QStringList scripts;
    for (const QString& script : name.split('='))
        if (const QString readable = QString(script).replace('^', ' ').simplified(); !readable.isEmpty())
            scripts << readable;
    return scripts.join(" / ");
}

QString ReadableDate(const QString& text) {
    // The first pattern that gives a real day wins: "19800402" becomes "02/04/1980", unless a
    // translation orders the parts differently.
    for (const char* const pattern : {"yyyyMMdd", "yyyy/M/d", "yyyy-M-d"}) {
        const QDate date = QDate::fromString(text.trimmed(), pattern);
        if (date.isValid()) return date.toString(QObject::tr("dd/MM/yyyy"));
    }
    return text.trimmed();
}
