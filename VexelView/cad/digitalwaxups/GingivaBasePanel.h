#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class JawButtons;
class xDigitalWaxupWidget;

/// The step "Gingiva Base": the user draws where each jaw needs gum.
class GingivaBasePanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    GingivaBasePanel(Reconstruction<SetupDesign>& workflow, QWidget* parent);
    ~GingivaBasePanel() override;

    /// What is drawn becomes gum on the way on. One jaw may do without.
    bool MayGoOn() override;

private:
    static xDigitalWaxupWidget* Tool();
    void ShowJaw(int jaw);
    void Follow();
    void Propose(float height, int smoothness);
    /// What was drawn and set for the jaw that is shown.
    void TakeShown();
    bool Generate(int jaw);

    Reconstruction<SetupDesign>& m_workflow;
    std::map<int, TGingivaParams> m_drawn;  ///< of the jaws that were shown
    JawButtons* m_jaws;
    int m_jaw = -1;
};

void RegisterDigitalWaxupPanels();
