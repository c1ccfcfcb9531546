#pragma once

#include <QString>
#include <algorithm>
#include <vector>

namespace stllib {

/// Orders names as people do: "4.0x8" before "4.0x10", letters without regard to case.
struct NaturalCompare {
    bool operator()(const QString& a, const QString& b) const;
};

template <class Record>
void sortByName(std::vector<Record>& records) {
    std::sort(records.begin(), records.end(),
              [](const Record& a, const Record& b) { return NaturalCompare()(a.name, b.name); });
}

}  // namespace stllib
