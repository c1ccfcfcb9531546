#include "VexelView/project/SaveNameDialog.h"

#include <QButtonGroup>
#include <QCoreApplication>
#include <QFrame>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TConfirmDialog.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("saveProjectNameDialog", text);
}

void Ui_saveProjectNameDialog::setupUi(QDialog* dialog) {
    dialog->setObjectName("saveProjectNameDialog");
    Ui_inputTextDialog::setupUi(dialog);
    dialog->resize(565, 319);
    compatibilityFrame = Named(new QFrame(dialog), "compatibilityFrame");
    verticalLayout->insertWidget(verticalLayout->indexOf(frame_3), compatibilityFrame);
    auto* const rows = new QGridLayout(compatibilityFrame);
    rows->setContentsMargins(0, 10, 0, 10);
    rows->setHorizontalSpacing(10);
    rows->setColumnStretch(1, 1);
    saveAsLabel = Named(new QLabel(Text("Save as"), compatibilityFrame), "saveAsLabel");
    saveAsLabel->setProperty("largerFontLabel", true);
    rows->addWidget(saveAsLabel, 0, 0, 1, 4);

    const auto choice = [&](int row, const char* radio, const char* name, const char* text) {
        auto* const button = Named(new QRadioButton(compatibilityFrame), radio);
        QLabel* const caption = Named(new QLabel(Text(text), compatibilityFrame), name);
        button->setAccessibleName(caption->text());
        caption->setBuddy(button);
        rows->addWidget(button, row, 0);
        rows->addWidget(caption, row, 1);
        return std::pair(button, caption);
    };
    const auto warning = [&](int row, const char* icon, const char* name, const char* text) {
        QLabel* const picture = Named(new QLabel(compatibilityFrame), icon);
        picture->setPixmap(IconPixmap("res:icons/alert-triangle.png", {16, 16}, QColor(0xe0, 0xa0, 0x30)));
        QLabel* const caption = Named(new QLabel(Text(text), compatibilityFrame), name);
        rows->addWidget(picture, row, 2);
        rows->addWidget(caption, row, 3);
        return std::pair(picture, caption);
    };
    std::tie(webCompatibleRadio, label_2) = choice(1, "webCompatibleRadio", "label_2", "Quvero Web compatible project");
    std::tie(webWarningIcon, webWarningLabel) =
        warning(1, "webWarningIcon", "webWarningLabel", "Project will not work on Quvero 5");
    std::tie(legacyCompatibleRadio, label) = choice(2, "legacyCompatibleRadio", "label", "Quvero 5 compatible project");
    std::tie(legacyWarningIcon, legacyWarningLabel) =
        warning(2, "legacyWarningIcon", "legacyWarningLabel", "Project will not work on Quvero Web");
}

/// The portal reads the newer form only, so that there is no choice.
static void AskForOrder(Ui_saveProjectNameDialog& ui, OrderedProject order, TConfirmDialog& dialog) {
    ui.formTitle->setText(Text("Save Project on Zazadaz"));
    ui.okButton->setText(Text("Save and Update"));
    ui.webCompatibleRadio->setChecked(true);
    ui.compatibilityFrame->hide();
    if (order != OrderedProject::Listed) return;
    auto* const later = Named(new TPButton(ui.frame_3), "laterButton");
    dialog.addButton(later, QMessageBox::SaveAll, Text("Save and Update Later"), "TB_18_a");
    ui.horizontalLayout_5->insertWidget(ui.horizontalLayout_5->indexOf(ui.cancelButton), later);
}

static bool MayUpdateOrder(QWidget* parent) {
    return xError::ShowError(Text("Are you sure you want to update the production order with this project?"),
                             Text("Overwrite"), true, parent) == 0;
}

SaveChoice AskProjectName(const QString& proposed, OrderedProject order, QWidget* parent) {
    TConfirmDialog dialog(parent);
    Ui_saveProjectNameDialog ui;
    ui.setupUi(&dialog);
    ui.okButton->setText(Text("Save"));
    QButtonGroup forms;
    forms.addButton(ui.webCompatibleRadio);
    forms.addButton(ui.legacyCompatibleRadio);
    (xVarororAzerudiDocument::IsSaveAsJsonEnabled() ? ui.webCompatibleRadio : ui.legacyCompatibleRadio)
        ->setChecked(true);
    const bool partner = PartnerStyle() == 1;  // whose programs read the older form only
    if (partner) ui.legacyCompatibleRadio->setChecked(true);
    ui.compatibilityFrame->setVisible(!partner);
    const bool isOrdered = order != OrderedProject::No && !partner;
    if (isOrdered) AskForOrder(ui, order, dialog);
    dialog.setIcons(ui.okButton, ui.cancelButton, ui.cancelXButton);
    ui.projectNameLbl->setText(proposed);
    ui.projectNameLbl->selectAll();
    ui.projectNameLbl->setFocus();
    // The two jaws of a patient find each other by their names. The first edit is taken back, with a warning.
    bool warned = !proposed.contains("(Maxilla)") && !proposed.contains("(Mandible)");
    QObject::connect(ui.projectNameLbl, &QLineEdit::textChanged, &dialog, [&] {
        if (std::exchange(warned, true)) return;
        ui.projectNameLbl->setText(proposed);
        xError::ShowError(Text("Changing project name will not allow you to switch between opposite arches."),
                          Text("Warning"), false, &dialog);
    });
    if (dialog.execDialog(800, partner ? 200 : isOrdered ? 220 : 315) != QDialog::Accepted) return {};
    const bool json = ui.webCompatibleRadio->isChecked();
    if (!isOrdered) WriteIntegerSetting("MainSettings", "SaveProjectsAsJson", json);
    const bool updates = isOrdered && dialog.chosenButton == QMessageBox::Yes;
    if (updates && !MayUpdateOrder(parent)) return {};
    xVarororAzerudiDocument::SetSaveAsJson(json);
    return {ui.projectNameLbl->text().trimmed(), updates};
}
