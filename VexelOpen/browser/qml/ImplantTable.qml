import QtQuick 2.15

// The planned implants with their abutments, one tooth a row.
ListView {
    id: table
    property var implants

    clip: true
    model: implants
    boundsBehavior: Flickable.StopAtBounds
    headerPositioning: ListView.OverlayHeader
    header: ImplantRow { z: 2; isHeader: true; texts: [qsTr("Tooth"), qsTr("Implant"), qsTr("Abutment")] }
    delegate: ImplantRow {
        texts: [modelData.tooth,
                part(modelData.implantManufacturer, modelData.implantName, modelData.implantSize, modelData.implantSellingCode),
                part(modelData.abutmentManufacturer, modelData.abutmentName, modelData.abutmentSize, modelData.abutmentSellingCode)]
        function part(maker, name, size, code) {
            return [[maker, name].filter(text => text).join("  "), size + (code ? " (" + code + ")" : "")].filter(line => line).join("\n")
        }
    }
    StandardScrollBar { parent: table.parent; list: table; visible: table.visible && table.visibleArea.heightRatio < 1 }
}
