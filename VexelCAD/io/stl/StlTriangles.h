#pragma once

#include <QByteArray>
#include <array>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "foundation/Result.h"

using StlPoint = std::array<float, 3>;
using StlTriangle = std::array<StlPoint, 3>;

/// The triangles of an STL file, binary or text, as they are in it.
class StlTriangles {
public:
    /// Fails on a file that is cut off, without triangles, or no STL file. The bytes must stay until CopyTo.
    static Result<StlTriangles> Read(std::span<const char> file);

    std::size_t Count() const { return m_count; }
    /// Into room for all of them. Coordinates may be undefined or infinite.
    void CopyTo(StlTriangle* target) const;

private:
    static Result<StlTriangles> ReadText(std::span<const char> file);

    std::size_t m_count = 0;
    std::span<const char> m_facets;                ///< of a binary file
    std::vector<std::vector<StlPoint>> m_corners;  ///< of a text file, in pieces
};

/// Whether bytes are binary rather than text: at least `threshold` of a sample of that length aren't text. What the
/// data lack of the sample counts as not text.
bool GetStreamDataType(std::span<const char> data, std::size_t sample, double threshold);

/// Makes a binary file of as many triangles as triangle(i) is asked for, on many threads.
QByteArray MakeStl(std::size_t count, const std::function<StlTriangle(std::size_t)>& triangle);
