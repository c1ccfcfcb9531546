#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

/// A model file that only hands on its input: `classes` times side by side, or once for each that follows.
class GraphFile {
public:
    /// Cubes of `side` voxels; writes the file at once.
    GraphFile(const std::string& file, int side, int classes) {
        std::string node = Text(2, "out") + Text(4, "Concat") + Text(5, Text(1, "axis") + Number(3, 1) + Number(20, 2));
        for (int i = 0; i < classes; ++i) node = Text(1, "ct") + node;
        const std::string graph = Text(1, node) + Text(2, "g") + Text(11, Port("ct", {1, 1, side, side, side})) +
                                  Text(12, Port("out", {1, classes, side, side, side}));
        const std::string operators = Text(1, "") + Number(2, 13);
        std::ofstream(file, std::ios::binary) << Number(1, 7) + Text(7, graph) + Text(8, operators);
    }

private:
    static std::string Varint(std::uint64_t n) {
        std::string bytes;
        for (; n > 127; n >>= 7) bytes += char(n | 128);
        return bytes + char(n);
    }
    static std::string Number(int field, std::uint64_t value) { return Varint(field << 3) + Varint(value); }
    static std::string Text(int field, const std::string& text) {
        return Varint(field << 3 | 2) + Varint(text.size()) + text;
    }
    static std::string Port(const std::string& name, const std::vector<int>& shape) {
        std::string sides;
        for (const int n : shape) sides += Text(1, Number(1, n));
        return Text(1, name) + Text(2, Text(1, Number(1, 1) + Text(2, sides)));
    }
};
