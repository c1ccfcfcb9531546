import QtQuick 2.15

// A month in which the user marks the first and the last day of a range.
Column {
    id: picker
    property var start: null  // midnight here, as all days below
    property var end: null
    property var month: firstOf(new Date())
    signal applied(var start, var end)
    signal cleared

    spacing: 6

    function firstOf(day) { return new Date(day.getFullYear(), day.getMonth(), 1) }
    function show(first, last) {
        start = first
        end = last
        month = firstOf(last || new Date())
    }
    function mark(day) {
        if (!start || end) {
            start = day
            end = null
        } else if (day < start) {
            end = start
            start = day
        } else {
            end = day
        }
    }
    function turn(months) { month = new Date(month.getFullYear(), month.getMonth() + months, 1) }

    Item {
        width: days.width
        height: 32
        StandardButton { objectName: "previousMonth"; icon: "prev"; onClicked: picker.turn(-1) }
        StandardText {
            anchors.centerIn: parent
            text: Qt.locale().standaloneMonthName(picker.month.getMonth()) + " " + picker.month.getFullYear()
            font.weight: Font.Medium
        }
        StandardButton { objectName: "nextMonth"; icon: "next"; anchors.right: parent.right; onClicked: picker.turn(1) }
    }
    Grid {
        id: days
        readonly property int firstWeekday: Qt.locale().firstDayOfWeek % 7
        // Days of the month before that fill its first week.
        readonly property int before: (picker.month.getDay() - firstWeekday + 7) % 7
        columns: 7

        Repeater {
            model: 7
            StandardText {
                width: 36
                height: 24
                horizontalAlignment: Text.AlignHCenter
                text: Qt.locale().standaloneDayName((days.firstWeekday + index) % 7, Locale.ShortFormat)
                font.pixelSize: 11
                color: ThemeStyle.alt_text_color
            }
        }
        Repeater {
            model: 42
            Rectangle {
                readonly property date day: new Date(picker.month.getFullYear(), picker.month.getMonth(), index - days.before + 1)
                readonly property bool isEnd: [picker.start, picker.end].some(end => end && end.getTime() === day.getTime())
                readonly property bool isBetween: !!picker.start && !!picker.end && day > picker.start && day < picker.end
                width: 36
                height: 30
                radius: isBetween ? 0 : 4
                color: isEnd ? ThemeStyle.selected_item : isBetween || area.containsMouse ? ThemeStyle.inactive_tabs : "transparent"
                StandardText {
                    anchors.centerIn: parent
                    text: parent.day.getDate()
                    color: parent.isEnd || parent.day.getMonth() === picker.month.getMonth() ? ThemeStyle.text_color : ThemeStyle.disabled_color
                }
                MouseArea {
                    id: area
                    anchors.fill: parent
                    hoverEnabled: true
                    onClicked: picker.mark(parent.day)
                }
            }
        }
    }
    StandardText {
        width: days.width
        height: 22
        horizontalAlignment: Text.AlignHCenter
        color: ThemeStyle.alt_text_color
        text: picker.start ? Qt.formatDate(picker.start, "dd/MM/yyyy") + " – " + (picker.end ? Qt.formatDate(picker.end, "dd/MM/yyyy") : "…")
                           : qsTr("Choose the first and the last day.")
    }
    Row {
        spacing: 8
        anchors.right: parent.right
        StandardButton { text: qsTr("Clear"); enabled: !!picker.start; onClicked: picker.cleared() }
        StandardButton {
            objectName: "applyDates"
            primary: true
            text: qsTr("Apply")
            enabled: !!picker.start
            onClicked: picker.applied(picker.start, picker.end || picker.start)
        }
    }
}
