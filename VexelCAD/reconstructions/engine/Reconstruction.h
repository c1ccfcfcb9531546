#pragma once

#include "VexelCAD/reconstructions/engine/xReconstruction.h"

/// The same with its own type of design, for panels, hosts and whoever starts one.
template <class D>
class Reconstruction : public xReconstruction {
public:
    using xReconstruction::xReconstruction;

    void Begin(const std::vector<D>& start) {
        Designs designs;
        for (const D& design : start) designs.push_back(std::make_shared<D>(design));
        xReconstruction::Begin(designs);
    }
    std::vector<D> Take() const {
        std::vector<D> own;
        for (const auto& design : xReconstruction::Take()) own.push_back(static_cast<const D&>(*design));
        return own;
    }
    /// Of that jaw; an empty one when it has none. The place in the list doesn't tell the jaw.
    D TakeJaw(int jaw) const {
        for (D& design : Take())
            if (design.jaw == jaw) return std::move(design);
        return {};
    }
    Status Change(const QString& what, const std::vector<Act<D>>& acts) {
        std::vector<AnyAct> any;
        for (const Act<D>& act : acts) any.push_back(Workflow<D>::Any(act));
        return xReconstruction::Change(what, any);
    }
};
