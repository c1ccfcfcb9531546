import QtQuick 2.15

// A Dropdown that is made when it is opened for the first time: lists have many of them.
Loader {
    active: false

    function open(button) {
        active = true
        item.open(button)
    }
}
