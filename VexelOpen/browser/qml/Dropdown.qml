import QtQuick 2.15

// A panel below the button that opens it. Escape or a press beside it closes it.
Item {
    id: drop
    default property alias content: column.data
    readonly property bool isOpen: visible

    visible: false
    z: 100
    anchors.fill: parent
    Keys.onEscapePressed: close()

    function open(button) {
        let top = button
        while (top.objectName !== "page") top = top.parent
        parent = top
        const place = button.mapToItem(top, 0, button.height + 4)
        panel.x = Math.max(8, Math.min(place.x, top.width - panel.width - 8))
        panel.y = Math.max(8, Math.min(place.y, top.height - panel.height - 8))
        visible = true
        forceActiveFocus()
    }
    function close() { visible = false }

    MouseArea {
        anchors.fill: parent
        hoverEnabled: true
        onPressed: drop.close()
        onWheel: drop.close()
    }
    Rectangle {
        id: panel
        width: column.width + 12
        height: column.height + 12
        radius: 6
        color: ThemeStyle.not_selected_item
        border.width: 1
        border.color: ThemeStyle.bottom_border
        MouseArea { anchors.fill: parent }  // presses between the entries aren't beside the panel
        Column {
            id: column
            x: 6
            y: 6
        }
    }
}
