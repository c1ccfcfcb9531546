/*
 * Shows a modal summary of an order, with the patient, a picture if there is one and the files
 * with their sizes, and returns whether it was accepted. Nothing is sent here; the caller acts on
 * the answer.
 */
#include "VexelOpen/browser/cloud/OrderPreview.h"

#include <QCoreApplication>
#include <QDialog>
#include <QFileInfo>
#include <QHeaderView>
#include <QLabel>
#include <QLocale>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "VexelOpen/study/studyFolders.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("ConstructionInfoPreviewWidget", text);
}

bool OrderPreview::Confirm(QWidget* parent) const {
    QDialog dialog(parent);
    dialog.setObjectName("ConstructionInfoPreviewWidget");
    dialog.setWindowTitle(title);
    dialog.setMinimumWidth(adjustWidth(560));
    // The widgets below are made without a parent. They get the dialog as theirs through this
    // layout, and go with it on return.
    auto* const column = new QVBoxLayout(&dialog);
    column->setContentsMargins(24, 20, 24, 18);
    column->setSpacing(14);
    column->addWidget(new QLabel(Text("Patient: %1").arg(patient)));
    if (!picture.isNull()) {
        auto* const shown = Named(new QLabel, "preview");
        // Fitted into 512 by 280, before scaling for the screen, with its proportions kept: 1024
        // by 1024 becomes 280 by 280.
        shown->setPixmap(
            QPixmap::fromImage(picture.scaled(adjustSz({512, 280}), Qt::KeepAspectRatio, Qt::SmoothTransformation)));
        column->addWidget(shown, 0, Qt::AlignHCenter);
    }
    auto* const list = Named(new QTreeWidget, "files");
    list->setHeaderLabels({Text("File"), Text("Size")});
    list->setRootIsDecorated(false);
    list->setFixedHeight(adjustHeight(files.size() > 1 ? 180 : 70));
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    for (const QString& path : files) {
        const QFileInfo file(path);
        // A folder has one row, so dirSize is asked for it; QFileInfo's size wouldn't be that of
        // the contents.
        const QString size = QLocale().formattedDataSize(file.isDir() ? dirSize(path) : file.size());
        list->addTopLevelItem(new QTreeWidgetItem({file.fileName(), size}));
    }
    column->addWidget(list);
    column->addLayout(AnswerButtons(dialog, Text("Send")));
    // Held in a variable so that it lasts until exec has returned.
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    return dialog.exec() == QDialog::Accepted;
}
