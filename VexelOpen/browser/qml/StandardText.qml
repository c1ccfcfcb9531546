import QtQuick 2.15

Text {
    color: ThemeStyle.text_color
    font.family: "Roboto"
    font.pixelSize: 13
    elide: Text.ElideRight
    horizontalAlignment: Text.AlignLeft  // also for names written from right to left
    verticalAlignment: Text.AlignVCenter
}
