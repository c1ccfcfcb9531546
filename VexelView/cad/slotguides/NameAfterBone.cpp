/*
 * Strips the ending of a known bone together with its number before adding the new one: "Guide
 * (Maxilla) 2" becomes "Guide (Mandible)", or "Guide (Mandible) 2" if that is taken.
 */
#include "VexelView/cad/slotguides/NameAfterBone.h"

#include <QRegularExpression>

QString NameAfterBone(const QString& name, const QString& bone, const QStringList& bones, const QStringList& taken) {
    QString plain = name;
    for (const QString& known : bones)
        plain.remove(QRegularExpression(" \\(" + QRegularExpression::escape(known) + "\\)( \\d+)?$"));
    const QString first = plain + " (" + bone + ')';
    QString own = first;
    for (int number = 2; taken.contains(own); ++number) own = first + ' ' + QString::number(number);
    return own;
}
