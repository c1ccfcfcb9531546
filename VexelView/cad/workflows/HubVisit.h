#pragma once

#include "VexelCAD/reconstructions/engine/FreeObjects.h"

class QWidget;

/// From the way into a hub to the way out, where the user is asked what becomes of his work there.
class HubVisit {
public:
    enum class Answer { Stay, Leave, Finalize };
    /// What he doesn't want to keep is taken back.
    Answer AskToEnd(QWidget* parent);

private:
    FreeObjects m_before;
};
