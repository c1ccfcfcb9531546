#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/reconstructions/guides/GuideWorkflow.h"

class TMainForm;
class xDrawSurgicalGuideWidget;

/// What the user has marked with the tool, which may be null. Tells when there is nothing.
std::optional<std::vector<GuideWorkflow::Area>> TakeMarkedAreas(xDrawSurgicalGuideWidget* tool);

/// A border around the teeth along the panoramic curve, or as the scan shows them, and around all sites. Tells why when
/// there is none. `needs`: with the direction and the sites; `addMore` may add some once the arch is known.
std::optional<std::vector<ml::vec3d>> ProposeRegion(const TMainForm& form, xPolyData* scan, xPolyData* surface,
                                                    OutlineNeeds needs,
                                                    const std::function<void(OutlineNeeds&)>& addMore = {});
