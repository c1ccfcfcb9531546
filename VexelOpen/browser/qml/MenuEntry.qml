import QtQuick 2.15

// An entry of a menu. It closes the menu and tells that it was taken.
Rectangle {
    id: entry
    property Dropdown menu
    property string icon
    property string text
    signal taken

    width: Math.max(200, label.implicitWidth + 56)
    height: 34
    radius: 4
    color: area.containsMouse ? ThemeStyle.inactive_tabs : "transparent"

    Icon {
        x: 10
        name: entry.icon
        size: 18
        anchors.verticalCenter: parent.verticalCenter
    }
    StandardText {
        id: label
        x: 38
        text: entry.text
        anchors.verticalCenter: parent.verticalCenter
    }
    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        cursorShape: Qt.PointingHandCursor
        onClicked: {
            entry.menu.close()
            entry.taken()
        }
    }
}
