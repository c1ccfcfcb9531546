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
        anchors { left: line.right; right: parent.right; top: parent.top; bottom: parent.bottom }
        study: plManager.selectedStudyObject
        visible: study !== null
    }
}
