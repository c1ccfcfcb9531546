#pragma once

class xPolyData;

/// Gives each point of `to` the colour that the surface of `from` has there. Meshes without colours stay as they are.
void CarryColors(xPolyData* from, xPolyData* to);
