/*
 * Defaults for objects without undo: nothing saved, nothing loaded.
 */
#include "VexelView/core/TUndoObject.h"

std::unique_ptr<UndoState> TUndoObject::SaveUndoState(int) {
    return nullptr;
}

bool TUndoObject::LoadUndoRedoState(const UndoState&) {
    return false;
}
