#pragma once

#include <QDialog>
#include <QMessageBox>

class QAbstractButton;

/// Frameless modal dialog for questions, warnings and small forms. It dims the window behind it.
class TConfirmDialog : public QDialog {
    Q_OBJECT
public:
    explicit TConfirmDialog(QWidget* parent = nullptr, Qt::WindowFlags flags = {});

    /// Gives the answer buttons their icons; a click records Yes for the first and No for the others.
    /// Closing is left to the form's own connections. Null skips a button.
    void setIcons(QAbstractButton* yes, QAbstractButton* no, QAbstractButton* close);
    /// A click on this button records the answer and accepts the dialog.
    void addButton(QAbstractButton* button, QMessageBox::StandardButton answer, const QString& text,
                   const QString& iconFile);

    /// These run the dialog in this size; the second makes it higher when its texts need that, the
    /// third wider as well.
    int execDialog(int width, int height);
    int execTextDialog(int width, int height);
    int execContentDialog(int width, int height);
    QSize calcContentDialogSize(int width, int height);

    /// The answer; No while none was given.
    QMessageBox::StandardButton chosenButton = QMessageBox::No;

signals:
    void dialogShowEvent();

protected:
    void showEvent(QShowEvent* event) override;

private:
    void Prepare(QAbstractButton* button, const QIcon& icon, QSize iconSize, QMessageBox::StandardButton answer);
};

/// Set when the program was started to open data from its command line: dialogs then open higher.
extern bool globalCommandLineLift;
