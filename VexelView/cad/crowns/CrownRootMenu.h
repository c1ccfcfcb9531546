#pragma once

class QMenu;
class xVisualObject;

/// For the menu of a single crown, as a scan shows it: joins it with the root of its tooth to one object.
void AddRootEntries(QMenu& menu, const xVisualObject& object);

/// Joins every crown of the project with the whole tooth that it lies over most.
void MergeCrownsWithRoots();
