import QtQuick 2.15

// One image series: a look through its slices and what the slice's header says.
Rectangle {
    id: card
    readonly property string study: studyId
    property int slice: Math.floor(imageCount / 2)

    height: 292
    radius: 6
    color: ThemeStyle.not_selected_item

    MouseArea {
        anchors.fill: parent
        onDoubleClicked: seriesHandler.openSeries(studyId, seriesId)
        onWheel: if (wheel.x < picture.width) card.slice = Math.max(0, Math.min(imageCount - 1, card.slice - Math.sign(wheel.angleDelta.y)))
                 else wheel.accepted = false
    }
    Rectangle {
        id: picture
        anchors { left: parent.left; top: parent.top; margins: 12 }
        width: 240
        height: 240
        color: "black"
        Image {
            id: preview
            anchors.fill: parent
            fillMode: Image.PreserveAspectFit
            asynchronous: true
            cache: false
            sourceSize: Qt.size(480, 480)
            source: previewUrl + "/" + card.slice
        }
        Icon {
            anchors.centerIn: parent
            visible: preview.status === Image.Error
            name: "panorama"
            size: 56
            color: ThemeStyle.inactive_tabs
        }
    }
    Item {
        id: slider
        anchors { left: picture.left; right: picture.right; top: picture.bottom; topMargin: 6 }
        height: 24
        visible: imageCount > 1
        Rectangle {
            id: groove
            anchors { left: parent.left; right: number.left; rightMargin: 10; verticalCenter: parent.verticalCenter }
            height: 4
            radius: 2
            color: ThemeStyle.inactive_tabs
            Rectangle {
                height: parent.height
                radius: 2
                width: knob.x + 7
                color: ThemeStyle.selected_item
            }
            Rectangle {
                id: knob
                width: 14
                height: 14
                radius: 7
                y: -5
                x: card.slice / Math.max(1, imageCount - 1) * (groove.width - width)
                color: ThemeStyle.text_color
            }
        }
        StandardText {
            id: number
            anchors { right: parent.right; verticalCenter: parent.verticalCenter }
            width: 60
            horizontalAlignment: Text.AlignRight
            text: card.slice + 1 + "/" + imageCount
            font.pixelSize: 12
            color: ThemeStyle.alt_text_color
        }
        MouseArea {
            anchors { fill: groove; margins: -10 }
            preventStealing: true
            onPressed: move(mouse.x)
            onPositionChanged: move(mouse.x)
            function move(x) {
                const part = Math.max(0, Math.min(1, (x - 17) / (groove.width - 14)))
                card.slice = Math.round(part * (imageCount - 1))
            }
        }
    }

    Column {
        anchors { left: picture.right; right: parent.right; top: parent.top; leftMargin: 20; rightMargin: 16; topMargin: 14 }
        spacing: 4
        StandardText {
            width: parent.width
            text: [modality, description].filter(part => part).join(", ")
            font { pixelSize: 16; weight: Font.Medium }
        }
        StandardText {
            text: qsTr("Images:") + " " + imageCount
            color: ThemeStyle.alt_text_color
        }
        StandardText {
            id: facts
            width: parent.width
            height: 176
            verticalAlignment: Text.AlignTop
            elide: Text.ElideNone
            font.pixelSize: 12
            lineHeight: 1.1
            color: ThemeStyle.alt_text_color
            // Once the picture is there, its header is at hand too.
            Connections {
                target: preview
                function onStatusChanged() {
                    if (preview.status === Image.Ready) facts.text = series.getSeriesText(studyId, seriesId, card.slice)
                }
            }
        }
    }
    Row {
        anchors { left: picture.right; bottom: parent.bottom; leftMargin: 20; bottomMargin: 12 }
        spacing: 8
        StandardButton {
            objectName: "openSeriesButton"
            primary: true
            icon: "panorama"
            text: qsTr("Open")
            onClicked: seriesHandler.openSeries(studyId, seriesId)
        }
        StandardButton {
            objectName: "uploadSeriesButton"
            visible: handler.isOnline && !transfer.isRunning
            icon: "ik_up"
            text: qsTr("Upload")
            onClicked: seriesHandler.uploadSeries(studyId, seriesId)
        }
        TransferButton {
            id: transfer
            studyId: card.study
            name: "series_" + seriesId + ".zip"
        }
        StandardButton {
            icon: "ik_open"
            text: qsTr("Locate Series Item")
            onClicked: seriesHandler.locateSeries(studyId, seriesId)
        }
        StandardButton {
            visible: !plManager.isCdMode
            icon: "TB_19"
            text: qsTr("Delete")
            onClicked: seriesHandler.deleteSeries(studyId, seriesId)
        }
    }
}
