#pragma once

#include <QDialog>

class QPlainTextEdit;
class TTreeWidget;

/// Asks for the text of a note. Texts that come again and again are kept for the next time.
class TAnnotationsDlg : public QDialog {
    Q_OBJECT

public:
    explicit TAnnotationsDlg(QWidget* parent);
    QString resultText;  ///< once the dialog was accepted

private:
    void addToTree();
    void removeFromTree();
    void SaveTree();

    QPlainTextEdit* mainTextEdit;
    TTreeWidget* tree;
};
