#pragma once

class QBoxLayout;
class QDialog;
class QFileDialog;
class QPushButton;
class QString;
class QStringList;

/// Looks through folders within a dialog, which it accepts and rejects. Several files can be marked. `filter` is that
/// of file dialogs.
QFileDialog* AddEmbeddedBrowser(QDialog& dialog, QBoxLayout& column, const QString& title, const QString& folder,
                                const QString& filter);
/// What is marked there, without folders.
QStringList MarkedFiles(const QFileDialog& browser);
/// "Import", "Import && Repeat" and "Cancel". `again` tells whether it was the second one, which is returned.
QPushButton* AddImportButtons(QDialog& dialog, QBoxLayout& column, QFileDialog& browser, bool& again);
