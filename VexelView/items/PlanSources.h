#pragma once

#include <optional>
#include <set>
#include <vector>

#include "plan/Sources.h"

class PlannerHost;
class TItem3D;
class TItem3DCollection;
class TObject3D;
class TObject3DCollection;
class TSurface;

/// What designs were made of, taken from the plan and compared with it: guides, crowns, models and all else that a
/// workflow makes keep it as text.
namespace sources {

/// A guide is made for one jaw: these stand in the other one. Pins do when they lie beyond the middle between the
/// implants of both.
std::set<const TItem3D*> InOtherJaw(const TItem3DCollection& plan, bool upper);

/// Of a guide: all implants and pins, or those of one jaw, and the surfaces that it lies on. Nulls don't count.
plan::Sources OfGuide(const TItem3DCollection& plan, const std::vector<const TSurface*>& surfaces,
                      std::optional<bool> upper = {});
/// Of anything else: these items alone. `uses` tells what it takes of implants and pins.
plan::Sources Of(const std::vector<const TItem3D*>& items, unsigned uses = 0);
/// The same sources as they are now.
plan::Sources Renewed(plan::Sources made, const TItem3DCollection& plan);

/// What is no longer as the text says, by name. What lies in the plan goes along when the images are turned. Designs in
/// the CAD module don't.
enum class Where { InPlan, InCad };
QStringList Changes(const QString& made, const TObject3DCollection& plan, Where where = Where::InPlan);
QStringList Changes(const TSurface& design);

/// What was made on this surface, by name.
QStringList MadeOn(const TSurface& surface);

/// Shows outdated designs in the colour of conflicts. Returns a line for each.
QStringList MarkOutdated(const TObject3DCollection& plan);
/// Whether these may leave the program. Asks when something among them is outdated.
bool MayLeave(PlannerHost& host, const std::vector<const TObject3D*>& objects);
/// The same for all that is shown.
bool MayLeave(PlannerHost& host);
/// And for a design in the CAD module, by its name and sources.
bool MayLeave(PlannerHost& host, const QString& name, const QString& made);

}  // namespace sources
