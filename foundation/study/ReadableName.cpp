#include "foundation/study/ReadableName.h"

#include <QStringList>

QString ReadableName(const QString& name) {
    QStringList scripts;
    for (const QString& script : name.split('='))
        if (const QString readable = QString(script).replace('^', ' ').simplified(); !readable.isEmpty())
            scripts << readable;
    return scripts.join(" / ");
}
