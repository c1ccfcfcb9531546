#pragma once

#include <QString>
#include <vector>

/// One sub-series: slices of the same size and direction, each at a place of its own.
class TSliceManager {
public:
    /// False, storing nothing, when a slice lies there already.
    bool AddPosition(int file, double position);
    int GetSliceCount() const { return static_cast<int>(m_files.size()); }

    const std::vector<double>& positions() const { return m_positions; }
    /// Indices into the list of files that was grouped.
    const std::vector<int>& files() const { return m_files; }

    QString thickness;
    QString comment;
    QString representative;  ///< path of the middle slice

private:
    std::vector<double> m_positions;
    std::vector<int> m_files;
};
