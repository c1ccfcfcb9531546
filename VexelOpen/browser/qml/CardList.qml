import QtQuick 2.15

// Cards one below the other.
ListView {
    id: list
    clip: true
    spacing: 12
    header: Item { height: 16 }
    footer: Item { height: 16 }
    boundsBehavior: Flickable.StopAtBounds
    // A card must not outlive what it shows.
    Connections {
        target: handler
        function onCountsChanged() { list.forceLayout() }
    }
    StandardScrollBar { parent: list.parent; list: list; visible: list.visible && list.visibleArea.heightRatio < 1 }
}
