import QtQuick 2.15

Text {
    color: ThemeStyle.text_color
    font.family: "Roboto"
    font.pixelSize: 13
    elide: Text.ElideRight
    verticalAlignment: Text.AlignVCenter
}
