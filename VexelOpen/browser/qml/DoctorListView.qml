import QtQuick 2.15

// The doctors, of whom the user opens one.
ListView {
    id: doctors
    objectName: "doctors"
    clip: true
    model: groupedPatientModel
    boundsBehavior: Flickable.StopAtBounds
    delegate: Item {
        width: doctors.width
        height: 54
        Rectangle {
            anchors { fill: parent; leftMargin: 12; rightMargin: 12; topMargin: 2; bottomMargin: 2 }
            radius: 6
            color: area.containsMouse ? ThemeStyle.not_selected_item : "transparent"
        }
        StandardText {
            anchors { left: parent.left; right: count.left; leftMargin: 24; rightMargin: 16; verticalCenter: parent.verticalCenter }
            text: doctorName
            font { pixelSize: 14; weight: Font.Medium }
        }
        StandardText {
            id: count
            anchors { right: arrow.left; rightMargin: 8; verticalCenter: parent.verticalCenter }
            text: filteredPatientCount + " " + (filteredPatientCount === 1 ? qsTr("patient") : qsTr("patients"))
            color: ThemeStyle.alt_text_color
        }
        Icon {
            id: arrow
            anchors { right: parent.right; rightMargin: 20; verticalCenter: parent.verticalCenter }
            name: "next"
            size: 18
            color: ThemeStyle.alt_text_color
        }
        MouseArea {
            id: area
            anchors.fill: parent
            hoverEnabled: true
            cursorShape: Qt.PointingHandCursor
            onClicked: handler.selectFirstFromDoctor(doctorUuid)
        }
    }
    StandardText {
        anchors { horizontalCenter: parent.horizontalCenter; top: parent.top; topMargin: 48 }
        visible: doctors.count === 0
        text: qsTr("No doctor matches the search.")
        color: ThemeStyle.alt_text_color
    }
    StandardScrollBar { parent: doctors.parent; list: doctors; visible: doctors.visible && doctors.visibleArea.heightRatio < 1 }
}
