#pragma once

#include <QDialog>

class ProgressRun;
class QGridLayout;
class QLabel;
class QProgressBar;
class QVBoxLayout;
class TPButton;

/// The widgets of the progress window.
struct Ui_ProgressBar {
    QVBoxLayout* verticalLayout;
    QLabel* lblLabel;
    QProgressBar* pbarProgress;
    QGridLayout* gridLayout;
    TPButton* pbCancel;

    void setupUi(QDialog* ProgressBar);
};

namespace xProgressBar {

/// Colours of progress windows opened from now on. Until they are set those of the active scheme hold.
void setColorsFromOutside(const QColor& background, const QColor& text);
void setColorsFromOutside(const unsigned char* background, const unsigned char* text);

/// Lets jobs started by ExecuteProgress show themselves. Call it once, on the GUI thread.
void InstallWindow();

namespace detail {

/// Small modal window with a caption, a bar and, when asked, a cancel button. Without a run it is a
/// plain wait window that its owner closes and the cancel button rejects.
class xProgressBarImpl : public QDialog {
    Q_OBJECT
public:
    /// `cancelled` becomes false now and true when the user asks to cancel.
    xProgressBarImpl(bool& cancelled, const QString& title, bool cancelable, bool busy, QWidget* parent,
                     ProgressRun* run = nullptr);
    ~xProgressBarImpl() override;

    void enableCancel(bool on);
    void ApplyProgressColors(const QColor& background, const QColor& text);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void Cancel();

    Ui_ProgressBar form;
    ProgressRun* run;
    bool& cancelled;
};

}  // namespace detail
}  // namespace xProgressBar
