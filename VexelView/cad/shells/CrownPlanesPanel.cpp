/*
 * Adds the tooth subtraction offset to the abutments panel: read from the workflow when the panel
 * is made, and written back as a change when the user alters it.
 */
#include "VexelView/cad/shells/CrownPlanesPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/shells/TessalyEvolution.h"

CrownPlanesPanel::CrownPlanesPanel(AbutmentReconstruction& workflow, QWidget* parent)
    : AbutmentsPanel(workflow, parent) {
    m_room.ToothSubtractionOffset.Value = TessalyEvolution::GetSubtractionOffset(workflow);
    m_room.ToothSubtractionOffset.ChangedCallback = [this](float offset, float) {
        dispatch([this, offset] {
            Change(m_room.ToothSubtractionOffset.Label, TessalyEvolution::SetSubtractionOffset(offset));
        });
    };
    // The offset goes just before the base panel's first TActiveToolWidget.
    const int first = m_items->indexOf(findChild<TActiveToolWidget*>());
    m_items->insertWidget(first, AddControls(m_room));
}
