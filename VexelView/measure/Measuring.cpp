/*
 * Installs the measurements tool in the host and registers how to start it: the registered
 * function switches that same tool to Create mode, with a null item if the target isn't a TItem2D.
 */
#include "VexelView/measure/Measuring.h"

#include "VexelView/measure/TItem2D.h"
#include "VexelView/measure/xMeasurementsTool.h"
#include "VexelView/views/ViewHost.h"

void RegisterMeasuring(ViewHost& host) {
    host.Tools.SetMeasurementsWidget(std::make_unique<xMeasurementsTool>(host));
    host.Tools.Register(TActiveTool::Measurement, [&host](QObject* target) -> std::unique_ptr<xActiveTool> {
        auto* const all = static_cast<xMeasurementsTool*>(host.Tools.MeasurementsTool());
        all->SetMode(xMeasurementsTool::TMode::Create, qobject_cast<TItem2D*>(target));
        return nullptr;  // the measurements tool works beside the one in use
    });
}
