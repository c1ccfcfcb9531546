#pragma once

#include <QList>

class TImplant;
struct ContextCommand;

/// What the context menu offers for scans, models and guides.
namespace meshmenu {

QList<ContextCommand> Commands(const TImplant& mesh);
/// False: the command isn't one of these.
bool Run(TImplant& mesh, const QString& verb, const QString& object);

}  // namespace meshmenu
