#pragma once

#include <QDialog>
#include <optional>

class QLabel;
class QPlainTextEdit;

/// Asks for a text of several lines.
class TAnnotationsDialog : public QDialog {
    Q_OBJECT

public:
    explicit TAnnotationsDialog(QWidget* parent = nullptr);

    void setCaption(const QString& text);
    void setText(const QString& text);

    std::optional<QString> resultText;  ///< once OK was pressed

signals:
    void returnValue(const QString& text);

public slots:
    void finished();

private:
    QLabel* caption;
    QPlainTextEdit* edit;
};
