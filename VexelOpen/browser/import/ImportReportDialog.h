#pragma once

#include <QDialog>

struct ImportReport;

/// Tells what an import has added and which files it refused, by reason.
class ImportReportDialog : public QDialog {
    Q_OBJECT
public:
    ImportReportDialog(const ImportReport& report, QWidget* parent);
};
