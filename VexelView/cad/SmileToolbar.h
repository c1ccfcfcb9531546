#pragma once

#include "VexelView/cad/FrameToolbar.h"

/// The toolbar of the patient's face also compares what is designed with how he smiles now.
class SmileToolbar : public FrameToolbar {
    Q_OBJECT
public:
    SmileToolbar(TMainForm& form, xViewLayout& views, xViewWidget& view);
};
