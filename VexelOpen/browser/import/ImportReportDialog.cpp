/*
 * Tells the user how an import went: a line of counts, and below it the refused files grouped by
 * reason, if there are any. The constructor builds everything from the report and keeps no
 * reference to it.
 */
#include "VexelOpen/browser/import/ImportReportDialog.h"

#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "VexelOpen/study/importDir.h"
#include "foundation/widgets/Named.h"

namespace {

QString Summary(const ImportReport& report) {
    QStringList parts;
    // Counts of zero are left out. With 3 images, nothing known, no projects and 2 refused files
    // the line reads "3 images imported, 2 files not imported."
    const auto add = [&](int count, const QString& text) {
        if (count > 0) parts << text.arg(count);
    };
    add(report.images, ImportReportDialog::tr("%1 images imported"));
    add(report.known, ImportReportDialog::tr("%1 images were there already"));
    add(report.projects, ImportReportDialog::tr("%1 projects imported"));
    add(static_cast<int>(report.refused.size()), ImportReportDialog::tr("%1 files not imported"));
    return parts.isEmpty() ? ImportReportDialog::tr("Nothing was found that can be imported.") : parts.join(", ") + '.';
}

}  // namespace

ImportReportDialog::ImportReportDialog(const ImportReport& report, QWidget* parent) : QDialog(parent) {
    setObjectName("importReport");
    setWindowTitle(tr("Import finished"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 18, 20, 16);
    column->setSpacing(14);
    column->addWidget(Named(new QLabel(Summary(report)), "summary"));

    if (!report.refused.empty()) {
        auto* const files = Named(new QTreeWidget, "refused");
        files->setHeaderHidden(true);
        files->setMinimumSize(620, 240);
        QMap<QString, QTreeWidgetItem*> reasons;
        for (const ImportReport::Refused& refused : report.refused) {
            // A reference into the map: a reason seen for the first time gives a null pointer, and
            // the item assigned through it is then found by later files with the same reason.
            QTreeWidgetItem*& reason = reasons[refused.reason];
            if (!reason) reason = new QTreeWidgetItem(files);
            auto* const file = new QTreeWidgetItem(reason, {refused.file});
            file->setToolTip(0, refused.file);
        }
        // The headings wait until all files are placed, since only then are the numbers of
        // children final.
        for (auto reason = reasons.cbegin(); reason != reasons.cend(); ++reason)
            reason.value()->setText(0, tr("%1 (%2)").arg(reason.key()).arg(reason.value()->childCount()));
        // Up to 8 files are shown at once; a longer list starts with just the reasons and their
        // counts.
        if (report.refused.size() <= 8) files->expandAll();
        column->addWidget(files);
    }
    auto* const ok = Named(new QPushButton(tr("OK")), "okButton");
    ok->setMinimumWidth(96);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    column->addWidget(ok, 0, Qt::AlignRight);
}
