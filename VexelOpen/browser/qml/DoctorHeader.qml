import QtQuick 2.15

// Whose patients are listed. A press on the name goes back to the doctors.
Rectangle {
    id: header
    readonly property string doctor: plManager.selectedDoctorId
    readonly property bool isNarrow: width < 480
    readonly property bool isDoctor: !/^{0{8}-/.test(doctor)  // or those without one

    radius: 6
    color: ThemeStyle.not_selected_item

    Icon {
        id: arrow
        anchors { left: parent.left; leftMargin: 8; verticalCenter: parent.verticalCenter }
        name: "prev"
        color: area.containsMouse ? ThemeStyle.icon_fore_color : ThemeStyle.alt_text_color
    }
    StandardText {
        anchors { left: arrow.right; right: buttons.left; leftMargin: 8; rightMargin: 8; verticalCenter: parent.verticalCenter }
        text: header.doctor && groupedPatientModel.getDoctorName(header.doctor)
        font { pixelSize: 15; weight: Font.Medium }
    }
    MouseArea {
        id: area
        objectName: "doctorHeader"
        anchors { left: parent.left; right: buttons.left; top: parent.top; bottom: parent.bottom }
        hoverEnabled: true
        cursorShape: Qt.PointingHandCursor
        onClicked: handler.selectFirstFromDoctor("")
    }
    Row {
        id: buttons
        anchors { right: parent.right; rightMargin: 8; verticalCenter: parent.verticalCenter }
        spacing: 8
        enabled: !plManager.sortFilterModel.multiSelectActive
        visible: header.isDoctor && !plManager.isCdMode
        StandardButton {
            objectName: "addStudyToDoctorButton"
            icon: header.isNarrow ? "TB_16" : ""
            text: header.isNarrow ? "" : qsTr("Add new patient")
            onClicked: studyHandler.addStudyToDoctor(header.doctor)
        }
        StandardButton {
            objectName: "deleteDoctorButton"
            icon: header.isNarrow ? "TB_19" : ""
            text: header.isNarrow ? "" : qsTr("Delete doctor")
            onClicked: studyHandler.deleteDoctor(header.doctor)
        }
    }
}
