/*
 * Builds the widgets of a message dialog and of a one-line text prompt. Each setupUi() stacks
 * three frames in a vertical layout, for title, content and buttons, by means of the small helpers
 * at the top. It then fills in default texts and connects the buttons. Call it once for a dialog,
 * before touching any member of the form; the widgets belong to the dialog, and the form just
 * points to them. Callers replace the default texts afterwards.
 */
#include "foundation/widgets/MessageForms.h"

#include <QCoreApplication>
#include <QFrame>
#include <QLabel>
#include <QLayout>
#include <QLineEdit>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/TPButton.h"

namespace {

// Makes the layout that a widget itself carries; a widget can have only one. The default margins
// of 0 replace those the style would otherwise add at every level of nesting.
template <class Box>
Box* Row(QWidget* widget, const char* name, int spacing = 0, QMargins margins = {}) {
    Box* const box = Named(new Box(widget), name);
    box->setSpacing(spacing);
    box->setContentsMargins(margins);
    return box;
}

// Makes a layout without a widget and nests it in another, which takes ownership. Widgets added to
// it become children of the widget that carries the outermost layout.
template <class Box>
Box* Inner(QBoxLayout* outer, const char* name, int spacing, QMargins margins = {}) {
    Box* const box = Named(new Box, name);
    box->setSpacing(spacing);
    box->setContentsMargins(margins);
    outer->addLayout(box);
    return box;
}

// The vertical policy decides who gets spare height: title and button frames pass Maximum and stay
// at their size hint, while the content frame passes Preferred and can grow.
QFrame* Frame(QDialog* dialog, QBoxLayout* layout, const char* name, QSizePolicy::Policy vertical) {
    QFrame* const frame = Named(new QFrame(dialog), name);
    frame->setFrameShape(QFrame::NoFrame);
    frame->setLineWidth(0);
    frame->setSizePolicy(QSizePolicy::Preferred, vertical);
    layout->addWidget(frame);
    return frame;
}

// The role is the name of a dynamic property set to true, which a style sheet can select on, as in
// [okCancelButton="true"]. It is set before the widget is first shown; a later change would need
// the style to be applied again.
TPButton* Button(QWidget* parent, QLayout* layout, const char* name, const char* role) {
    TPButton* const button = Named(new TPButton(parent), name);
    button->setIconSize({52, 52}, false);
    button->setProperty(role, true);
    layout->addWidget(button);
    return button;
}

QLabel* Label(QWidget* parent, QLayout* layout, const char* name, const char* role) {
    QLabel* const label = Named(new QLabel(parent), name);
    label->setProperty(role, true);
    layout->addWidget(label);
    return label;
}

// The layout owns the item. One spring on each side of some widgets shares the spare width equally
// and so keeps them in the middle.
void Spring(QBoxLayout* layout) {
    layout->addItem(new QSpacerItem(40, 20, QSizePolicy::Expanding, QSizePolicy::Minimum));
}

}  // namespace

void Ui_showWarningDialog::setupUi(QDialog* dialog) {
    // A name given by the caller is kept, so style sheets and lookups that use it go on working.
    if (dialog->objectName().isEmpty()) dialog->setObjectName("showWarningDialog");
    dialog->resize(692, 170);
    dialog->setModal(true);
    // Margins are left, top, right, bottom: 18 on the left but 14 on the right.
    verticalLayout_2 = Row<QVBoxLayout>(dialog, "verticalLayout_2", 0, {18, 12, 14, 14});
    verticalLayout = Inner<QVBoxLayout>(verticalLayout_2, "verticalLayout", 5);

    frame = Frame(dialog, verticalLayout, "frame", QSizePolicy::Maximum);
    horizontalLayout_2 = Row<QHBoxLayout>(frame, "horizontalLayout_2");
    horizontalLayout = Inner<QHBoxLayout>(horizontalLayout_2, "horizontalLayout", 0);
    titleLbl = Label(frame, horizontalLayout, "titleLbl", "dialogTitleLabel");
    titleLbl->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    Spring(horizontalLayout);
    cancelXButton = Button(frame, horizontalLayout, "cancelXButton", "closeXButton");
    // Push buttons in a dialog are auto-default, so without this Enter could press the X.
    cancelXButton->setAutoDefault(false);

    frame_2 = Frame(dialog, verticalLayout, "frame_2", QSizePolicy::Preferred);
    frame_2->setProperty("bottomBorder", true);
    verticalLayout_3 = Row<QVBoxLayout>(frame_2, "verticalLayout_3");
    horizontalLayout_3 = Inner<QHBoxLayout>(verticalLayout_3, "horizontalLayout_3", 10, {0, 4, 0, 5});
    errorLbl = Label(frame_2, horizontalLayout_3, "errorLbl", "largerFontLabel");
    errorLbl->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    // Long messages wrap and use the height that the expanding policy gives the label.
    errorLbl->setWordWrap(true);

    twoButtonFrame = Frame(dialog, verticalLayout, "twoButtonFrame", QSizePolicy::Maximum);
    horizontalLayout_6 = Row<QHBoxLayout>(twoButtonFrame, "horizontalLayout_6");
    twoButtonFrameLayout = Inner<QHBoxLayout>(horizontalLayout_6, "twoButtonFrameLayout", 5, {0, 8, 0, 0});
    Spring(twoButtonFrameLayout);
    // This plain widget holds the buttons as one block between two springs, so the block stays
    // centred however many buttons ShowMessageGeneral() adds to horizontalLayout_5.
    buttonFrame = Named(new QWidget(twoButtonFrame), "buttonFrame");
    twoButtonFrameLayout->addWidget(buttonFrame);
    Spring(twoButtonFrameLayout);
    horizontalLayout_5 = Row<QHBoxLayout>(buttonFrame, "horizontalLayout_5", 8);
    okButton = Button(buttonFrame, horizontalLayout_5, "okButton", "okCancelButton");
    cancelButton = Button(buttonFrame, horizontalLayout_5, "cancelButton", "okCancelButton");

    // Sets text on the labels and buttons through the members, so all of them must exist by now.
    retranslateUi(dialog);
    QObject::connect(cancelXButton, &QPushButton::clicked, dialog, &QDialog::reject);
    QObject::connect(okButton, &QPushButton::clicked, dialog, &QDialog::accept);
    QObject::connect(cancelButton, &QPushButton::clicked, dialog, &QDialog::accept);
    // Connects slots of the dialog named on_<object>_<signal>, which are found through the object
    // names given above.
    QMetaObject::connectSlotsByName(dialog);
}

