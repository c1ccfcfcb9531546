import QtQuick 2.15

Item {
    PatientList {
        id: list
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom }
        width: Math.round(parent.width * 0.41)
    }
    Rectangle {
        id: line
        anchors { left: list.right; top: parent.top; bottom: parent.bottom }
        width: 1
        color: ThemeStyle.inactive_tabs
    }
    PatientMain {
        id: details
        anchors { left: line.right; right: parent.right; top: parent.top; bottom: parent.bottom }
        study: plManager.selectedStudyObject
        visible: study !== null
    }
    Column {
        id: several
        readonly property var marking: plManager.sortFilterModel
        anchors.centerIn: details
        spacing: 16
        visible: marking.multiSelectActive
        StandardText {
            text: qsTr("Multi selection enabled, file preview disabled.")
            color: ThemeStyle.alt_text_color
        }
        Row {
            anchors.horizontalCenter: parent.horizontalCenter
            spacing: 8
            StandardButton {
                enabled: several.marking.multiSelectCount > 0
                text: qsTr("Export") + " (" + several.marking.multiSelectCount + ")"
                onClicked: studyHandler.exportStudiesZip(several.marking.selectedStudies)
            }
            StandardButton {
                objectName: "deleteSelectedButton"
                enabled: several.marking.multiSelectCount > 0
                text: qsTr("Delete") + " (" + several.marking.multiSelectCount + ")"
                onClicked: studyHandler.deleteStudies(several.marking.selectedStudies)
            }
        }
    }
}
