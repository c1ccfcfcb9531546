#pragma once

#include <malloc.h>

#include <fstream>
#include <string>

/// How much more memory the process takes at most, in MB, than when this was made. One at a time.
class PeakMemory {
public:
    PeakMemory() {
        malloc_trim(0);                               // what earlier cases left would hide what this one takes
        std::ofstream("/proc/self/clear_refs") << 5;  // forgets the peak so far
        m_before = Read("VmRSS:");
    }
    double Megabytes() const { return (Read("VmHWM:") - m_before) / 1024; }

private:
    static double Read(const std::string& name) {
        std::ifstream status("/proc/self/status");
        double value = 0;
        for (std::string word; status >> word;)
            if (word == name) status >> value;
        return value;
    }
    double m_before;
};
