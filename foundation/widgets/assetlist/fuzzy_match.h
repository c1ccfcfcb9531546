#pragma once

namespace fts::fuzzy_internal {

/// Whether the bytes of `pattern` occur in `text` in their order, whatever lies between them and whatever
/// their case. Then `score` rates the match, and `positions` holds the offset from `textStart` of each
/// matched byte, modulo 256. The other arguments belong to the recursion: call it with text = textStart, no
/// source positions, next index 0 and a counter of 0, which bounds the work.
bool fuzzy_match_recursive(const char* pattern, const char* text, int& score, const char* textStart,
                           const unsigned char* sourcePositions, unsigned char* positions, int capacity, int nextIndex,
                           int& recursionCount, int recursionLimit = 10);

}  // namespace fts::fuzzy_internal
