#pragma once

#include <QStringList>
#include <optional>
#include <set>
#include <vector>

class PlannerHost;
class TImplant;
class TItem3DCollection;
class TObject3DCollection;
class TPin;

/// What a surgical guide was made for: the implants and pins with their sleeves, and the scan that it lies on. A guide
/// keeps it as text, to tell when the plan has moved on.
namespace guideplan {

/// A guide is made for one jaw: these stand in the other one. Pins do when they lie beyond the middle between the
/// implants of both.
std::set<const TPin*> InOtherJaw(const TItem3DCollection& plan, bool upper);

/// Of all that is shown now, or of one jaw. `scan` may be null.
QString Describe(const TItem3DCollection& plan, const TImplant* scan, std::optional<bool> upper = {});

/// What is no longer as the text says, by name. Empty while the guide still fits, and without a text.
QStringList Changes(const QString& made, const TItem3DCollection& plan);
QStringList Changes(const TImplant& guide);

/// The guides that lie on this scan, by name.
QStringList MadeOn(const TImplant& scan);

/// Shows outdated guides in the colour of conflicts. Returns a line for each.
QStringList MarkOutdated(const TObject3DCollection& plan);
/// Whether these may leave the program. Asks when a guide among them is outdated.
bool MayLeave(PlannerHost& host, const std::vector<const TImplant*>& objects);
/// The same for all that is shown.
bool MayLeave(PlannerHost& host);

}  // namespace guideplan
