#pragma once

#include <QList>
#include <QPointer>
#include <QString>
#include <QStringList>
#include <QWidget>
#include <exception>

/// The planning window once it exists: message dialogs without a parent of their own stand over it.
extern QPointer<QWidget> frmmainform;

/// How the whole program tells the user about errors and asks questions. All dialogs are modal and
/// belong to the GUI thread; only CatchException may be called from any.
namespace xError {

struct QtShowErrorConfig {
    QtShowErrorConfig() = default;
    QtShowErrorConfig(QString title, bool showCancel, QWidget* parent, bool yesNo, bool fitHeightToText)
        : title(std::move(title)),
          showCancel(showCancel),
          yesNo(yesNo),
          fitHeightToText(fitHeightToText),
          parent(parent) {}

    QString title;  ///< empty: "Warning"
    bool showCancel = false;
    bool yesNo = false;  ///< "Yes" and "No" in place of "OK" and "Cancel"
    bool fitHeightToText = false;
    QWidget* parent = nullptr;  ///< null: the active window
    bool cautious = false;      ///< Enter presses the second button: for what harms when it is agreed to unread
};

/// 0 for the first button, 1 for the second, 2 when the dialog was closed otherwise.
int ShowError(const QString& message, const QString& title = {}, bool showCancel = false, bool yesNo = false,
              bool fitHeightToText = false);
int ShowError(const QString& message, const QString& title, bool showCancel, QWidget* parent, bool yesNo = false,
              bool fitHeightToText = false);
int ShowError(const QString& message, const QtShowErrorConfig& config);

/// The same with a picture beside the message; a relative path starts in the resource folder.
int ShowErrorWithImage(const QString& message, const QString& title, const QString& image, bool showCancel, bool yesNo,
                       bool fitHeightToText);
int ShowErrorWithImage(const QString& message, const QString& title, const QString& image, bool showCancel,
                       QWidget* parent, bool yesNo, bool fitHeightToText);

/// Logs the text with the exception's own and shows both. From a worker thread it returns at once and
/// the dialog opens on the GUI thread.
void CatchException(const QString& text, const std::exception* exception = nullptr);

struct QuestionOption {
    QString text;
    QString icon;
};

/// Offers up to three choices and returns the index of the chosen one, or -1.
int AskQuestion(const QString& message, const QString& title, const QList<QuestionOption>& options, QWidget* parent,
                bool fitHeightToText = false);
int AskQuestion(const QString& message, const QString& title, const QStringList& captions, QWidget* parent,
                bool fitHeightToText = false);

}  // namespace xError
