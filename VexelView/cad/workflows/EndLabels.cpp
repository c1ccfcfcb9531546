#include "VexelView/cad/workflows/EndLabels.h"

#include <QMap>
#include <QObject>

static QMap<QString, QString>& All() {
    static QMap<QString, QString> all;
    return all;
}

void EndLabels::Register(const QString& element, const QString& label) {
    All()[element] = label;
}

QString EndLabels::Get(const QString& element) {
    return All().value(element, QObject::tr("Finalize"));
}
