import QtQuick 2.15

Rectangle {
    color: ThemeStyle.black_color

    PatientOverview {
        anchors.fill: parent
        visible: handler.patientCount > 0
    }
    Welcome {
        anchors.centerIn: parent
        visible: handler.patientCount === 0
    }
}
