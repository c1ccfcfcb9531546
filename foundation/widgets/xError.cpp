#include "foundation/widgets/xError.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLabel>
#include <QLayout>
#include <QThread>

#include "foundation/dispatch/dispatch.h"
#include "foundation/log/tLog.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/MessageForms.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TConfirmDialog.h"
#include "foundation/widgets/TPButton.h"

QPointer<QWidget> frmmainform;

namespace xError {
namespace {

void Log(const QString& line) {
    if (tLog) tLog->writeStringToLog(line);
}

QString ResolveResourcePath(const QString& path) {
    if (path.isEmpty() || !QFileInfo(path).isRelative()) return path;
    return QCoreApplication::applicationDirPath() + "/../Resources/" + path;
}

/// The dialog with its form; every kind of message starts from it.
struct Message {
    Message(const QString& text, const QString& title, QWidget* parent) : dialog(parent) {
        form.setupUi(&dialog);
        form.errorLbl->setText(text);
        if (!title.isEmpty()) form.titleLbl->setText(title);
        dialog.setIcons(form.okButton, form.cancelButton, form.cancelXButton);
        form.okButton->setDefault(true);
        form.cancelButton->setAutoDefault(false);
        form.okButton->setFocus();
    }

    /// `height` is what the form takes beside the text. A text that needs more room gets it.
    int Run(int height, bool fitHeightToText) {
        if (fitHeightToText) height += (form.errorLbl->text().count('\n') + 1) * dialog.fontMetrics().height();
        return dialog.execTextDialog(650, height);
    }

    TConfirmDialog dialog;
    Ui_showWarningDialog form;
};

/// Returns the height that the picture adds.
int AddImage(Ui_showWarningDialog& form, const QString& path) {
    const QSize natural = IconSize(path);
    if (!natural.isValid()) return 0;
    const QSize size = natural.scaled(adjustSz({160, 160}), Qt::KeepAspectRatio);
    auto* const label = new QLabel(form.frame_2);
    label->setAlignment(Qt::AlignCenter);
    label->setPixmap(IconPixmap(path, size, label->palette().color(QPalette::WindowText)));
    label->setFixedSize(size);
    form.horizontalLayout_3->setContentsMargins(adjustWidth(70), 0, adjustWidth(70), 5);
    form.horizontalLayout_3->setSpacing(adjustWidth(40));
    form.horizontalLayout_3->insertWidget(0, label);
    return size.height() + 10;
}

int ShowErrorDialog(const QString& text, const QtShowErrorConfig& config, const QString& image) {
    Message message(text, config.title, config.parent);
    Ui_showWarningDialog& form = message.form;
    if (config.yesNo) {
        form.okButton->setText(QCoreApplication::translate("showWarningDialog", "Yes"));
        form.cancelButton->setText(QCoreApplication::translate("showWarningDialog", "No"));
    }
    form.cancelButton->setVisible(config.showCancel);
    if (config.cautious) {
        form.okButton->setAutoDefault(false);
        form.cancelButton->setDefault(true);
        form.cancelButton->setFocus();
    }
    const int result = message.Run(170 + AddImage(form, image), config.fitHeightToText);
    Log("ShowErrorDialog:" + text);
    if (result == QDialog::Rejected) return 2;
    return message.dialog.chosenButton == QMessageBox::Yes ? 0 : 1;
}

}  // namespace

int ShowError(const QString& message, const QString& title, bool showCancel, bool yesNo, bool fitHeightToText) {
    return ShowError(message, {title, showCancel, frmmainform, yesNo, fitHeightToText});
}

int ShowError(const QString& message, const QString& title, bool showCancel, QWidget* parent, bool yesNo,
              bool fitHeightToText) {
    return ShowError(message, {title, showCancel, parent, yesNo, fitHeightToText});
}

int ShowError(const QString& message, const QtShowErrorConfig& config) {
    return ShowErrorDialog(message, config, {});
}

int ShowErrorWithImage(const QString& message, const QString& title, const QString& image, bool showCancel, bool yesNo,
                       bool fitHeightToText) {
    return ShowErrorWithImage(message, title, image, showCancel, frmmainform, yesNo, fitHeightToText);
}

int ShowErrorWithImage(const QString& message, const QString& title, const QString& image, bool showCancel,
                       QWidget* parent, bool yesNo, bool fitHeightToText) {
    return ShowErrorDialog(message, {title, showCancel, parent, yesNo, fitHeightToText}, ResolveResourcePath(image));
}

void CatchException(const QString& text, const std::exception* exception) {
    const QString full = exception ? text + '\n' + QString::fromLatin1(exception->what()) : text;
    Log("CatchException:" + full);
    if (QThread::currentThread() == qApp->thread())
        ShowError(full, QtShowErrorConfig());
    else if (const auto queue = qv::dispatcher())
        queue->dispatch([full] { ShowError(full, QtShowErrorConfig()); });
}

int AskQuestion(const QString& text, const QString& title, const QList<QuestionOption>& options, QWidget* parent,
                bool fitHeightToText) {
    if (options.isEmpty()) return -1;
    Message message(text, title, parent);
    Ui_showWarningDialog& form = message.form;
    int answer = -1;
    const auto offer = [&](int index, TPButton* button) {
        const QuestionOption& option = options[index];
        button->setText(option.text);
        button->setIconSize(adjustSz({26, 26}), false);
        if (!option.icon.isEmpty()) button->setIcon(Icon(ResolveResourcePath(option.icon)));
        QObject::connect(button, &QPushButton::clicked, &message.dialog, [&answer, index] { answer = index; });
    };
    offer(0, form.okButton);
    form.cancelButton->setVisible(options.size() > 1);
    if (options.size() > 1) offer(1, form.cancelButton);
    if (options.size() > 2) {
        auto* const third = new TPButton(&message.dialog);
        third->setObjectName("thirdButton");
        third->setAutoDefault(false);
        form.horizontalLayout_5->insertWidget(form.horizontalLayout_5->indexOf(form.cancelButton) + 1, third);
        message.dialog.addButton(third, QMessageBox::Yes, {}, "/../Resources/32x32/TB_18_a.png");
        offer(2, third);
    }
    return message.Run(175, fitHeightToText) == QDialog::Rejected ? -1 : answer;
}

int AskQuestion(const QString& message, const QString& title, const QStringList& captions, QWidget* parent,
                bool fitHeightToText) {
    QList<QuestionOption> options;
    for (const QString& caption : captions) options.append({caption, {}});
    return AskQuestion(message, title, options, parent, fitHeightToText);
}

}  // namespace xError
