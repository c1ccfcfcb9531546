#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "VexelCAD/document/observers/DocumentTypes.h"

class QWidget;
struct Role;
class xReconstruction;
class xToolBase;
class xVisualObject;

/// A step in which the user works on an object of a jaw. It starts one tool and shows its controls; the tool ends with
/// the step. Where two jaws have such an object the step begins with the mandible and offers the other one. Title and
/// ways on are in the workflow's table.
struct ToolPage {
    TTool tool = TTool::None;
    /// Null when the jaw has nothing to work on.
    std::function<xVisualObject*(const xReconstruction&, int jaw)> object;
    QString nothing = {};  ///< tells why, when no jaw has anything
    /// Gives the tool what the design knows, and where its results go. It may hand them over when it ends.
    std::function<void(xReconstruction&, int jaw, xToolBase& tool)> started = {};
    /// Parts of the object, of which the tool works on the chosen one.
    std::function<std::vector<QString>(const xReconstruction&, int jaw)> rows = {};
    std::function<void(xReconstruction&, int jaw, int row, xToolBase& tool)> choose = {};
    /// Shown in place of a tool's controls.
    std::function<QWidget*(xVisualObject& object, QWidget* parent)> panel = {};
    /// The object's role, where its panel serves also what tools cut off it.
    const Role* pieces = nullptr;
    /// More objects that the panel serves, in the same list.
    std::function<std::vector<xVisualObject*>(const xReconstruction&, int jaw)> others = {};
};

/// For the steps whose table names this panel.
void RegisterToolPage(const QString& name, ToolPage page);
