#pragma once

#include "VexelCAD/gui/params/TToolGuiInfo.h"
#include "VexelCAD/tools/params/elements.h"

class QObject;

namespace xParamsParsing {

/// Reads which elements a part of a parameter object has. Elements that lack a method of their kind are logged and left
/// out.
TToolGuiInfo ParseToolGuiInfo(const QObject* params, TParamsGroup group);

}  // namespace xParamsParsing
