#pragma once

#include <QList>

class QString;
class TItem3D;
struct ContextCommand;

/// What the context menus of implants and surfaces share: how the item looks.
namespace lookmenu {

QList<ContextCommand> Commands();
/// False: the command isn't one of these.
bool Run(TItem3D& item, const QString& verb, const QString& object);

}  // namespace lookmenu
