#include "stllib/store/stl.h"

#include <QtEndian>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <string_view>

namespace stllib {

namespace {

constexpr int kHeaderLength = 84;
constexpr int kFacetLength = 50;

bool IsFinite(const StlTriangle& triangle) {
    for (const StlPoint& point : triangle)
        for (const float value : point)
            if (!std::isfinite(value)) return false;
    return true;
}

/// The words of a text file, one after the other.
class Words {
public:
    explicit Words(const QByteArray& text) : m_rest(text.constData(), static_cast<std::size_t>(text.size())) {}
    std::string_view Next() {
        constexpr std::string_view kBlanks = " \t\r\n";
        const std::size_t begin = std::min(m_rest.find_first_not_of(kBlanks), m_rest.size());
        const std::size_t end = std::min(m_rest.find_first_of(kBlanks, begin), m_rest.size());
        const std::string_view word = m_rest.substr(begin, end - begin);
        m_rest.remove_prefix(end);
        return word;
    }
    bool Number(float& value) {
        std::string_view word = Next();
        if (!word.empty() && word.front() == '+') word.remove_prefix(1);
        const auto read = std::from_chars(word.data(), word.data() + word.size(), value);
        return read.ec == std::errc() && read.ptr == word.data() + word.size();
    }

private:
    std::string_view m_rest;
};

::Result<std::vector<StlTriangle>> ReadText(const QByteArray& bytes) {
    std::vector<StlTriangle> triangles;
    StlTriangle triangle;
    std::size_t corner = 0;
    Words words(bytes);
    for (std::string_view word = words.Next(); !word.empty(); word = words.Next()) {
        if (word == "endfacet" && corner != 0) return Fail(Failure::Kind::BadFile, "a facet isn't a triangle");
        if (word != "vertex") continue;
        for (float& value : triangle[corner])
            if (!words.Number(value)) return Fail(Failure::Kind::BadFile, "a coordinate isn't a number");
        corner = (corner + 1) % 3;
        if (corner == 0) triangles.push_back(triangle);
    }
    return triangles;
}

std::vector<StlTriangle> ReadBinary(const QByteArray& bytes, std::size_t count) {
    std::vector<StlTriangle> triangles(count);
    for (std::size_t i = 0; i < count; ++i)
        std::memcpy(&triangles[i], bytes.constData() + kHeaderLength + i * kFacetLength + sizeof(StlPoint),
                    sizeof(StlTriangle));
    return triangles;
}

}  // namespace

::Result<std::vector<StlTriangle>> readStl(const QByteArray& bytes) {
    ::Result<std::vector<StlTriangle>> triangles;
    const qint64 count = bytes.size() < kHeaderLength ? -1 : qFromLittleEndian<quint32>(bytes.constData() + 80);
    // Some programs begin binary files with "solid" too, so the size decides.
    if (count >= 0 && kHeaderLength + count * kFacetLength == bytes.size())
        triangles = ReadBinary(bytes, static_cast<std::size_t>(count));
    else if (bytes.startsWith("solid"))
        triangles = ReadText(bytes);
    else
        return Fail(Failure::Kind::BadFile, "the mesh is cut off or no STL file");
    if (triangles && triangles->empty()) return Fail(Failure::Kind::BadFile, "the mesh is empty");
    if (triangles && !std::all_of(triangles->begin(), triangles->end(), IsFinite))
        return Fail(Failure::Kind::BadFile, "the mesh holds numbers that aren't finite");
    return triangles;
}

QByteArray writeStl(const std::vector<StlTriangle>& triangles) {
    const auto count = qToLittleEndian<quint32>(static_cast<quint32>(triangles.size()));
    QByteArray bytes(80, '\0');
    bytes.reserve(kHeaderLength + static_cast<int>(triangles.size()) * kFacetLength);
    bytes.append(reinterpret_cast<const char*>(&count), sizeof(count));
    char facet[kFacetLength] = {};
    for (const StlTriangle& triangle : triangles) {
        std::memcpy(facet + sizeof(StlPoint), &triangle, sizeof(StlTriangle));
        bytes.append(facet, kFacetLength);
    }
    return bytes;
}

QList<float> stlBoundingBox(const std::vector<StlTriangle>& triangles) {
    if (triangles.empty()) return {};
    constexpr float kMost = std::numeric_limits<float>::max();
    QList<float> box = {kMost, -kMost, kMost, -kMost, kMost, -kMost};
    for (const StlTriangle& triangle : triangles)
        for (const StlPoint& point : triangle)
            for (int axis = 0; axis < 3; ++axis) {
                const float value = point[static_cast<std::size_t>(axis)];
                box[2 * axis] = std::min(box[2 * axis], value);
                box[2 * axis + 1] = std::max(box[2 * axis + 1], value);
            }
    return box;
}

}  // namespace stllib
