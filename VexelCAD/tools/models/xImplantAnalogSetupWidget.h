#pragma once

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Names the implants' analogs in the space view while their page is open, the chosen one in another colour.
class xImplantAnalogSetupWidget : public xWidget {
public:
    static constexpr TTool Kind{122};

    explicit xImplantAnalogSetupWidget(xMeshLabel*) : xWidget(false) { m_parts.Add(m_labels); }

    /// Places lie in the world.
    void SetTeeth(const std::map<int, ml::vec3d>& places, int chosen);

    QString GetLabel() const override { return QObject::tr("Implant Analogs"); }
    bool IgnoreUndoWidget() const override { return true; }

private:
    ToolLabels m_labels;
};
