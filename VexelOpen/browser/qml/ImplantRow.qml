import QtQuick 2.15

Rectangle {
    id: line
    property var texts
    property bool isHeader: false

    width: ListView.view ? ListView.view.width : 0
    height: isHeader ? 24 : 40
    color: ThemeStyle.not_selected_item

    Row {
        anchors.fill: parent
        Repeater {
            model: line.texts
            StandardText {
                width: index === 0 ? 56 : (line.width - 68) / 2
                height: parent.height
                text: modelData
                font.pixelSize: 12
                color: line.isHeader ? ThemeStyle.alt_text_color : ThemeStyle.text_color
            }
        }
    }
}
