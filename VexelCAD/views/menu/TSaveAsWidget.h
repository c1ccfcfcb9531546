#pragma once

#include <optional>

#include "VexelCAD/views/menu/ObjectCommands.h"
#include "foundation/widgets/NameAndTypeDialog.h"

class xMeshLabel;
enum class TCADObjectType : int;

/// Asks as what a new object goes into the document.
class TSaveAsWidget : public NameAndTypeDialog {
    Q_OBJECT
public:
    TSaveAsWidget(const QString& name, TCADObjectType type, QWidget* parent);

    struct Answer {
        QString name;
        TCADObjectType type;
    };
    /// Nothing when cancelled.
    std::optional<Answer> showDialog();

private:
    QString AskToReplace() const override;
};

namespace objectcommands {

/// Joins copies of the objects into one new object. Those that must not leave the program stay out.
void SaveAs(Objects objects, QWidget* parent);
/// Shows a new object, which the user may rename and remove, in place of one that has its name and type.
void AddSaved(const std::shared_ptr<xMeshLabel>& made);

}  // namespace objectcommands
