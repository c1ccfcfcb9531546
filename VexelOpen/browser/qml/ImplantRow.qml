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
            Column {
                id: cell
                width: index === 0 ? 56 : (line.width - 68) / 2
                anchors.verticalCenter: parent.verticalCenter
                Repeater {
                    model: modelData.split("\n")  // each line is cut short by itself
                    StandardText {
                        width: cell.width - 8
                        text: modelData
                        font.pixelSize: 12
                        color: line.isHeader ? ThemeStyle.alt_text_color : ThemeStyle.text_color
                    }
                }
            }
        }
    }
}
