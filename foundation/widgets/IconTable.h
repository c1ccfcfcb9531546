#pragma once

#include <QByteArray>
#include <QSize>
#include <QString>

/// How one of the program's pictures is made: a glyph of the icon font or a small drawing.
struct IconEntry {
    uint glyph = 0;
    QByteArray drawing;  ///< SVG elements, white, in a box of the natural size
    QSize size{32, 32};
    bool mirrored = false;  ///< left and right
    bool flipped = false;   ///< top and bottom
};

/// The entry of Resources/icons.txt for a path or plain name. Only the base name counts; endings for
/// the size and for the pressed, hovered and disabled variant may be missing in the table. Null when
/// there is none.
const IconEntry* FindIcon(const QString& nameOrPath);
