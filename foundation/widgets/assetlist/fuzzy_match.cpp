/*
 * Finds the letters of a pattern in a text in their order, without regard to ASCII case, and rates
 * the places found. The search takes the first fitting letter but also calls itself to try later
 * ones, and keeps the result with the higher score. Score rates a complete match by its start, its
 * runs, capitals and word starts.
 */
#include "foundation/widgets/assetlist/fuzzy_match.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int mostCalls = 10;
constexpr int mostPositions = 256;

bool IsUpper(char c) {
    return c >= 'A' && c <= 'Z';
}
bool IsLower(char c) {
    return c >= 'a' && c <= 'z';
}
char Lower(char c) {
    return IsUpper(c) ? static_cast<char>(c - 'A' + 'a') : c;
}

int Score(const char* text, const unsigned char* positions, int count) {
    // "ab" in "my-ab" has positions 3 and 4: 100, less 15 for the start and 3 for the letters left
    // over, is 82; 20 for following "-" and 25 for the run make 127. The loss for a late start
    // stops at 40. count must be at least 1.
    int score = 100 + std::max(-5 * positions[0], -40) - (static_cast<int>(std::strlen(text)) - count);
    for (int i = 0; i < count; ++i) {
        const int at = positions[i];
        if (i > 0 && at == positions[i - 1] + 1) score += 25;
        if (IsUpper(text[at])) score += 10;
        if (at == 0) {
            score += 30;
            continue;
        }
        const char before = text[at - 1];
        if (IsLower(before) && IsUpper(text[at])) score += 20;
        if (before == ' ' || before == '-' || before == '_') score += 20;
    }
    return score;
}

}  // namespace

bool fts::fuzzy_internal::fuzzy_match_recursive(const char* pattern, const char* text, int& score,
                                                const char* textStart, const unsigned char* sourcePositions,
                                                unsigned char* positions, int capacity, int nextIndex,
                                                int& recursionCount, int) {
    // The count is shared by all calls of one search, so the tenth call gives up and the work
    // stays bounded. An empty pattern matches nothing.
    if (++recursionCount >= mostCalls || !*pattern || !*text) return false;

    bool isFoundLater = false;
    int laterScore = 0;
    unsigned char later[mostPositions];
    for (; *pattern && *text; ++text) {
        if (Lower(*pattern) != Lower(*text)) continue;
        if (nextIndex >= capacity) return false;
        if (sourcePositions) {
            // Takes over the letters that the caller has placed, once, before adding its own.
            std::copy_n(sourcePositions, nextIndex, positions);
            sourcePositions = nullptr;
        }
        // The same letter may give a better match further on.
        unsigned char tried[mostPositions];
        int triedScore = 0;
        if (fuzzy_match_recursive(pattern, text + 1, triedScore, textStart, positions, tried, mostPositions, nextIndex,
                                  recursionCount) &&
            (!isFoundLater || triedScore > laterScore)) {
            std::copy_n(tried, mostPositions, later);
            laterScore = triedScore;
            isFoundLater = true;
        }
        positions[nextIndex++] = static_cast<unsigned char>(text - textStart);
        ++pattern;
    }

    const bool isComplete = !*pattern;
    if (isComplete) score = Score(textStart, positions, nextIndex);
    // On equal scores the earlier letters stay.
    if (isFoundLater && (!isComplete || laterScore > score)) {
        std::copy_n(later, std::min(capacity, mostPositions), positions);
        score = laterScore;
        return true;
    }
    return isComplete;
}
