#pragma once

#include <functional>

class QListWidget;

/// A picture beside each row of a step's list: done, worked on, or still to do.
void ShowListStates(QListWidget& list, const std::function<bool(int row)>& isDone = {});