void Ui_showWarningDialog::retranslateUi(QDialog* dialog) {
    // The context string is part of the key for looking up translations; if it changes, existing
    // ones are no longer found.
    const auto tr = [](const char* text) { return QCoreApplication::translate("showWarningDialog", text); };
    dialog->setWindowTitle(tr("Dialog"));
    titleLbl->setText(tr("Warning"));
    cancelXButton->setText(tr("X"));
    // Calling this again wipes a message already shown, so the caller has to set it once more.
    errorLbl->setText({});
    okButton->setText(tr("OK"));
    cancelButton->setText(tr("Cancel"));
}

void Ui_inputTextDialog::setupUi(QDialog* dialog) {
    if (dialog->objectName().isEmpty()) dialog->setObjectName("inputTextDialog");
    dialog->resize(444, 187);
    verticalLayout_2 = Row<QVBoxLayout>(dialog, "verticalLayout_2", 0, {18, 12, 14, 14});
    verticalLayout = Inner<QVBoxLayout>(verticalLayout_2, "verticalLayout", 5);

    frame = Frame(dialog, verticalLayout, "frame", QSizePolicy::Maximum);
    horizontalLayout_2 = Row<QHBoxLayout>(frame, "horizontalLayout_2");
    horizontalLayout = Inner<QHBoxLayout>(horizontalLayout_2, "horizontalLayout", 0);
    formTitle = Label(frame, horizontalLayout, "formTitle", "dialogTitleLabel");
    formTitle->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    cancelXButton = Button(frame, horizontalLayout, "cancelXButton", "closeXButton");
    cancelXButton->setAutoDefault(false);

    frame_2 = Frame(dialog, verticalLayout, "frame_2", QSizePolicy::Preferred);
    frame_2->setProperty("bottomBorder", true);
    horizontalLayout_4 = Row<QHBoxLayout>(frame_2, "horizontalLayout_4");
    horizontalLayout_3 = Inner<QHBoxLayout>(horizontalLayout_4, "horizontalLayout_3", 12);
    formText = Label(frame_2, horizontalLayout_3, "formText", "largerFontLabel");
    projectNameLbl = Named(new QLineEdit(frame_2), "projectNameLbl");
    projectNameLbl->setProperty("largerFontLabel", true);
    horizontalLayout_3->addWidget(projectNameLbl);
    // A mnemonic in the label, such as "&Name", then moves the focus to the field.
    formText->setBuddy(projectNameLbl);

    frame_3 = Frame(dialog, verticalLayout, "frame_3", QSizePolicy::Maximum);
    horizontalLayout_6 = Row<QHBoxLayout>(frame_3, "horizontalLayout_6");
    horizontalLayout_5 = Inner<QHBoxLayout>(horizontalLayout_6, "horizontalLayout_5", 8, {0, 8, 0, 0});
    Spring(horizontalLayout_5);
    okButton = Button(frame_3, horizontalLayout_5, "okButton", "okCancelButton");
    cancelButton = Button(frame_3, horizontalLayout_5, "cancelButton", "okCancelButton");
    Spring(horizontalLayout_5);
    // Enter in the text field presses OK and so takes the same path as a click, including a
    // validator that GetInputText() has connected.
    okButton->setDefault(true);

    retranslateUi(dialog);
    QObject::connect(okButton, &QPushButton::clicked, dialog, &QDialog::accept);
    QObject::connect(cancelButton, &QPushButton::clicked, dialog, &QDialog::reject);
    QObject::connect(cancelXButton, &QPushButton::clicked, dialog, &QDialog::reject);
    // Each call places the second widget right after the first, so the calls have to follow the
    // chain: field, OK, Cancel, X. Otherwise the X, created before the field, would come earlier.
    QWidget::setTabOrder(projectNameLbl, okButton);
    QWidget::setTabOrder(okButton, cancelButton);
    QWidget::setTabOrder(cancelButton, cancelXButton);
    QMetaObject::connectSlotsByName(dialog);
}

void Ui_inputTextDialog::retranslateUi(QDialog* dialog) {
    const auto tr = [](const char* text) { return QCoreApplication::translate("inputTextDialog", text); };
    dialog->setWindowTitle(tr("Dialog"));
    // Title and label are just defaults for this form; GetInputText() overwrites both after
    // setupUi().
    formTitle->setText(tr("Save Project"));
    cancelXButton->setText(tr("X"));
    formText->setText(tr("Project name:"));
    okButton->setText(tr("OK"));
    cancelButton->setText(tr("Cancel"));
}
