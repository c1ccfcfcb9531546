#pragma once

#include <QString>

/// A page on which points are matched: what is done there isn't a step of the plan, and "Undo" takes it back first.
class OwnSteps {
public:
    virtual ~OwnSteps() = default;
    virtual QString UndoName() const = 0;  ///< empty: there is nothing to take back
    virtual void Undo() = 0;
};
