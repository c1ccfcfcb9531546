/*
 * Edits the look of the sectional view in place. Every choice goes to the view at once through
 * `change`, so there is nothing left to apply at the end: `accept` only has the view keep its
 * look, and `reject` puts back `m_before`, which was read before the first change.
 */
#include "VexelView/cad/review/TSectionalViewSettings.h"

#include <QColorDialog>
#include <QFormLayout>

#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TButton.h"

TSectionalViewSettings::TSectionalViewSettings(xSectionalView& view)
    : QDialog(view.window()), m_view(view), m_before(view.GetLook()) {
    setObjectName("SectionalViewSettings");
    setWindowTitle(tr("Grid Settings"));
    auto* const form = new QFormLayout(this);
    // Starts from the look the view has now and replaces one member, so earlier choices in the
    // dialog stay. The handlers hold copies of it, since it is local to the constructor.
    const auto change = [this](auto member, const auto& value) {
        xSectionalView::Look look = m_view.GetLook();
        look.*member = value;
        m_view.SetLook(look);
    };
    auto* const spacing = Named(new NumberBox, "sbSpacing");
    spacing->setValue(m_before.spacing);
    form->addRow(tr("Grid Spacing (mm)"), spacing);
    connect(spacing, qOverload<double>(&QDoubleSpinBox::valueChanged), this,
            [=](double value) { change(&xSectionalView::Look::spacing, value); });
    for (const auto& [name, text, member] :
         {std::tuple("btnColor", tr("Grid Color"), &xSectionalView::Look::grid),
          {"btnBackgroundColor", tr("Background Color"), &xSectionalView::Look::background}}) {
        auto* const button = Named(new TButton(this), name);
        button->setFixedSize(32, 32);
        button->setStyleSheet("border: 1px solid rgba(255, 255, 255, 90); border-radius: 3px;");
        button->setColorToButton(m_before.*member);
        form->addRow(text, button);
        connect(button, &TButton::clicked, this, [=, this, member = member] {
            const QColor chosen = QColorDialog::getColor(button->getColor(), this);
            // The colour dialog gives an invalid colour when it is cancelled.
            if (!chosen.isValid()) return;
            button->setColorToButton(chosen);
            change(member, chosen);
        });
    }
    form->addRow(AnswerButtons(*this));
}

void TSectionalViewSettings::accept() {
    m_view.KeepLook();
    QDialog::accept();
}

// Escape and closing the window lead here too, so they also undo what was tried.
void TSectionalViewSettings::reject() {
    m_view.SetLook(m_before);
    QDialog::reject();
}
