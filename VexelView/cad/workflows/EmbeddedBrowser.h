#pragma once

class QBoxLayout;
class QDialog;
class QFileDialog;
class QString;

/// Looks through folders within a dialog, which it accepts and rejects. Several files can be marked. `filter` is that
/// of file dialogs.
QFileDialog* AddEmbeddedBrowser(QDialog& dialog, QBoxLayout& column, const QString& title, const QString& folder,
                                const QString& filter);
