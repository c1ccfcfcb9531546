#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Names the implants' analogs in the space view while their page is open, the chosen one in another colour, and shows
/// the channels that lead to them from below.
class xImplantAnalogSetupWidget : public xWidget {
public:
    static constexpr TTool Kind{122};

    explicit xImplantAnalogSetupWidget(xMeshLabel*);

    /// Places lie in the world.
    void SetTeeth(const std::map<int, ml::vec3d>& places, int chosen);
    void ShowChannels(const std::vector<xPolyDataPtr>& channels);

    QString GetLabel() const override { return QObject::tr("Implant Analogs"); }
    bool IgnoreUndoWidget() const override { return true; }

private:
    vtkNew<vtkPolyData> m_channels;
    ToolActors m_actors;
    ToolLabels m_labels;
};
