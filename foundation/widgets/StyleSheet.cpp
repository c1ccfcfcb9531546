/*
 * Finds a style sheet file and turns it into text that Qt can apply. LoadStyleSheet picks the
 * file, scales the marked sizes, fills in the colours and lastly the program's directory. Nothing
 * is cached, so a change of theme or screen takes effect when the sheet is loaded again.
 */
#include "foundation/widgets/StyleSheet.h"

#include <QCoreApplication>
#include <QDebug>
#include <QFile>
#include <QToolButton>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

namespace {

QString ChosenFile(const QString& fileName) {
    const QString resources = QCoreApplication::applicationDirPath() + "/../Resources/";
    const QString fallback = ExistsSection("ColorScheme") ? "custom" : "default";
    QString theme = ReadStringSetting("MainSettings", "ActiveTheme", fallback).trimmed();
    // A setting of nothing but spaces counts as missing.
    if (theme.isEmpty()) theme = fallback;
    const QString vendor = ReadStringSetting("MainSettings", "VendorID", {});
    // The default theme passes over the vendor's file even if there is one.
    if (theme != "default" && !vendor.isEmpty()) {
        const QString own = resources + "styles/" + vendor + "/" + fileName;
        if (QFile::exists(own)) return own;
    }
    return resources + fileName;
}

/// The prefixed forms come first, so that the shorter patterns can't match inside them.
void ScaleSizes(QString& text) {
    // The marker goes after "max-" or "min-": on a screen 2560 wide, "max-adj-width: 100px"
    // becomes "max-width: 133px".
    for (const char* property : {"max-width", "max-height", "min-width", "min-height"})
        replacement(text, QString(property).insert(4, "adj-") + ": ([0-9]+)px", property);
    for (const char* property : {"font-size", "width", "height", "margin-right", "margin-bottom", "margin-left",
                                 "margin-top", "border-radius"})
        replacement(text, QString("adj-%1: (-?[0-9]+)px").arg(property), property);
}

/// Longer names first: some contain a shorter one.
void FillColours(QString& text) {
    // Without a scheme the placeholders stay in the text.
    if (!colorScheme) return;
    std::vector<QString> names;
    for (const auto& [name, member] : colorScheme->substitutes) names.push_back(name);
    std::stable_sort(names.begin(), names.end(), [](auto& a, auto& b) { return a.size() > b.size(); });
    // The map holds pointers to members, so the colour is read from the scheme as it is now.
    for (const QString& name : names) text.replace(name, colorScheme->*colorScheme->substitutes.at(name));
}

}  // namespace

std::optional<QString> LoadStyleSheet(const QString& fileName) {
    QFile file(ChosenFile(fileName));
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning() << "Style sheet not found:" << file.fileName();
        return {};
    }
    const QByteArray bytes = file.readAll();
    // Read as Latin-1 up to the first zero byte, so other encodings garble characters beyond
    // ASCII.
    QString text = QString::fromLatin1(bytes.constData());
    ScaleSizes(text);
    FillColours(text);
    // Filled in last, so that no colour name can match inside the path.
    return text.replace("%appDir%", QCoreApplication::applicationDirPath());
}

void changeStyleSheet(QToolButton* button, int height) {
    // Equal minimum and maximum fix the height. This replaces the button's own sheet and works
    // only while its mainButton property is true.
    button->setStyleSheet(QString("QToolButton[mainButton=true]{min-height: %1px; max-height: %1px;}").arg(height));
}
