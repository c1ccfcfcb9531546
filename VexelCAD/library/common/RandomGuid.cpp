#include "VexelCAD/library/common/RandomGuid.h"

#include <random>
#include <string_view>

std::string xUtil::GenerateRandomGUID() {
    constexpr std::string_view Alphabet = "abcdefghijklmnopqrstuvwxyz0123456789";
    // A source of its own kind: identifiers made in the same moment must differ.
    std::random_device source;
    std::uniform_int_distribution<std::size_t> pick(0, Alphabet.size() - 1);
    std::string id;
    for (int i = 0; i < 33; ++i) {
        if (i == 8 || i == 12 || i == 16 || i == 20) id += '-';
        id += Alphabet[pick(source)];
    }
    return id;
}
