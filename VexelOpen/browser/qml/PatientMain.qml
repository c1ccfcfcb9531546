import QtQuick 2.15
import "Dates.js" as Dates

// The right side: who the patient is and what the study holds.
Item {
    id: panel
    property var study

    // Opens what there is: plans first, else the images.
    function chooseTab() {
        if (handler.projectCount > 0) plManager.patientListTabIndex = 0
        else if (handler.seriesCount > 0) plManager.patientListTabIndex = 1
        else if (handler.stlCount > 0) plManager.patientListTabIndex = 2
    }
    Component.onCompleted: chooseTab()
    Connections {
        target: plManager
        function onSelectedStudyIdChanged() { panel.chooseTab() }
    }

    Column {
        id: head
        anchors { left: parent.left; right: parent.right; top: parent.top; leftMargin: 24; rightMargin: 24; topMargin: 14 }
        spacing: 6
        StandardText {
            width: parent.width
            text: panel.study ? panel.study.patientName : ""
            font.pixelSize: 22
        }
        Flow {
            id: facts
            width: parent.width
            spacing: 6
            Repeater {
                model: panel.study ? [
                    [qsTr("ID"), panel.study.patientId],
                    [qsTr("Date of birth"), Dates.text(panel.study.patientDob)],
                    [qsTr("Study date"), Dates.text(panel.study.studyDate)],
                    [qsTr("Modality"), panel.study.modalities],
                    [qsTr("Doctor"), panel.study.doctorName]
                ].filter(fact => fact[1]) : []
                Row {
                    spacing: 6
                    StandardText { id: label; text: modelData[0]; color: ThemeStyle.alt_text_color }
                    StandardText { text: modelData[1]; rightPadding: 18; width: Math.min(implicitWidth, facts.width - label.width - 6) }
                }
            }
        }
    }

    Row {
        id: tabs
        anchors { left: parent.left; leftMargin: 12; top: head.bottom; topMargin: 8 }
        TabButton { index: 0; text: qsTr("Projects"); count: handler.projectCount }
        TabButton { index: 1; text: qsTr("DICOM Images"); count: handler.seriesCount; visible: count > 0 }
        TabButton { index: 2; text: qsTr("3D Objects"); count: handler.stlCount }
        TabButton { index: 3; text: qsTr("Pictures"); count: handler.imageCount }
        TabButton { index: 4; text: qsTr("Document"); count: handler.documentCount }
    }
    Rectangle {
        id: line
        anchors { left: parent.left; right: parent.right; top: tabs.bottom }
        height: 1
        color: ThemeStyle.inactive_tabs
    }

    CardList {
        id: projects
        anchors { left: parent.left; right: parent.right; top: line.bottom; bottom: parent.bottom; leftMargin: 24; rightMargin: 24 }
        visible: plManager.patientListTabIndex === 0
        model: orderProjectModel
        Connections {
            target: handler
            function onProjectShown(index) { Qt.callLater(() => projects.positionViewAtIndex(index, ListView.Contain)) }
        }
        delegate: ProjectItem { width: projects.width }
    }
    CardList {
        id: images
        anchors.fill: projects
        visible: plManager.patientListTabIndex === 1
        model: seriesModel
        delegate: SeriesItem { width: images.width }
    }
    GridView {
        id: files
        anchors { left: parent.left; right: parent.right; top: line.bottom; bottom: parent.bottom; leftMargin: 24; rightMargin: 12; topMargin: 16 }
        visible: plManager.patientListTabIndex > 1
        clip: true
        cellWidth: Math.floor(width / Math.max(2, Math.floor(width / 230)))
        cellHeight: 220
        boundsBehavior: Flickable.StopAtBounds
        model: [null, null, stlModel, imagesModel, documentModel][plManager.patientListTabIndex]
        delegate: FileItem { width: files.cellWidth - 12; height: files.cellHeight - 12 }
        Connections {
            target: handler
            function onCountsChanged() { files.forceLayout() }
        }
    }
    StandardScrollBar { list: files; visible: files.visible && files.visibleArea.heightRatio < 1 }

    StandardText {
        anchors { horizontalCenter: parent.horizontalCenter; top: line.bottom; topMargin: 72 }
        visible: [projects, images, files, files, files][plManager.patientListTabIndex].count === 0
        color: ThemeStyle.alt_text_color
        text: [handler.seriesCount > 0 ? qsTr("No project yet. Open the images to begin one.")
                                       : qsTr("Nothing here yet. Import images, scans or projects of this patient."), "", qsTr("No 3D objects."), qsTr("No pictures."),
               qsTr("No documents.")][plManager.patientListTabIndex]
    }
}
