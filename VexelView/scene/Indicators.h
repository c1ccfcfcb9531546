#pragma once

#include "VexelView/scene/TControl3D.h"

/// Controls that only say whether something is shown: enabled or not.
class TIndicator : public TControl3D {
    Q_OBJECT

public:
    TIndicator(PlannerHost& host, TObjectType type) : TControl3D(host) {
        SetType(type);
        SetOriginalColor(Qt::blue);
        SetEnabled(false);
    }
};

/// Cross-sections are shown on the slices.
class TCrossIndicator : public TIndicator {
public:
    explicit TCrossIndicator(PlannerHost& host) : TIndicator(host, _CROSS_INDICATOR_OBJECT) {}
};

/// Cross-sections are shown on the panorama.
class TCPRCrossIndicator : public TIndicator {
public:
    explicit TCPRCrossIndicator(PlannerHost& host) : TIndicator(host, _CPR_CROSS_INDICATOR_OBJECT) {}
};

/// A slice view shows a slab.
class TMIPIndicator : public TIndicator {
public:
    explicit TMIPIndicator(PlannerHost& host) : TIndicator(host, _MIP_INDICATOR_OBJECT) {}
};

/// The panorama shows a slab.
class TCPRMIPIndicator : public TIndicator {
public:
    explicit TCPRMIPIndicator(PlannerHost& host) : TIndicator(host, _CPR_MIP_INDICATOR_OBJECT) {}
};
