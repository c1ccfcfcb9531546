#pragma once

#include "VexelCAD/tools/params/TWidgetParam.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xMeshLabel;
class xSmileDesignReconstruction;

/// The lips are drawn on one photograph after the other.
class TSmileDesignLipLineWidgetParams : public TWidgetParamsBase, public qv::enable_dispatch_t {
    Q_OBJECT
    PARAM_COMBOBOX(LipLineCombobox, tr("Select Lip Line"), {}, {}, 0, 0)
    PARAM_IMAGE(LipLineImage, 1)
    PARAM_ACTIVE_TOOL(ActiveTool, 2)

public:
    explicit TSmileDesignLipLineWidgetParams(xSmileDesignReconstruction& design);
    ~TSmileDesignLipLineWidgetParams() override;
    void OnShow() override;

private:
    void Start();
    /// As the photograph shows them, for the user to correct.
    void FindLips();

    xSmileDesignReconstruction& m_design;
};
