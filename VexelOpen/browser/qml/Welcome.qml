import QtQuick 2.15

// What an empty list shows.
Column {
    spacing: 16

    Icon {
        name: "import"
        size: 72
        color: ThemeStyle.bottom_border
        anchors.horizontalCenter: parent.horizontalCenter
    }
    StandardText {
        text: qsTr("No patients yet")
        font.pixelSize: 24
        anchors.horizontalCenter: parent.horizontalCenter
    }
    StandardText {
        text: qsTr("Import a folder or a disc with DICOM images, or a few files.\nThe patients and studies in them appear here.")
        color: ThemeStyle.alt_text_color
        horizontalAlignment: Text.AlignHCenter
        lineHeight: 1.4
        anchors.horizontalCenter: parent.horizontalCenter
    }
    Row {
        visible: !plManager.isCdMode
        spacing: 12
        anchors.horizontalCenter: parent.horizontalCenter
        StandardButton {
            objectName: "importFolderButton"
            primary: true
            icon: "ik_open"
            text: qsTr("Import directory")
            onClicked: studyHandler.importPatient("import_directory")
        }
        StandardButton {
            icon: "file"
            text: qsTr("Import file(s)")
            onClicked: studyHandler.importPatient("import_file")
        }
        StandardButton {
            icon: "TB_16"
            text: qsTr("Add patient")
            onClicked: studyHandler.addPatient()
        }
    }
}
