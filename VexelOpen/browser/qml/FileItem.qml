import QtQuick 2.15

// A mesh, picture or document of the study.
Rectangle {
    id: card
    readonly property var file: fileObject
    readonly property bool isIcon: String(file.previewUrl).startsWith("image://icon")

    radius: 6
    color: area.containsMouse ? ThemeStyle.inactive_tabs : ThemeStyle.not_selected_item

    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        onDoubleClicked: if (card.file.isHere) fileHandler.openFile(card.file.studyId, card.file.filename)
    }
    Image {
        id: preview
        anchors { left: parent.left; right: parent.right; top: parent.top; bottom: name.top; margins: 10 }
        fillMode: card.isIcon ? Image.Pad : Image.PreserveAspectFit
        asynchronous: !card.isIcon
        sourceSize: card.isIcon ? Qt.size(56, 56) : Qt.size(400, 400)
        source: card.isIcon ? card.file.previewUrl + "/" + String(ThemeStyle.scrollbar_color).slice(1) : card.file.previewUrl
    }
    Icon {
        anchors.centerIn: preview
        visible: preview.status === Image.Error
        name: "TB_38"
        size: 56
        color: ThemeStyle.scrollbar_color
    }
    StandardText {
        id: name
        anchors { left: parent.left; right: parent.right; bottom: buttons.top; leftMargin: 12; rightMargin: 12; bottomMargin: 8 }
        horizontalAlignment: Text.AlignHCenter
        text: card.file.filename
        wrapMode: Text.Wrap
        maximumLineCount: 2
    }
    Row {
        id: buttons
        anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 10 }
        spacing: 6
        StandardButton {
            visible: card.file.isHere
            text: qsTr("Open")
            onClicked: fileHandler.openFile(card.file.studyId, card.file.filename)
        }
        StandardButton {
            objectName: "downloadFileButton"
            visible: handler.isOnline && !transfer.isRunning && !card.file.isHere
            text: qsTr("Download")
            onClicked: fileHandler.downloadFile(card.file.studyId, card.file.filename)
        }
        StandardButton {
            objectName: "uploadFileButton"
            visible: handler.isOnline && !transfer.isRunning && !card.file.isInCloud
            icon: "ik_up"
            onClicked: fileHandler.uploadFile(card.file.studyId, card.file.filename)
        }
        TransferButton {
            id: transfer
            studyId: card.file.studyId
            name: card.file.filename
        }
        StandardButton {
            visible: card.file.isHere
            icon: "ik_open"
            onClicked: fileHandler.locateFile(card.file.studyId, card.file.filename)
        }
        StandardButton {
            objectName: "deleteFileButton"
            visible: !plManager.isCdMode && (card.file.isHere || handler.isOnline)
            icon: "TB_19"
            onClicked: fileHandler.deleteFile(card.file.studyId, card.file.filename)
        }
    }
}
