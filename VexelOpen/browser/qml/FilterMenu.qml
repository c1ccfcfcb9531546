import QtQuick 2.15
import "Dates.js" as Dates

// What narrows the list of patients, besides the search.
Dropdown {
    id: menu
    readonly property var filter: plManager.sortFilterModel

    onVisibleChanged: if (visible) calendar.show(Dates.local(filter.filterStartDate), Dates.local(filter.filterEndDate))

    MenuEntry {
        menu: menu
        width: calendar.width
        visible: !handler.oneDocOnly
        icon: groupedPatientModel.sortDoctors ? "checkboxWhite-on" : "checkboxWhite-off"
        text: qsTr("Sort doctors by name")
        onTaken: groupedPatientModel.sortDoctors = !groupedPatientModel.sortDoctors
    }
    StandardText {
        height: 30
        leftPadding: 6
        text: qsTr("Date (last modified)")
        font.weight: Font.Medium
    }
    CalendarRangePicker {
        id: calendar
        onApplied: {
            menu.filter.setFilterDateRange(start, end)
            menu.close()
        }
        onCleared: {
            menu.filter.clearFilterDateRange()
            show(null, null)
        }
    }
    Item { width: 1; height: 6 }
    MenuEntry {
        menu: menu
        width: calendar.width
        icon: "cancel"
        text: qsTr("Remove Filters")
        enabled: menu.filter.filtersActive
        opacity: enabled ? 1 : 0.4
        onTaken: menu.filter.clearFilters()
    }
}
