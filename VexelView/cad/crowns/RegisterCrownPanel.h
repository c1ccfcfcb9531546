#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

/// By the name that tables use. The panel is made with the workflow, the window if it asks for that, its parent, and
/// with `more`.
template <class Panel, class... More>
void RegisterCrownPanel(const char* name, More... more) {
    WorkflowPanels::Register(name, [=](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        auto& crowns = dynamic_cast<CrownReconstruction&>(workflow);
        if constexpr (std::is_constructible_v<Panel, CrownReconstruction&, TMainForm&, QWidget*, More...>)
            return new Panel(crowns, form, parent, more...);
        else
            return new Panel(crowns, parent, more...);
    });
}
