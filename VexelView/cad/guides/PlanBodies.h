#pragma once

#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/document/drawing/xColor.h"
#include "VexelView/cad/guides/GuideSupports.h"

class xDocument;

/// Shows the plan's implants, pins and sleeves beside a guide as long as it lives; abutments and axes can be shown too.
/// They aren't saved with the design.
class PlanBodies {
public:
    PlanBodies(xDocument& document, const std::vector<PlannedSleeve>& sleeves);
    ~PlanBodies();
    PlanBodies(const PlanBodies&) = delete;
    PlanBodies& operator=(const PlanBodies&) = delete;

private:
    void Add(const PlannedSleeve& planned, TCADObjectType type, xPolyData* mesh, const xColor& color,
             bool shown = true);

    xDocument& m_document;
    std::vector<int> m_ids;
};
