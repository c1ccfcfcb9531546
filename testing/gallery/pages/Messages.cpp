#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include "foundation/widgets/MessageForms.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TConfirmDialog.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TProgressSplash.h"
#include "foundation/widgets/xProgressBarImpl.h"
#include "testing/gallery/Gallery.h"

namespace {

/// Dialogs stand in the page as plain widgets.
template <class Dialog>
Dialog* Placed(Dialog* dialog, QVBoxLayout* column) {
    dialog->setWindowFlags(Qt::Widget);
    column->addWidget(dialog);
    return dialog;
}

void AddMessage(QVBoxLayout* column, const QString& title, const QString& text, bool withCancel) {
    auto* const dialog = new TConfirmDialog;
    Ui_showWarningDialog form;
    form.setupUi(dialog);
    dialog->setIcons(form.okButton, form.cancelButton, form.cancelXButton);
    form.titleLbl->setText(title);
    form.errorLbl->setText(text);
    form.okButton->setDefault(true);
    form.cancelButton->setVisible(withCancel);
    setFileStylesheet("settings_stylesheet.txt", dialog);
    dialog->setFixedSize(650, 170);
    Placed(dialog, column);
}

}  // namespace

GALLERY_PAGE(Messages) {
    AddMessage(column, "Delete study",
               "The study and its plans will be removed from this computer. This can't be undone.", true);
    AddMessage(column, "Warning", "The scan could not be read: slice 118 is damaged.", false);

    auto* const input = new TConfirmDialog;
    Ui_inputTextDialog form;
    form.setupUi(input);
    input->setIcons(form.okButton, form.cancelButton, form.cancelXButton);
    form.projectNameLbl->setText("Upper jaw, two implants");
    setFileStylesheet("settings_stylesheet.txt", input);
    input->setFixedSize(650, 175);
    Placed(input, column);

    static bool cancelled;
    for (const bool cancelable : {false, true})
        Placed(new xProgressBar::detail::xProgressBarImpl(cancelled, "Filling holes", cancelable, false, nullptr),
               column);

    auto* const splash = new TProgressSplash("Loading files...");
    splash->SetCancelEnabled(true);
    splash->setValue(55);
    Placed(splash, column);
}
