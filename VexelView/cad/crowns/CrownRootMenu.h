#pragma once

#include <vector>

class QMenu;
class xMeshLabel;
class xVisualObject;

/// For the menu of a single crown, as a scan shows it: joins it with the root of its tooth to one object.
void AddRootEntries(QMenu& menu, const xVisualObject& object);

/// Crowns of the project, as scans show them.
std::vector<xMeshLabel*> FindSingleCrowns();
/// What lies under a crown, the likeliest root first.
std::vector<xMeshLabel*> FindRootsOf(const xMeshLabel& crown);
void MergeCrownWithRoot(xMeshLabel& crown, xMeshLabel& root);
/// Deletes what a crown and its root were merged to, and shows these again.
void TakeFromRoot(xMeshLabel& merged);
/// Joins every crown of the project with the whole tooth that it lies over most.
void MergeCrownsWithRoots();
