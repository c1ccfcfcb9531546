import QtQuick 2.15

Rectangle {
    color: ThemeStyle.black_color

    // Lengths are those of an ordinary screen.
    Item {
        objectName: "page"
        width: parent.width / screenScale
        height: parent.height / screenScale
        scale: screenScale
        transformOrigin: Item.TopLeft

        PatientOverview {
            anchors.fill: parent
            visible: !handler.isEmpty
        }
        Welcome {
            anchors.centerIn: parent
            visible: handler.isEmpty
        }
    }
}
