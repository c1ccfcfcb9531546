#pragma once

class xMeshLabel;

/// Colours a surface without undercuts by how far it lies over the scan: green where only the offset is between them,
/// red where 1 mm and more was filled. Without a scan it has its own colour back.
void ShowFillings(xMeshLabel& surface, const xMeshLabel* scan, float offset);
