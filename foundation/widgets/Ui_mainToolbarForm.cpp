/*
 * Builds the widgets of the toolbar form: button areas at the left and right, and between them a
 * title above a patient name. Most widgets start without a parent and get one when they are added
 * to a layout that already belongs to the form. The pointers in the struct are set by setupUi, so
 * it has to run before retranslateUi or any other use of them.
 */
#include <QCoreApplication>
#include <QLabel>
#include <QLayout>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/TMainToolbar.h"

namespace {

QWidget* Area(const char* name, QSizePolicy::Policy across) {
    QWidget* const area = Named(new QWidget, name);
    area->setSizePolicy(across, QSizePolicy::Preferred);
    return area;
}

/// Buttons of one side of the toolbar.
QHBoxLayout* ButtonRow(QWidget* area, const char* name, int spacing, QMargins margins) {
    // Keeps room for a side even while it has no buttons.
    area->setMinimumSize(100, 0);
    auto* const row = Named(new QHBoxLayout(area), name);
    row->setSpacing(spacing);
    row->setContentsMargins(margins);
    return row;
}

QLabel* TitleLabel(const char* name, QSizePolicy::Policy up) {
    QLabel* const label = Named(new QLabel, name);
    label->setSizePolicy(QSizePolicy::Expanding, up);
    label->setFont(QFont("Helvetica 45 Light", 18));
    label->setAlignment(Qt::AlignCenter);
    label->setProperty("toolbarTitle", true);
    return label;
}

}  // namespace

void Ui_mainToolbarForm::setupUi(QWidget* form) {
    // A name the caller has already given is kept.
    if (form->objectName().isEmpty()) form->setObjectName("mainToolbarForm");
    form->resize(1599, 76);
    form->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    form->setProperty("blackBackground", true);
    // Lets a style sheet paint the background even when the form is a subclass of QWidget.
    form->setAttribute(Qt::WA_StyledBackground);

    horizontalLayout_2 = Named(new QHBoxLayout(form), "horizontalLayout_2");
    horizontalLayout_2->setSpacing(5);
    horizontalLayout_2->setContentsMargins(0, 0, 0, 0);
    horizontalLayout = Named(new QHBoxLayout, "horizontalLayout");
    // Joined to the form before it takes widgets, so that addWidget can give them their parent at
    // once.
    horizontalLayout_2->addLayout(horizontalLayout);
    widget_2 = Area("widget_2", QSizePolicy::Expanding);
    horizontalLayout->addWidget(widget_2);
    gridLayout = Named(new QGridLayout(widget_2), "gridLayout");
    gridLayout->setContentsMargins(8, 0, 8, 0);

    // Maximum stops the button areas from growing past their size hint, which leaves the spare
    // width to the expanding title area between them.
    leftButtons = Area("leftButtons", QSizePolicy::Maximum);
    horizontalLayout_4 = ButtonRow(leftButtons, "horizontalLayout_4", 5, {0, 3, 25, 0});
    gridLayout->addWidget(leftButtons, 0, 0, 2, 1);
    titleWiget = Area("titleWiget", QSizePolicy::Expanding);
    gridLayout->addWidget(titleWiget, 0, 1, 2, 1);
    rightButtons = Area("rightButtons", QSizePolicy::Maximum);
    horizontalLayout_6 = ButtonRow(rightButtons, "horizontalLayout_6", 10, {0, 3, 0, 0});
    gridLayout->addWidget(rightButtons, 0, 2, 2, 1);

    gridLayout_3 = Named(new QGridLayout(titleWiget), "gridLayout_3");
    gridLayout_3->setSpacing(0);
    gridLayout_3->setContentsMargins(0, 0, 0, 0);
    gridLayout_2 = Named(new QGridLayout, "gridLayout_2");
    gridLayout_2->setContentsMargins(0, 0, 0, 5);
    gridLayout_3->addLayout(gridLayout_2, 0, 0);
    horizontalLayout_3 = Named(new QHBoxLayout, "horizontalLayout_3");
    gridLayout_2->addLayout(horizontalLayout_3, 0, 0, 1, 2);
    // This empty area and rightSpacer have the same policy, so they share the spare width evenly
    // and keep the labels in the middle.
    leftSpacer = Area("leftSpacer", QSizePolicy::Expanding);
    horizontalLayout_3->addWidget(leftSpacer);
    verticalLayout = Named(new QVBoxLayout, "verticalLayout");
    horizontalLayout_3->addLayout(verticalLayout);
    rightSpacer = Area("rightSpacer", QSizePolicy::Expanding);
    horizontalLayout_3->addWidget(rightSpacer);
    titleLbl = TitleLabel("titleLbl", QSizePolicy::Expanding);
    verticalLayout->addWidget(titleLbl);
    // Preferred here against Expanding for the title: spare height goes to the title.
    patientNameLbl = TitleLabel("patientNameLbl", QSizePolicy::Preferred);
    verticalLayout->addWidget(patientNameLbl);

    retranslateUi(form);
    // Comes last because it looks among the existing children for object names that match slots
    // named on_name_signal. Renaming an object can therefore cut such a connection.
    QMetaObject::connectSlotsByName(form);
}

void Ui_mainToolbarForm::retranslateUi(QWidget* form) {
    form->setWindowTitle(QCoreApplication::translate("mainToolbarForm", "Form"));
    titleLbl->setText(QCoreApplication::translate("mainToolbarForm", "Pelvaro"));
    // The name starts out empty, and a repeated call clears one that is shown.
    patientNameLbl->setText({});
}
