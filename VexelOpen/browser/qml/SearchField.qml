import QtQuick 2.15

Rectangle {
    id: field
    property alias text: input.text
    property string placeholder

    implicitHeight: 34
    radius: 4
    color: ThemeStyle.not_selected_item
    border.width: 1
    border.color: input.activeFocus ? ThemeStyle.icon_fore_color : ThemeStyle.bottom_border

    Icon {
        id: glass
        name: "search"
        size: 18
        color: ThemeStyle.alt_text_color
        anchors { left: parent.left; leftMargin: 10; verticalCenter: parent.verticalCenter }
    }
    TextInput {
        id: input
        objectName: "searchInput"
        anchors { left: glass.right; right: clear.left; leftMargin: 8; rightMargin: 8; verticalCenter: parent.verticalCenter }
        clip: true
        color: ThemeStyle.text_color
        selectionColor: ThemeStyle.selected_item
        selectByMouse: true
        font { family: "Roboto"; pixelSize: 13 }
        Keys.onEscapePressed: text = ""
    }
    StandardText {
        anchors { left: input.left; right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        visible: input.text === ""
        text: field.placeholder
        color: ThemeStyle.disabled_color
    }
    Icon {
        id: clear
        name: "cancel"
        size: 16
        visible: input.text !== ""
        anchors { right: parent.right; rightMargin: 10; verticalCenter: parent.verticalCenter }
        MouseArea {
            anchors.fill: parent
            anchors.margins: -6
            cursorShape: Qt.PointingHandCursor
            onClicked: input.text = ""
        }
    }
}
