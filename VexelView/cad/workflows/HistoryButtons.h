#pragma once

class QBoxLayout;

/// Undo and redo, for windows that cover the toolbar.
void AddHistoryButtons(QBoxLayout& row);
