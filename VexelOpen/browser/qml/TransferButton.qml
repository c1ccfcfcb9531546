import QtQuick 2.15

// Tells how far a transfer of this name is, and cancels it. Without one there is nothing to see.
StandardButton {
    id: button
    property string studyId
    property string name
    property real progress: transfers.progressOf(studyId, name)
    readonly property bool isRunning: progress >= 0

    objectName: "cancelTransferButton"
    visible: isRunning
    text: qsTr("Cancel") + " (" + Math.round(100 * progress) + " %)"
    onClicked: transfers.Cancel(studyId, name)
    Connections {
        target: transfers
        function onChanged(study, name) {
            if (study === button.studyId && name === button.name) button.progress = transfers.progressOf(study, name)
        }
    }
}
