#pragma once

class xMeshLabel;

/// Lets the user move and turn an object; null ends that. Undo takes back what became of it, not that its handles are
/// there.
void MoveByHandles(const xMeshLabel* object);
