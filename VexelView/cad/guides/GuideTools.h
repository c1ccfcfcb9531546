#pragma once

#include <functional>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"
#include "VexelView/cad/guides/GuideParams.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "foundation/dispatch/dispatch.h"

class xMeshLabel;

/// The tools for a guide whose body is made: windows, texts, and slots that show the turn of the sleeves. Each use is a
/// step that can be undone, and leaves the sleeves held and their bores free.
class GuideTools : public qv::enable_dispatch_t {
public:
    using Change = std::function<void(const QString& step, const Act<GuideDesign>& act)>;
    /// The sleeves have to outlive this.
    GuideTools(const std::vector<PlannedSleeve>& sleeves, std::function<xMeshLabel*()> guide, Change change);

    TFreeFormToolsWidgetParams& Params() { return m_params; }

private:
    void Start(TTool tool);
    void TakeText(const QString& text, xPolyData* letters, bool engraved);
    void AddSleeveIndex();

    const std::vector<PlannedSleeve>& m_sleeves;
    std::function<xMeshLabel*()> m_guide;
    Change m_change;
    TFreeFormToolsWidgetParams m_params;
};
