/*
 * Keeps what a row has to show, whether its widget exists or not. Match and SetProgress store
 * their result in the row and pass it on to the entry if there is one; MakeEntry hands the stored
 * state to a new entry.
 */
#include "foundation/widgets/assetlist/STLListRow.h"

#include "foundation/widgets/assetlist/fuzzy_match.h"

namespace {

/// From bytes of the name to letters of the displayed text, which lacks every ".zip".
std::vector<uint8_t> DisplayedPositions(const QByteArray& name, const std::vector<uint8_t>& bytes) {
    std::vector<uint8_t> letters;
    for (const uint8_t byte : bytes) {
        int skipped = 0;
        bool isHidden = false;
        // In "a.zipb" byte 5 is past the ".zip" at 1, so 4 letters are skipped and 5 - 4 gives
        // letter 1, the "b" of "ab". Bytes 1 to 4 are dropped.
        for (int at = name.indexOf(".zip"); at >= 0 && at <= byte; at = name.indexOf(".zip", at + 4)) {
            isHidden = byte < at + 4;
            skipped += 4;
        }
        if (isHidden) continue;
        const int letter = QString::fromUtf8(name.constData(), byte).size() - skipped;
        if (letter >= 0 && letter < 256) letters.push_back(static_cast<uint8_t>(letter));
    }
    return letters;
}

}  // namespace

STLListWidgetRemoteItem* STLListRow::MakeEntry() {
    entry = new STLListWidgetRemoteItem(name, nullptr, icon);
    if (!bolded.empty()) entry->BoldSearchedSubstrings(bolded);
    if (progress) entry->setProgress(*progress);
    return entry;
}

void STLListRow::SetProgress(float value) {
    progress = value;
    if (entry) entry->setProgress(value);
}

bool STLListRow::Match(const QByteArray& text) {
    std::vector<uint8_t> positions(text.size());
    int score = INT_MIN;
    int calls = 0;
    const bool matches =
        fts::fuzzy_internal::fuzzy_match_recursive(text.constData(), utf8.constData(), score, utf8.constData(), nullptr,
                                                   positions.data(), static_cast<int>(positions.size()), 0, calls);
    // A row without a match gets the lowest score and sorts last.
    SetSortingValue(matches ? score : INT_MIN);
    SetBolded(matches ? DisplayedPositions(utf8, positions) : std::vector<uint8_t>());
    return matches;
}

void STLListRow::ClearMatch() {
    SetSortingValue(INT_MIN);
    SetBolded({});
}

void STLListRow::SetBolded(std::vector<uint8_t> positions) {
    // Typing can leave the positions as they were; the entry's label is then not built again.
    if (bolded == positions) return;
    bolded = std::move(positions);
    if (entry) entry->BoldSearchedSubstrings(bolded);
}
