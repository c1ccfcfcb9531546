#pragma once

class xPolyData;

namespace crowns {

/// Bends a crown that stands where its tooth was onto what is `left` of that. Over the cavity, where nothing is left,
/// it goes on as the tooth comes there, so that no step and no edge shows around an inlay. What is farther off than a
/// crown can be wrong by, is taken for something else. False, and nothing changed, when they don't meet.
bool ContinueTooth(xPolyData& crown, xPolyData& left);

}  // namespace crowns
