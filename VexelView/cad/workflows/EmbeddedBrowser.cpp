#include "VexelView/cad/workflows/EmbeddedBrowser.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>

QFileDialog* AddEmbeddedBrowser(QDialog& dialog, QBoxLayout& column, const QString& title, const QString& folder,
                                const QString& filter) {
    auto* const browser = new QFileDialog(&dialog, title, folder, filter);
    browser->setOption(QFileDialog::DontUseNativeDialog);
    browser->setWindowFlags(Qt::Widget);
    browser->setFileMode(QFileDialog::ExistingFiles);
    browser->setSizeGripEnabled(false);
    browser->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    for (QDialogButtonBox* const own : browser->findChildren<QDialogButtonBox*>()) own->hide();
    // The list of all endings is longer than a screen is wide.
    for (QComboBox* const own : browser->findChildren<QComboBox*>()) {
        own->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        own->setMinimumContentsLength(10);
    }
    column.addWidget(browser, 1);
    QObject::connect(browser, &QDialog::accepted, &dialog, &QDialog::accept);
    QObject::connect(browser, &QDialog::rejected, &dialog, &QDialog::reject);
    return browser;
}
