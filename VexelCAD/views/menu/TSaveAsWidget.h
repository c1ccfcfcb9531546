#pragma once

#include <QDialog>
#include <optional>

#include "VexelCAD/views/menu/ObjectCommands.h"

class QComboBox;
class QLineEdit;
enum class TCADObjectType : int;

/// Asks for the name and the type of a new object. One that is there already is replaced only when the user agrees.
class TSaveAsWidget : public QDialog {
    Q_OBJECT
public:
    TSaveAsWidget(const QString& name, TCADObjectType type, QWidget* parent);

    struct Answer {
        QString name;
        TCADObjectType type;
    };
    /// Nothing when cancelled.
    std::optional<Answer> showDialog();

protected:
    void accept() override;

private:
    QLineEdit* leName;
    QComboBox* cmbObjectType;
};

namespace objectcommands {

/// Joins copies of the objects into one new object. Those that must not leave the program stay out.
void SaveAs(Objects objects, QWidget* parent);

}  // namespace objectcommands
