/*
 * Restores a dialog's size from the settings when called, and writes it back when the dialog
 * finishes.
 */
#include "foundation/widgets/KeepSize.h"

#include <QDialog>
#include <QScreen>

#include "foundation/settings/xIni.h"

void KeepSize(QDialog& dialog, const QString& name, QSize usual) {
    static const QString sizes = "WidgetSizes";
    const QString width = name + "-width", height = name + "-height";
    const QSize kept(ReadIntegerSetting(sizes, width, usual.width()),
                     ReadIntegerSetting(sizes, height, usual.height()));
    const QSize room = dialog.screen()->availableSize();
    // A size kept from a larger screen is cut to the room on this one.
    dialog.resize(kept.boundedTo(room));
    QObject::connect(&dialog, &QDialog::finished, &dialog, [&dialog, width, height] {
        WriteIntegerSetting(sizes, width, dialog.width());
        WriteIntegerSetting(sizes, height, dialog.height());
    });
}
