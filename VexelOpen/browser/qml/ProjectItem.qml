import QtQuick 2.15

// One planning project: its picture, how far it has come, the planned implants.
Rectangle {
    id: card
    readonly property var project: projectObject
    property bool showsImplants: false

    height: Math.max(232, facts.height + 74)
    radius: 6
    color: ThemeStyle.not_selected_item

    MouseArea {
        anchors.fill: parent
        onDoubleClicked: projectHandler.openProject(card.project.studyId, card.project.name)
    }
    Rectangle {
        id: picture
        anchors { left: parent.left; top: parent.top; bottom: parent.bottom; margins: 12 }
        width: Math.min(277, Math.round(card.width * 0.4))
        color: "black"
        Image {
            id: preview
            anchors.fill: parent
            fillMode: Image.PreserveAspectFit
            asynchronous: true
            sourceSize: Qt.size(554, 416)
            source: card.project.imageUrl
        }
        Icon {
            anchors.centerIn: parent
            visible: preview.status !== Image.Ready
            name: "tooth"
            size: 56
            color: ThemeStyle.inactive_tabs
        }
        Rectangle {
            anchors { right: parent.right; bottom: parent.bottom; margins: 6 }
            visible: update.status === Image.Ready
            width: Math.round(parent.width * 0.45)
            height: Math.round(width * 0.75) + 22
            color: "black"
            border { width: 1; color: ThemeStyle.icon_fore_color }
            Image {
                id: update
                anchors { fill: parent; margins: 2; bottomMargin: 22 }
                fillMode: Image.PreserveAspectFit
                asynchronous: true
                sourceSize: Qt.size(280, 210)
                source: card.project.updateImageUrl
            }
            StandardText {
                anchors { horizontalCenter: parent.horizontalCenter; bottom: parent.bottom; bottomMargin: 3 }
                text: qsTr("In the cloud")
                font.pixelSize: 11
                color: "white"
            }
        }
    }

    Icon {
        anchors { right: parent.right; top: parent.top; margins: 14 }
        visible: name !== ""
        name: card.project.uiState.localCloudProjectIconVisible ? "ik_localCloud_03" : card.project.uiState.cloudProjectIconVisible ? "ik_cloud" : ""
        size: 20
    }
    Column {
        id: facts
        anchors { left: picture.right; right: parent.right; top: parent.top; leftMargin: 20; rightMargin: 16; topMargin: 14 }
        spacing: 5
        StandardText {
            width: parent.width
            text: card.project.name + (card.project.isOrdered ? " (" + qsTr("as ordered") + ")" : "")
            font { pixelSize: 16; weight: Font.Medium }
        }
        Repeater {
            model: card.showsImplants ? [] : [
                [qsTr("Project step"), card.project.latestProjectType],
                [qsTr("Date"), Qt.formatDateTime(card.project.lastModifiedDateTime, "dd/MM/yyyy")],
                [qsTr("Time"), Qt.formatDateTime(card.project.lastModifiedDateTime, "hh:mm:ss")],
                [qsTr("Version"), card.project.createdWithVersion],
                [qsTr("Format"), card.project.qv6Project ? "Quvero Web" : "Quvero 5"],
                [qsTr("Implants"), card.project.implantList.map(implant => implant.tooth).join(", ")],
                [qsTr("Changed by"), card.project.lastModifiedBy],
                [qsTr("Cloud"), card.project.cloudText],
                [qsTr("Order"), card.project.orderText, card.project.statusColor],
                [qsTr("Shipping"), Qt.formatDate(card.project.shippingDate, "dd/MM/yyyy")],
                [qsTr("Made by"), card.project.productionCenterName]
            ].filter(fact => fact[1])
            Row {
                StandardText { width: 96; text: modelData[0]; color: ThemeStyle.alt_text_color }
                Rectangle {
                    id: mark
                    anchors.verticalCenter: parent.verticalCenter
                    visible: !!modelData[2]
                    width: 10
                    height: 10
                    radius: 5
                    color: modelData[2] || "transparent"
                }
                StandardText {
                    width: facts.width - 96 - (mark.visible ? 16 : 0)
                    leftPadding: mark.visible ? 6 : 0
                    text: modelData[1]
                }
            }
        }
        ImplantTable {
            width: parent.width
            height: 132
            visible: card.showsImplants
            implants: card.project.implantList
        }
    }
    Row {
        anchors { left: picture.right; bottom: parent.bottom; leftMargin: 20; bottomMargin: 12 }
        spacing: 8
        StandardButton {
            primary: true
            visible: card.project.uiState.openButtonVisible
            icon: "TB_38"
            text: qsTr("Open")
            onClicked: projectHandler.openProject(card.project.studyId, card.project.name)
        }
        StandardButton {
            objectName: "downloadButton"
            readonly property bool updates: card.project.uiState.updateButtonVisible
            primary: !card.project.uiState.openButtonVisible
            visible: handler.isOnline && !transfer.isRunning && (updates || card.project.uiState.downloadButtonVisible)
            icon: "ik_update1"
            text: updates ? qsTr("Update") : qsTr("Download")
            onClicked: projectHandler.downloadProject(card.project.studyId, card.project.name)
        }
        StandardButton {
            objectName: "uploadButton"
            visible: handler.isOnline && !transfer.isRunning && card.project.uiState.uploadButtonVisible
            icon: "ik_up"
            text: qsTr("Upload")
            onClicked: projectHandler.uploadProject(card.project.studyId, card.project.name)
        }
        StandardButton {
            objectName: "shareButton"
            visible: handler.isOnline && !transfer.isRunning && card.project.uiState.shareButtonVisible && !card.project.isOrdered
            icon: "ik_zazAdaz"
            text: qsTr("Share")
            onClicked: projectHandler.shareProject(card.project.studyId, card.project.name)
        }
        StandardButton {
            objectName: "orderChatButton"
            visible: handler.isOnline && card.project.isOrdered && card.project.studyId !== plManager.selectedStudyId
            text: qsTr("Chat")
            badge: card.project.studyMessages
            onClicked: studyHandler.openChat(card.project.studyId)
        }
        TransferButton {
            id: transfer
            studyId: card.project.studyId
            name: card.project.name
        }
        StandardButton {
            objectName: "implantsButton"
            visible: card.project.implantList.length > 0
            primary: card.showsImplants
            icon: "ik_implant"
            text: qsTr("Implants")
            onClicked: card.showsImplants = !card.showsImplants
        }
        StandardButton {
            id: extra
            visible: card.project.uiState.extraMenuButtonVisible
            text: qsTr("Extra")
            trailingIcon: "arrow_down"
            onClicked: extraMenu.open(extra)
        }
        StandardButton {
            visible: card.project.uiState.deleteButtonVisible && !plManager.isCdMode && !card.project.isOrdered
            icon: "TB_19"
            text: qsTr("Delete")
            onClicked: projectHandler.deleteProject(card.project.studyId, card.project.name)
        }
    }

    MenuLoader {
        id: extraMenu
        sourceComponent: Dropdown {
            id: menu
            MenuEntry {
                menu: menu
                visible: card.project.uiState.openButtonVisible
                icon: "zip3"
                text: qsTr("Export ZIP")
                onTaken: projectHandler.exportProject(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: card.project.uiState.openButtonVisible
                icon: "ik_open"
                text: qsTr("Locate project folder")
                onTaken: projectHandler.locateProjectFolder(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.uiState.transferOwnershipButtonVisible
                icon: "user"
                text: qsTr("Transfer ownership")
                onTaken: projectHandler.transferOwnership(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.uiState.shareAsProOwnershipButtonVisible
                icon: card.project.uiState.shareAsProButtonChecked ? "TB_18_a" : ""
                text: qsTr("Enable PRO editing")
                onTaken: projectHandler.shareAsPro(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.uiState.openButtonVisible
                icon: "ik_zazAdaz"
                text: qsTr("Share with third party")
                onTaken: projectHandler.shareWithThirdParty(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.uiState.openButtonVisible
                icon: "ik_zazAdaz"
                text: qsTr("Send Project to ZazAdaz")
                onTaken: projectHandler.sendToZazadaz(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.orderText !== ""
                icon: "ik_zazAdaz"
                text: qsTr("Open in Zazadaz")
                onTaken: projectHandler.openInZazadaz(card.project.studyId, card.project.name)
            }
            MenuEntry {
                menu: menu
                visible: handler.isOnline && card.project.isRevised
                icon: "TB_18_a"
                text: qsTr("Accept revision")
                onTaken: projectHandler.acceptRevision(card.project.studyId, card.project.name)
            }
        }
    }
}
