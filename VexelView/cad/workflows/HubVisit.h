#pragma once

#include "VexelCAD/reconstructions/engine/FreeObjects.h"

class QWidget;

/// From the way into a hub to the way out, where the user is asked what becomes of his work there.
class HubVisit {
public:
    /// False: he stays. What he doesn't want to keep is taken back.
    bool MayEnd(QWidget* parent);

private:
    FreeObjects m_before;
};
