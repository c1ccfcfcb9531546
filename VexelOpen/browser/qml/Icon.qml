import QtQuick 2.15

Image {
    property string name
    property color color: ThemeStyle.opener_action_icon_color
    property int size: 20

    width: size
    height: size
    sourceSize: Qt.size(size * screenScale, size * screenScale)
    source: name ? "image://icon/" + name + "/" + String(color).slice(1) : ""
}
