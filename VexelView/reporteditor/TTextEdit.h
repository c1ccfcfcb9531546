#pragma once

#include <QDialog>

class QBoxLayout;
class QTextCharFormat;
class QTextEdit;
class QToolButton;
struct PageLook;

/// The window in which a comment of a report is written and formatted.
class TTextEdit : public QDialog {
    Q_OBJECT

public:
    TTextEdit(const QString& html, const PageLook& look, QWidget* parent);
    /// Empty when there is no text.
    QString Html() const;

private:
    QToolButton* Add(QBoxLayout* row, const char* name, const QString& icon, const QString& hint, bool checkable);
    void AddFormats(QBoxLayout* row);
    void AddAlignments(QBoxLayout* row);
    void AddFonts(QBoxLayout* row);
    void mergeFormatOnWordOrSelection(const QTextCharFormat& format);
    void textStyle(int index);
    void textColor();
    void ExportText();
    void ImportText();

    QTextEdit* m_edit;
};
