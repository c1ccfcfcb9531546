#pragma once

#include <QDialog>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QComboBox;
class QLineEdit;
class QMenu;
class TMainForm;
class xVisualObject;

/// Asks as what, and under which name, a surface of the CAD module goes into the plan.
class TExportToPlannerWidget : public QDialog {
    Q_OBJECT

public:
    TExportToPlannerWidget(TMainForm& form, const QString& name, TCADObjectType type);

    struct Answer {
        QString type, name;
    };
    /// Nothing when cancelled.
    std::optional<Answer> showDialog();

    /// For the menu of an object.
    static void AddEntries(QMenu& menu, const xVisualObject& object);

protected:
    void accept() override;

private:
    TMainForm& m_form;
    QLineEdit* leName;
    QComboBox* cmbObjectType;
};
