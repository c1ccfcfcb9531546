#pragma once

#include <optional>

#include "foundation/widgets/NameAndTypeDialog.h"

class QMenu;
class TMainForm;
class xVisualObject;

/// Asks as what, and under which name, a surface of the CAD module goes into the plan.
class TExportToPlannerWidget : public NameAndTypeDialog {
    Q_OBJECT

public:
    TExportToPlannerWidget(TMainForm& form, const xVisualObject& object);

    struct Answer {
        QString type, name;
    };
    /// Nothing when cancelled.
    std::optional<Answer> showDialog();

    /// For the menu of an object.
    static void AddEntries(QMenu& menu, const xVisualObject& object);

private:
    QString AskToReplace() const override;

    TMainForm& m_form;
};
