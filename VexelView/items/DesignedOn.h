#pragma once

#include <QList>

#include "plan/Sources.h"

class TObject3D;
class TSurface;
class TObject3DCollection;

/// A scan remembers the designs that were begun on it, and how it lay then. So do programs that keep nothing with the
/// designs themselves.
namespace designedon {

/// `design`: a number that no other one has.
void Remember(TSurface& scan, unsigned long long design, const QString& name);
/// The design's scans, as they were.
plan::Sources Find(const TObject3DCollection& plan, unsigned long long design);
/// Takes objects out of the plan in one step. Before surfaces go it asks, and names the guides and designs that were
/// begun on them; false when they stay.
bool Delete(const QList<TObject3D*>& objects);

}  // namespace designedon
