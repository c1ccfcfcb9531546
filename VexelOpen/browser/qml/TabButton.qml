import QtQuick 2.15

Item {
    id: tab
    property string text
    property int count
    property int index
    readonly property bool isActive: plManager.patientListTabIndex === index

    width: label.width + 24
    height: 40

    StandardText {
        id: label
        anchors.centerIn: parent
        text: tab.text + " (" + tab.count + ")"
        color: tab.isActive ? ThemeStyle.text_color : area.containsMouse ? ThemeStyle.text_color : ThemeStyle.alt_text_color
        font.weight: tab.isActive ? Font.Medium : Font.Normal
    }
    Rectangle {
        anchors { left: parent.left; right: parent.right; bottom: parent.bottom }
        height: 2
        color: ThemeStyle.icon_fore_color
        visible: tab.isActive
    }
    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        cursorShape: Qt.PointingHandCursor
        onClicked: plManager.patientListTabIndex = tab.index
    }
}
