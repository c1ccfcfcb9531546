#include <QCoreApplication>
#include <QDebug>

#include "VexelCAD/catalogues/generator/generic.h"
#include "VexelCAD/io/project/xSaveProject.h"

/// Writes the generic parts and cross-sections into the folder named.
int main(int count, char** arguments) {
    const QCoreApplication program(count, arguments);
    if (count != 2) {
        qCritical("usage: generic_parts FOLDER");
        return 2;
    }
    xSaveProject::SetDocumentExists(true);  // plain: each installation has a password of its own
    const QString folder = QString::fromLocal8Bit(arguments[1]);
    if (WriteConnectorSections(folder + "/database/connector_cross_sections") && WriteParts(folder) &&
        WriteArticulators(folder))
        return 0;
    qCritical("The libraries can't be written: %s", qPrintable(folder));
    return 1;
}
