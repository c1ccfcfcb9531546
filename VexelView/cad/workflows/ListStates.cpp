/*
 * Gives each row the icon of its state: 2 if `isDone` says so, otherwise 1 for the current row and
 * 0 for the rest. Signals are blocked because a new icon emits itemChanged.
 */
#include "VexelView/cad/workflows/ListStates.h"

#include <QListWidget>

#include "foundation/widgets/Icons.h"

void ShowListStates(QListWidget& list, const std::function<bool(int)>& isDone) {
    const QSignalBlocker quiet(&list);
    for (int i = 0; i < list.count(); ++i) {
        const int state = isDone && isDone(i) ? 2 : i == list.currentRow() ? 1 : 0;
        list.item(i)->setIcon(ThemedIcon(QString("state%1_icon_list").arg(state)));
    }
}
