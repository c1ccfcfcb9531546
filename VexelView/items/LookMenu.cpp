/*
 * Lists the menu entries for an item's look and carries out the chosen one. Commands joins verb
 * and percentage into one command, and Run gets them apart, as `verb` and `object`. Changes that
 * undo should know are made while a PlanStep is alive.
 */
#include "VexelView/items/LookMenu.h"

#include <QCoreApplication>

#include "VexelView/items/TItem3D.h"
#include "VexelView/scene/PlanStep.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("TImplant", text);
}

static void ChooseColor(TItem3D& item) {
    const QColor before = item.GetOriginalColor();
    const auto chosen = item.Host().ChooseColor(before, [&item](const QColor& color) {
        item.SetColor(color);
        item.Host().Draw();
    });
    // The preview coloured the item itself, so the old colour must return before the step begins.
    // Otherwise undo would lead back to the last colour tried. A cancelled choice ends with the
    // old colour too.
    item.SetColor(before);
    if (!chosen) return PlanStep::Follow(item.Host(), &item);
    const PlanStep step(item, Text("Color"));
    item.SetColor(*chosen);
}

QList<ContextCommand> lookmenu::Commands() {
    QList<ContextCommand> commands;
    const auto add = [&](const QString& command, const char* text, const char* menu) {
        commands << ContextCommand{command, Text(text), true, {}, menu ? Text(menu) : QString()};
    };
    for (const auto& [percent, text] : {std::pair(100, "Opaque"), {60, "60%"}, {30, "30%"}})
        add("change_transparency " + QString::number(percent), text, "Transparency");
    for (const auto& [percent, text] : {std::pair(100, "100%"), {60, "60%"}, {30, "30%"}, {0, "Dark"}})
        add("change_brightness " + QString::number(percent), text, "Brightness");
    add("change_object_color", "Color", nullptr);
    return commands;
}

bool lookmenu::Run(TItem3D& item, const QString& verb, const QString& object) {
    if (verb == "change_object_color") {
        ChooseColor(item);
    } else if (verb == "change_transparency") {
        const PlanStep step(item, Text("Transparency"));
        item.SetTransparency(object.toInt());
    } else if (verb == "change_brightness") {
        // No PlanStep goes with brightness, so it is drawn from here.
        item.SetBrightness(object.toInt());
        item.Host().Draw();
    } else {
        return false;
    }
    return true;
}
