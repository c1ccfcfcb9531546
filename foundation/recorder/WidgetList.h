#pragma once

#include <QByteArray>

namespace replay {

/// The visible windows with their named or labelled widgets and QML items, as one line of JSON: what a
/// script can read and press. `jobs` tells it how many are under way.
QByteArray ListWidgets(int jobs);

}  // namespace replay
