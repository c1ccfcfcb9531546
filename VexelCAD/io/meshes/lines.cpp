/*
 * Finds the line starts of a text in two parallel passes over its pieces: one counts, the other
 * writes. Both go through the same `each`, so they agree on which lines count. The result points
 * into the text, which has to outlive it.
 */
#include "VexelCAD/io/meshes/lines.h"

#include "VexelCAD/io/stl/TextCursor.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xFileUtils {

ml::buffer<const char*> FindLines(std::string_view text, char comment) {
    const std::vector<std::string_view> pieces = CutText(text);
    const auto each = [&](long piece, auto&& use) {
        for (TextCursor line(pieces[piece]); !line.AtEnd(); line.SkipLine())
            if (!line.AtLineEnd() && (comment == '\0' || *line.At() != comment)) use(line.At());
    };
    const long count = static_cast<long>(pieces.size());
    std::vector<long> starts(pieces.size());
    ml::alg::parallel_for(
        count, [&](long i) { each(i, [&](const char*) { ++starts[i]; }); }, 1);
    // The sum turns counts into the first index of each piece and returns the total: 3, 0, 2
    // become 0, 3, 3 with a total of 5. The pieces then write to separate ranges, in file order
    // and without locks.
    ml::buffer<const char*> lines(static_cast<std::size_t>(ml::alg::exclusive_sum(starts.data(), count)));
    ml::alg::parallel_for(
        count, [&](long i) { each(i, [&, at = starts[i]](const char* line) mutable { lines[at++] = line; }); }, 1);
    return lines;
}

}  // namespace xFileUtils
