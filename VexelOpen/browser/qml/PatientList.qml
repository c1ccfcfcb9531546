import QtQuick 2.15

// The left side: search, column heads and the studies.
Item {
    id: panel
    readonly property var marking: plManager.sortFilterModel
    readonly property bool isPicking: !handler.oneDocOnly && plManager.selectedDoctorId === ""
    // Doctors and patients are searched apart.
    readonly property var searched: isPicking ? groupedPatientModel : marking
    readonly property int birthWidth: 100
    readonly property int changedWidth: 108
    readonly property int stepWidth: width < 520 ? 0 : 108

    onIsPickingChanged: if (!isPicking) studies.forceActiveFocus()

    Item {
        id: head
        anchors { left: parent.left; right: parent.right; top: parent.top; margins: 16 }
        height: 34
        StandardText {
            id: title
            text: plManager.isCdMode ? qsTr("Patient") : handler.oneDocOnly ? qsTr("Patients") : qsTr("Doctors")
            font.pixelSize: 20
            anchors.verticalCenter: parent.verticalCenter
        }
        StandardButton {
            id: add
            objectName: "addPatientButton"
            anchors { left: title.right; leftMargin: 12 }
            height: 34
            visible: !plManager.isCdMode
            enabled: !panel.marking.multiSelectActive
            icon: "TB_16"
            onClicked: handler.oneDocOnly ? studyHandler.addPatient() : studyHandler.addDoctor()
        }
        SearchField {
            visible: !plManager.isCdMode
            placeholder: panel.isPicking ? qsTr("Search Doctors...") : qsTr("Search Patients...")
            anchors { left: add.right; right: filters.left; leftMargin: 8; rightMargin: 8 }
            readonly property var searched: panel.searched
            onSearchedChanged: text = searched.filterString
            onTextChanged: {
                searched.filterString = text
                studies.positionViewAtBeginning()
            }
        }
        StandardButton {
            id: filters
            objectName: "filtersButton"
            anchors { right: several.left; rightMargin: 8 }
            height: 34
            visible: !plManager.isCdMode
            enabled: !panel.marking.multiSelectActive
            primary: panel.marking.filtersActive
            icon: "filter"
            text: panel.width < 640 ? "" : qsTr("Filters")
            onClicked: filterMenu.open(filters)
        }
        StandardButton {
            id: several
            objectName: "multipleSelectionButton"
            anchors.right: parent.right
            height: 34
            visible: !plManager.isCdMode
            primary: panel.marking.multiSelectActive
            badge: panel.marking.multiSelectCount
            icon: "checkbox_icon"
            text: panel.width < 520 ? "" : qsTr("Multiple Selection")
            onClicked: panel.marking.toggleMultiSelect()
        }
        MenuLoader {
            id: filterMenu
            sourceComponent: FilterMenu {}
        }
    }

    DoctorHeader {
        id: doctor
        anchors { left: parent.left; right: parent.right; top: head.bottom; leftMargin: 12; rightMargin: 12; topMargin: visible ? 12 : 0 }
        height: visible ? 48 : 0
        visible: !handler.oneDocOnly && !panel.isPicking
    }
    DoctorListView {
        anchors { left: parent.left; right: parent.right; top: head.bottom; bottom: parent.bottom; topMargin: 8; bottomMargin: 8 }
        visible: panel.isPicking
    }

    Row {
        id: columns
        anchors { left: parent.left; right: parent.right; top: doctor.bottom; leftMargin: 24; rightMargin: 20; topMargin: 8 }
        visible: !panel.isPicking
        SortHeaderItem {
            width: parent.width - panel.birthWidth - panel.changedWidth - panel.stepWidth
            text: qsTr("Name")
            role: 259
        }
        SortHeaderItem { width: panel.birthWidth; text: qsTr("Date of birth"); role: 260 }
        SortHeaderItem { width: panel.changedWidth; text: qsTr("Last modified"); role: 258 }
        SortHeaderItem { width: panel.stepWidth; text: qsTr("Project step"); role: 261; visible: width > 0 }
    }

    ListView {
        id: studies
        objectName: "studies"
        anchors { left: parent.left; right: parent.right; top: columns.bottom; bottom: parent.bottom; bottomMargin: 8 }
        visible: !panel.isPicking
        clip: true
        focus: true
        model: patientModel
        boundsBehavior: Flickable.StopAtBounds
        cacheBuffer: 0
        delegate: PatientListItem {
            width: studies.width
            birthWidth: panel.birthWidth
            changedWidth: panel.changedWidth
            stepWidth: panel.stepWidth
        }

        Keys.onUpPressed: move(-1)
        Keys.onDownPressed: move(1)
        Keys.onDeletePressed: remove()
        Keys.onPressed: if (event.key === Qt.Key_Backspace) remove()
        Keys.onEscapePressed: panel.marking.multiSelectActive = false
        Keys.onReturnPressed: studyHandler.openStudy(plManager.selectedStudyId)

        function remove() {
            if (plManager.isCdMode || panel.isPicking) return
            studyHandler.deleteStudies(panel.marking.multiSelectCount > 0 ? panel.marking.selectedStudies
                                                                          : [plManager.selectedStudyId])
        }
        function move(by) {
            if (panel.marking.multiSelectActive) return
            const next = patientModel.getItemIndex(plManager.selectedStudyId) + by
            if (next >= 0 && next < count) handler.studyIdChangedByUser(patientModel.getStudyIdAtIndex(next))
        }
        function showSelected() {
            const row = patientModel.getItemIndex(plManager.selectedStudyId)
            if (row < 0) return
            // The chosen row is higher than the others, which the list only knows when it is there.
            positionViewAtIndex(row, ListView.Contain)
            forceLayout()
            positionViewAtIndex(row, ListView.Contain)
        }
        Component.onCompleted: showSelected()
        Connections {
            target: plManager
            function onSelectedStudyIdChanged() { Qt.callLater(studies.showSelected) }
        }
        // Rows must not outlive their studies, also while the doctors are shown.
        Connections {
            target: handler
            function onCountsChanged() { studies.forceLayout() }
        }
    }
    StandardScrollBar { list: studies; visible: studies.visible && studies.visibleArea.heightRatio < 1 }
    StandardText {
        anchors { horizontalCenter: parent.horizontalCenter; top: columns.bottom; topMargin: 48 }
        visible: studies.visible && studies.count === 0
        text: panel.marking.filtersActive ? qsTr("No patient matches the filters.")
              : panel.marking.filterString ? qsTr("No patient matches the search.") : qsTr("This doctor has no patients yet.")
        color: ThemeStyle.alt_text_color
    }
}
