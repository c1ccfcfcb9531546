#pragma once

#include <array>

#include "VexelCAD/reconstructions/engine/Design.h"
#include "VexelCAD/tools/base/ToolActors.h"

/// What screws into the implants that were found, as their libraries have it: bases, ready-made abutments, screws and
/// interfaces, where they lie in the patient.
class ImplantParts {
public:
    ImplantParts();

    /// `held`: the tooth whose implant has no place now, as the hand has its scan body; or 0.
    void Show(const ToothImplants& implants, int held);

private:
    std::array<vtkNew<vtkPolyData>, 4> m_shapes;
    ToolActors m_actors;
};
