#include <QDebug>

#include "stllib/generator/CatalogueWriter.h"

/// Writes the generic catalogue into the folder named.
int main(int count, char** arguments) {
    if (count != 2) {
        qCritical("usage: generic_catalogue FOLDER");
        return 2;
    }
    if (generic::CatalogueWriter().Write(QString::fromLocal8Bit(arguments[1]))) return 0;
    qCritical("the catalogue can't be written");
    return 1;
}
