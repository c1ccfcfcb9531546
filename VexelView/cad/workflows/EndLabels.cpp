/*
 * Keeps two tables of button texts for the run of the program. Registering the same key again
 * replaces its text, and a key that isn't found gets the usual one.
 */
#include "VexelView/cad/workflows/EndLabels.h"

#include <QMap>
#include <QObject>

// Made at the first call, so labels can be registered during static initialisation, whatever the
// order of the files.
static QMap<QString, QString>& All() {
    static QMap<QString, QString> all;
    return all;
}

static QMap<std::pair<QString, int>, QString>& Back() {
    static QMap<std::pair<QString, int>, QString> all;
    return all;
}

void EndLabels::RegisterBack(const QString& element, int step, const QString& label) {
    Back()[{element, step}] = label;
}

QString EndLabels::GetBack(const QString& element, int step) {
    return Back().value({element, step}, QObject::tr("Previous Step"));
}

void EndLabels::Register(const QString& element, const QString& label) {
    All()[element] = label;
}

QString EndLabels::Get(const QString& element) {
    return All().value(element, QObject::tr("Finalize"));
}
