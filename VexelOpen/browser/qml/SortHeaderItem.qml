import QtQuick 2.15

// The head of a column. Clicks go round: unsorted, upwards, downwards.
Item {
    id: header
    property string text
    property int role
    readonly property var sorting: plManager.sortFilterModel
    readonly property bool isActive: sorting.sortRole === role && sorting.sortOrder !== 0

    height: 32

    Row {
        anchors.verticalCenter: parent.verticalCenter
        spacing: 4
        StandardText {
            text: header.text
            font.pixelSize: 12
            color: header.isActive ? ThemeStyle.icon_fore_color : ThemeStyle.alt_text_color
        }
        Icon {
            name: header.sorting.sortOrder === 1 ? "arrow_up" : "arrow_down"
            size: 16
            color: ThemeStyle.icon_fore_color
            visible: header.isActive
        }
    }
    MouseArea {
        anchors.fill: parent
        enabled: !plManager.isCdMode
        cursorShape: Qt.PointingHandCursor
        onClicked: {
            const next = header.sorting.sortRole === header.role ? (header.sorting.sortOrder + 1) % 3 : 1
            header.sorting.sortRole = header.role
            header.sorting.sortOrder = next
        }
    }
}
