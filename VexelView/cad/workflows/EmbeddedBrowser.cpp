/*
 * Puts Qt's file dialog as a plain widget into another dialog and gives it import buttons in place
 * of its own. These accept the browser, whose signal then accepts the dialog around it, while
 * "Cancel" rejects that dialog directly. Afterwards the marked files can be read from the browser.
 */
#include "VexelView/cad/workflows/EmbeddedBrowser.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QPushButton>

#include "foundation/widgets/Named.h"

QFileDialog* AddEmbeddedBrowser(QDialog& dialog, QBoxLayout& column, const QString& title, const QString& folder,
                                const QString& filter) {
    auto* const browser = new QFileDialog(&dialog, title, folder, filter);
    // A native dialog can't be laid out inside another one and has no child widgets for the
    // searches below, so this must come before them.
    browser->setOption(QFileDialog::DontUseNativeDialog);
    // A dialog is a window by default, even with a parent. This flag makes it part of the layout.
    browser->setWindowFlags(Qt::Widget);
    browser->setFileMode(QFileDialog::ExistingFiles);
    browser->setSizeGripEnabled(false);
    browser->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    // Hidden and not deleted, as the file dialog goes on using them.
    for (QDialogButtonBox* const own : browser->findChildren<QDialogButtonBox*>()) own->hide();
    // The list of all endings is longer than a screen is wide.
    for (QComboBox* const own : browser->findChildren<QComboBox*>()) {
        // The width now follows from 10 characters instead of the longest entry.
        own->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        own->setMinimumContentsLength(10);
    }
    column.addWidget(browser, 1);
    QObject::connect(browser, &QDialog::accepted, &dialog, &QDialog::accept);
    QObject::connect(browser, &QDialog::rejected, &dialog, &QDialog::reject);
    return browser;
}

QStringList MarkedFiles(const QFileDialog& browser) {
    QStringList files;
    // The selection may hold folders too: two files and a folder give two names.
    for (const QString& file : browser.selectedFiles())
        if (QFileInfo(file).isFile()) files << file;
    return files;
}

QPushButton* AddImportButtons(QDialog& dialog, QBoxLayout& column, QFileDialog& browser, bool& again) {
    auto* const buttons = new QHBoxLayout;
    column.addLayout(buttons);
    buttons->addStretch();
    const auto add = [&](const char* name, const QString& text, const std::function<void()>& press) {
        auto* const button = Named(new QPushButton(text), name);
        buttons->addWidget(button);
        QObject::connect(button, &QPushButton::clicked, &dialog, press);
        return button;
    };
    // The browser knows whether what is typed there is a file.
    const auto take = [&browser, &again](bool repeat) {
        // Set before accepting, since that may close the dialog and the caller reads it
        // afterwards. "Cancel" doesn't touch it, so the caller gives it a first value. It is held
        // by reference, like the browser, and both must live as long as the buttons can be
        // pressed.
        again = repeat;
        // QFileDialog makes accept() protected, while QDialog has it public. The call is virtual
        // and still ends up in the file dialog, which may refuse and stay open.
        static_cast<QDialog&>(browser).accept();
    };
    add("btnOk", QObject::tr("Import"), [take] { take(false); })->setDefault(true);
    QPushButton* const repeat = add("btnOkRepeat", QObject::tr("Import && Repeat"), [take] { take(true); });
    add("btnCancel", QObject::tr("Cancel"), [&dialog] { dialog.reject(); });
    buttons->addStretch();
    return repeat;
}
