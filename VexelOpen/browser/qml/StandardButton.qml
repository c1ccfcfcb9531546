import QtQuick 2.15

// A flat button with an icon, a text or both. The primary one stands for what the user most likely wants.
Rectangle {
    id: button
    property string icon
    property string trailingIcon
    property string text
    property bool primary: false
    property int badge: 0
    signal clicked

    implicitWidth: content.width + 24
    implicitHeight: 32
    radius: 4
    opacity: enabled ? 1 : 0.4
    color: primary ? (area.containsMouse ? Qt.lighter(ThemeStyle.selected_item, 1.15) : ThemeStyle.selected_item)
                   : (area.containsMouse ? ThemeStyle.inactive_tabs : "transparent")
    border.width: primary ? 0 : 1
    border.color: ThemeStyle.bottom_border

    Row {
        id: content
        anchors.centerIn: parent
        spacing: 8
        Icon {
            visible: button.icon !== ""
            name: button.icon
            size: 18
            color: button.primary ? ThemeStyle.text_color : ThemeStyle.opener_action_icon_color
            anchors.verticalCenter: parent.verticalCenter
        }
        StandardText {
            visible: button.text !== ""
            text: button.text
            color: ThemeStyle.text_color
            anchors.verticalCenter: parent.verticalCenter
        }
        Icon {
            visible: button.trailingIcon !== ""
            name: button.trailingIcon
            size: 14
            anchors.verticalCenter: parent.verticalCenter
        }
    }
    Rectangle {
        visible: button.badge > 0
        anchors { horizontalCenter: parent.right; verticalCenter: parent.top; horizontalCenterOffset: -4; verticalCenterOffset: 2 }
        width: Math.max(height, number.implicitWidth + 8)
        height: 18
        radius: 9
        color: ThemeStyle.badge_background_color
        border { width: 1; color: ThemeStyle.badge_border_color }
        StandardText {
            id: number
            anchors.centerIn: parent
            text: button.badge
            font.pixelSize: 11
            color: ThemeStyle.badge_text_color
        }
    }
    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        cursorShape: Qt.PointingHandCursor
        onClicked: button.clicked()
    }
}
