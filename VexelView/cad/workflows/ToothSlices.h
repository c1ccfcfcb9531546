#pragma once

#include "VexelView/cad/workflows/ActiveToothFollower.h"

/// Leads the slices of the CT through the tooth that is worked on, close enough to judge it.
class ToothSlices : public ActiveToothFollower {
public:
    using ActiveToothFollower::ActiveToothFollower;

private:
    void Show(const xReconstruction* workflow) override;

    int m_tooth = 0;  ///< that the slices went to last; from there on the user leads them
};
