/*
 * Adds a button whose click switches the main form to the import layout. The form is the
 * connection's context and dispatches the switch itself, so that the switch doesn't depend on the
 * button.
 */
#include "VexelView/cad/workflows/ImportButton.h"

#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

QToolButton* AddImportButton(QBoxLayout* column, TMainForm& form) {
    QToolButton* const button = page::Button(column, "btnImportData", QObject::tr("Import Data"));
    // The step and its button are gone then.
    QObject::connect(button, &QToolButton::clicked, &form,
                     [&form] { form.dispatch([&form] { form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA); }); });
    return button;
}
