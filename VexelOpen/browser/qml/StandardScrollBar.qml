import QtQuick 2.15

// Shows where a list stands and drags it. It takes no room while everything fits.
Item {
    property Flickable list

    anchors { right: list.right; top: list.top; bottom: list.bottom }
    width: 10
    visible: list.visibleArea.heightRatio < 1

    Rectangle {
        id: handle
        x: 3
        y: list.visibleArea.yPosition * parent.height
        width: 5
        height: Math.max(24, list.visibleArea.heightRatio * parent.height)
        radius: 2.5
        color: area.containsMouse || area.pressed ? ThemeStyle.alt_text_color : ThemeStyle.scrollbar_color
    }
    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        preventStealing: true
        onPressed: scroll(mouse.y)
        onPositionChanged: if (pressed) scroll(mouse.y)

        function scroll(y) {
            const part = Math.max(0, Math.min(1, (y - handle.height / 2) / (height - handle.height)))
            list.contentY = list.originY + part * (list.contentHeight - list.height)
        }
    }
}
