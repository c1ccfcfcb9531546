#pragma once

#include <QString>
#include <vector>

class TImplant;
class TObject3DCollection;

/// Designs work on copies of the plan's scans. A scan remembers how it lay when a design was begun on it.
namespace designedon {

/// The design may go on with the scan as it is now. `design`: a number that no other one has.
void Remember(TImplant& scan, unsigned long long design, const QString& name);
/// The design's scans that were moved or changed since.
std::vector<TImplant*> FindMoved(const TObject3DCollection& plan, unsigned long long design);
/// Asks before a surface goes, and names the guides and designs that were begun on it.
bool MayDelete(const TImplant& surface);

}  // namespace designedon
