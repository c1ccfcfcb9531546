import QtQuick 2.15
import "Dates.js" as Dates

// One study. The chosen one opens up and shows what can be done with it.
Item {
    id: item
    property int birthWidth
    property int changedWidth
    property int stepWidth
    readonly property var study: patientObject
    readonly property var marking: plManager.sortFilterModel
    readonly property bool isMarked: marking.selectedStudies.indexOf(study.studyInstanceUID) >= 0
    readonly property bool isSelected: study.studyInstanceUID === plManager.selectedStudyId

    height: isSelected ? 100 : 54

    Rectangle {
        anchors { fill: parent; leftMargin: 12; rightMargin: 12; topMargin: 2; bottomMargin: 2 }
        radius: 6
        color: item.isSelected || item.isMarked ? ThemeStyle.inactive_tabs : area.containsMouse ? ThemeStyle.not_selected_item : "transparent"
        Rectangle {
            width: 3
            height: parent.height - 12
            y: 6
            radius: 1.5
            color: ThemeStyle.icon_fore_color
            visible: item.isSelected || item.isMarked
        }
    }
    MouseArea {
        id: area
        anchors.fill: parent
        hoverEnabled: true
        onClicked: {
            item.ListView.view.forceActiveFocus()
            if (mouse.modifiers & Qt.ControlModifier) item.marking.multiSelectActive = true
            if (item.marking.multiSelectActive) item.marking.toggleStudySelection(item.study.studyInstanceUID)
            else handler.studyIdChangedByUser(item.study.studyInstanceUID)
        }
        onDoubleClicked: if (!item.marking.multiSelectActive) studyHandler.openStudy(item.study.studyInstanceUID)
    }

    Row {
        id: facts
        x: 24
        width: parent.width - 44
        height: 54
        Icon {
            anchors.verticalCenter: parent.verticalCenter
            visible: item.study.isInCloud
            name: item.study.isHere ? "ik_localCloud_03" : "ik_cloud"
            size: visible ? 18 : 0
            MouseArea {
                objectName: "studyPageArea"
                anchors.fill: parent
                cursorShape: Qt.PointingHandCursor
                onClicked: studyHandler.openCloudStudy(item.study.studyInstanceUID)
            }
        }
        Column {
            anchors.verticalCenter: parent.verticalCenter
            leftPadding: item.study.isInCloud ? 8 : 0
            width: parent.width - item.birthWidth - item.changedWidth - item.stepWidth - (item.study.isInCloud ? 18 : 0)
            spacing: 2
            StandardText {
                width: parent.width - 10
                text: item.study.patientName
                font { pixelSize: 14; weight: Font.Medium }
            }
            StandardText {
                width: parent.width - 10
                text: item.study.patientId
                visible: text !== ""
                font.pixelSize: 12
                color: ThemeStyle.alt_text_color
            }
        }
        StandardText {
            width: item.birthWidth
            height: parent.height
            text: Dates.text(item.study.patientDob) || qsTr("No date set")
            color: ThemeStyle.alt_text_color
        }
        StandardText {
            width: item.changedWidth
            height: parent.height
            text: Qt.formatDate(item.study.lastModified, "dd/MM/yyyy")
            color: ThemeStyle.alt_text_color
        }
        StandardText {
            width: item.stepWidth
            height: parent.height
            text: item.study.studyStatus
            color: ThemeStyle.alt_text_color
        }
    }

    Row {
        visible: item.isSelected
        anchors { left: parent.left; leftMargin: 24; top: facts.bottom }
        spacing: 8
        StandardButton {
            visible: !plManager.isCdMode && item.study.isHere
            text: qsTr("Import/Create")
            onClicked: studyHandler.addObject(item.study.studyInstanceUID)
        }
        StandardButton {
            id: tools
            objectName: "studyToolsButton"
            visible: item.study.isHere
            text: qsTr("Tools")
            trailingIcon: "arrow_down"
            onClicked: toolsMenu.open(tools)
        }
        StandardButton {
            objectName: "deleteStudyButton"
            visible: !plManager.isCdMode
            text: qsTr("Delete")
            onClicked: studyHandler.deleteStudies([item.study.studyInstanceUID])
        }
        StandardButton {
            objectName: "chatButton"
            visible: handler.isOnline && item.study.isInCloud
            primary: item.study.unreadMessages > 0
            text: qsTr("Chat") + (primary ? " (" + item.study.unreadMessages + ")" : "")
            onClicked: studyHandler.openChat(item.study.studyInstanceUID)
        }
        TransferButton { studyId: item.study.studyInstanceUID }
    }

    MenuLoader {
        id: toolsMenu
        sourceComponent: Dropdown {
            id: menu
            readonly property string id: study.studyInstanceUID
            MenuEntry {
                menu: menu
                visible: !plManager.isCdMode
                icon: "ik_26_04"
                text: qsTr("Edit")
                onTaken: studyHandler.editStudy(menu.id)
            }
            MenuEntry { menu: menu; icon: "ik_open"; text: qsTr("Locate Patient Folder"); onTaken: studyHandler.locateStudy(menu.id) }
            MenuEntry { menu: menu; icon: "zip3"; text: qsTr("Export ZIP"); onTaken: studyHandler.exportStudiesZip([menu.id]) }
            MenuEntry {
                menu: menu
                visible: !plManager.isCdMode
                icon: "ik_copyToFolder"
                text: qsTr("Copy to folder")
                onTaken: studyHandler.copyStudyToFolder(menu.id)
            }
            MenuEntry {
                menu: menu
                visible: !plManager.isCdMode
                icon: "ik_burnDisc"
                text: qsTr("Burn disc")
                onTaken: studyHandler.burnStudyToCd(menu.id)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline
                icon: "ik_up"
                text: qsTr("Upload")
                onTaken: studyHandler.uploadStudy(menu.id)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline
                icon: "ik_zazAdaz"
                text: qsTr("Share patient")
                onTaken: studyHandler.shareStudy(menu.id)
            }
        }
    }
}
