/*
 * Compares each new slice with the known ones; one index means the same slice in both lists.
 */
#include "VexelOpen/study/TSliceManager.h"

bool TSliceManager::AddPosition(int file, double position) {
    for (const double known : m_positions)
        if (std::abs(known - position) < 1e-6) return false;
    m_positions.push_back(position);
    m_files.push_back(file);
    return true;
}
