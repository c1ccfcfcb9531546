#pragma once

#include <functional>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelView/cad/GuideParams.h"
#include "VexelView/cad/GuideSupports.h"
#include "foundation/dispatch/dispatch.h"

class xMeshLabel;

/// The tools for a guide whose body is made: windows, texts, and slots that show the turn of the sleeves. Each use is a
/// step that can be undone, and leaves the sleeves held and their bores free.
class GuideTools : public qv::enable_dispatch_t {
public:
    /// The sleeves are those that the guide was made with, and have to outlive this.
    GuideTools(const std::vector<PlannedSleeve>& sleeves, std::function<xMeshLabel*()> guide);

    QObject* Params() { return &m_params; }

private:
    void Start(TTool tool);
    void TakeText(const QString& text, xPolyData* letters, bool engraved);
    void AddSleeveIndex();
    void Change(const QString& step, const std::vector<GuideText>& texts, const std::vector<SleeveIndex>& indexes);

    const std::vector<PlannedSleeve>& m_sleeves;
    std::function<xMeshLabel*()> m_guide;
    TFreeFormToolsWidgetParams m_params;
};

/// The sleeves as the geometry needs them.
std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves);
