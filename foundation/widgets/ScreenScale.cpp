/*
 * Converts lengths from the design size to the primary screen, each axis by its own factor, and
 * applies the same conversion to declarations in style sheets. The screen is read anew at each
 * call, so a later change of resolution affects later results but not earlier ones.
 */
#include "foundation/widgets/ScreenScale.h"

#include <QGuiApplication>
#include <QRegularExpression>
#include <QScreen>

#include "foundation/settings/adjustment.h"

namespace {

bool IsAdjusting() {
    return doAdjustments && *doAdjustments != 0 && QGuiApplication::primaryScreen();
}
QSize Screen() {
    return QGuiApplication::primaryScreen()->geometry().size();
}

int Scaled(int pixels, const QString& property) {
    static const QStringList along = {"width",        "max-width",     "min-width",
                                      "margin-right", "margin-bottom", "margin-left"};
    static const QStringList up = {"height", "max-height", "min-height", "font-size", "margin-top", "border-radius"};
    if (along.contains(property)) return adjustWidth(pixels);
    if (up.contains(property)) return adjustHeight(pixels);
    // A property in neither list keeps its number.
    return pixels;
}

}  // namespace

int adjustWidth(int width) {
    // On a screen 2560 wide, 100 becomes 133.
    return IsAdjusting() ? qRound(Screen().width() * (width / 1920.0)) : width;
}
int adjustHeight(int height) {
    return IsAdjusting() ? qRound(Screen().height() * (height / 1080.0)) : height;
}
QSize adjustSz(QSize size) {
    // A square may not stay one: on 1920 x 1200, 14 x 14 becomes 14 x 16.
    return {adjustWidth(size.width()), adjustHeight(size.height())};
}

void replacement(QString& styleSheet, const QString& pattern, const QString& property) {
    // The matches come from a copy, since the text changes during the loop.
    const QString before = styleSheet;
    for (auto matches = QRegularExpression(pattern).globalMatch(before); matches.hasNext();) {
        const auto match = matches.next();
        bool isNumber = false;
        const int number = match.captured(1).toInt(&isNumber);
        // A number too large for an int is written as -1 before scaling.
        styleSheet.replace(match.captured(0),
                           QString("%1: %2px").arg(property).arg(Scaled(isNumber ? number : -1, property)));
    }
}

template <>
std::string string_cast<std::string, QString>(const QString& text) {
    return text.toLatin1().constData();
}
