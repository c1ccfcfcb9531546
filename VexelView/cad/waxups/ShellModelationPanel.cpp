/*
 * Adds shell thickness and margin to the modelation panel and sends them to the workflow when
 * either changes.
 */
#include "VexelView/cad/waxups/ShellModelationPanel.h"

ShellModelationPanel::ShellModelationPanel(CrownReconstruction& workflow, QWidget* parent)
    : ModelationPanel(workflow, parent) {
    const auto designs = static_cast<const xReconstruction&>(workflow).Take();
    // The cast is unchecked, so the workflow has to be one whose designs are ShellDesign. The
    // first design speaks for all.
    const auto& known = static_cast<const ShellDesign&>(*designs.front());
    m_shell.SetShellThicknessEmit(known.shellThickness, false);
    m_shell.SetShellMarginEmit(known.shellMargin, false);
    const auto changed = [this](float, float) {
        dispatch([this] {
            // Both values are read when this runs and are set together.
            Change(tr("Shell"), {ShellWorkflow::SetShell(m_shell.ShellThickness.Value, m_shell.ShellMargin.Value)});
        });
    };
    m_shell.ShellThickness.ChangedCallback = changed;
    m_shell.ShellMargin.ChangedCallback = changed;
    PutAboveTools(AddControls(m_shell));
}
