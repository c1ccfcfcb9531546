#pragma once

#include <QDialog>
#include <vector>

struct TListItem;

/// Lets the user choose which sections of a stack come into the report.
class StackDialog : public QDialog {
    Q_OBJECT

public:
    StackDialog(const std::vector<TListItem*>& stack, QWidget* parent);
};
