/*
 * Shows the controls of one layer's tool while that layer has a tool, and hides them otherwise.
 * Visibility follows the input mode's events, for which the panel registers itself when made and
 * unregisters when destroyed.
 */
#include "VexelCAD/gui/objects/TToolPanel.h"

#include <QPushButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/PanelDrag.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/ViewPanel.h"

TToolPanel::TToolPanel(QWidget* parent, TToolLayer layer)
    : QFrame(parent), m_layer(layer), m_controls(new TActiveToolWidget(nullptr)) {
    setObjectName("toolPanel");
    setAttribute(Qt::WA_NoMousePropagation);  // the view below would turn
    setStyleSheet(ViewPanelStyle(objectName()));
    m_controls->SetToolLayer(layer);
    auto* const done = Named(new QPushButton(tr("Close")), "btnToolClose");
    done->setFocusPolicy(Qt::NoFocus);
    // Doesn't hide the panel itself: OnToolEndChange() does so when the tool becomes None.
    connect(done, &QPushButton::clicked, this, [this] { xDocument::GetInputMode()->ResetTool(m_layer); });
    auto* const column = new QVBoxLayout(this);
    // Keeps the panel at its layout's size hint as the controls change.
    column->setSizeConstraint(QLayout::SetFixedSize);
    column->addWidget(m_controls);
    column->addWidget(done, 0, Qt::AlignRight);
    m_controls->setFixedWidth(adjustWidth(250));
    move(adjustWidth(8), adjustHeight(36));  // under the toolbar of the view
    new PanelDrag(*this, *this);
    hide();
    // The cast picks the event source to register with; the destructor must use the same one.
    static_cast<xToolChangeEventSource&>(*xDocument::GetInputMode()).Register(this);
}

TToolPanel::~TToolPanel() {
    // The input mode may already be gone.
    if (const auto& input = xDocument::GetInputMode()) static_cast<xToolChangeEventSource&>(*input).Unregister(this);
}

void TToolPanel::OnToolEndChange(IxToolChangeEvent*, TTool tool, TTool, TToolLayer layer) {
    if (layer == m_layer) setVisible(tool != TTool::None);
}
