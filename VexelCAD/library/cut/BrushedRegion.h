#pragma once

#include <vector>

class xPolyData;

/// What a quick brush marked on a mesh, with a value for each point: below zero within. It becomes one region with one
/// border, without holes and specks. These tell whether there was a region with a border; otherwise nothing changes.
namespace xMeshLibrary {

/// Cuts off what hangs on the region by a neck, and closes inlets, along the shortest ways. Values become -1 and 1.
/// `unit`: a millimetre in the mesh's frame.
bool CutBrushedRegion(xPolyData* mesh, std::vector<float>& values, float unit = 1);

/// Leads the border smoothly along the surface: around it values become distances to it.
bool SmoothBrushedRegion(xPolyData* mesh, std::vector<float>& values);

}  // namespace xMeshLibrary
