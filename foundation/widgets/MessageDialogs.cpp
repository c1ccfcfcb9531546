/*
 * Shows message and input dialogs and offers small helpers for cursors, progress bars and menus.
 * The dialogs live on the stack: a form builds its widgets into a TConfirmDialog, the texts are
 * filled in, and execTextDialog() supplies the result before dialog and form go away. Texts are
 * set after setupUi(), which writes default ones.
 */
#include "foundation/widgets/MessageDialogs.h"

#include <QActionGroup>
#include <QGuiApplication>
#include <QLabel>
#include <QLayout>
#include <QMenu>
#include <QProgressBar>

#include "foundation/widgets/MessageForms.h"
#include "foundation/widgets/TConfirmDialog.h"
#include "foundation/widgets/TPButton.h"

QMessageBox::StandardButton ShowMessageGeneral(const QString& title, const QString& text,
                                               const QList<std::pair<QMessageBox::StandardButton, QString>>& buttons,
                                               QWidget* parent) {
    TConfirmDialog dialog(parent);
    Ui_showWarningDialog form;
    form.setupUi(&dialog);
    dialog.setIcons(nullptr, nullptr, form.cancelXButton);
    form.errorLbl->setText(text);
    // With an empty title the form's own "Warning" stays.
    if (!title.isEmpty()) form.titleLbl->setText(title);
    // The form's two buttons make way for the caller's, which go into the same row.
    form.okButton->hide();
    form.cancelButton->hide();
    for (const auto& [answer, label] : buttons) {
        auto* const button = new TPButton;
        dialog.addButton(button, answer, label, {});
        // The layout gives the button its parent, so it is deleted with the dialog.
        form.horizontalLayout_5->addWidget(button);
    }
    dialog.execTextDialog(650, 175);
    return dialog.chosenButton;
}

QString GetInputText(QWidget* parent, const QString& title, const QString& label, QLineEdit::EchoMode echo,
                     const QString& text, bool* accepted, const std::function<bool(QString)>& validator,
                     Qt::WindowFlags, Qt::InputMethodHints) {
    TConfirmDialog dialog(parent);
    Ui_inputTextDialog form;
    form.setupUi(&dialog);
    if (validator) {
        // setupUi() has tied OK to accept(), which would close the dialog whatever the validator
        // says. The new connection may capture by reference because it ends with the dialog,
        // inside this call.
        QObject::disconnect(form.okButton, nullptr, &dialog, nullptr);
        QObject::connect(form.okButton, &QPushButton::clicked, &dialog, [&] {
            if (validator(form.projectNameLbl->text())) dialog.accept();
        });
    }
    dialog.setIcons(form.okButton, form.cancelButton, form.cancelXButton);
    form.formTitle->setText(title);
    form.formText->setText(label);
    form.projectNameLbl->setEchoMode(echo);
    form.projectNameLbl->setText(text);
    // Typing at once replaces the suggested text.
    form.projectNameLbl->selectAll();
    form.projectNameLbl->setFocus();
    const bool isAccepted = dialog.execTextDialog(650, 175) == QDialog::Accepted;
    if (accepted) *accepted = isAccepted;
    return isAccepted ? form.projectNameLbl->text() : QString();
}

bool GetInputText(const QString& title, const QString& label, QString& result, const QString& text, QWidget* parent) {
    bool accepted = false;
    // Cancelling overwrites result as well, with an empty text, so callers have to look at the
    // return value.
    result = GetInputText(parent, title, label, QLineEdit::Normal, text, &accepted);
    return accepted;
}

void ShowMessage(const char* message, QWidget* parent) {
    QMessageBox::information(parent, QObject::tr("Information"), QObject::tr(message));
}

xBackgroundOverlay::TScopedShow getBackgroundBlockWidget(QWidget* widget) {
    return xBackgroundOverlay::ShowScoped(widget, 0);
}

void SetGlobalCursor(Qt::CursorShape shape) {
    // Qt stacks override cursors. Taking the old one off first means that one
    // restoreOverrideCursor() is enough, however often the shape was changed here.
    if (QGuiApplication::overrideCursor()) QGuiApplication::restoreOverrideCursor();
    QGuiApplication::setOverrideCursor(shape);
}

void IncrementProgressBar(QProgressBar* bar, int step) {
    if (!bar) return;
    // QProgressBar ignores values outside its range: at 95 of 100, a step of 10 leaves it at 95.
    bar->setValue(bar->value() + step);
    // Paints at once, so progress shows even while the caller keeps the event loop waiting.
    bar->repaint();
}

QAction* AddActToMenu(QMenu* menu, const QIcon& icon, const QString& text, int value, QActionGroup* group) {
    QAction* const action = menu->addAction(icon, text);
    action->setData(value);
    menu->addSeparator();
    if (group) {
        action->setCheckable(true);
        group->addAction(action);
    }
    return action;
}

void CheckActionGroup(QActionGroup* group, int value) {
    for (QAction* action : group->actions())
        if (action->data() == value) {
            // This emits toggled() but not triggered(), so handlers of triggered() don't run.
            // Without a match the group stays as it was.
            action->setChecked(true);
            return;
        }
}

void ShowPopupOnWidget(QMenu* menu, QWidget* widget) {
    // Returns at once, without waiting for a choice. For a widget 24 high the menu opens at its
    // local point (0, 24).
    menu->popup(widget->mapToGlobal({0, widget->height()}));
}
