#pragma once

#include <memory>
#include <vector>

class QWidget;
class xMeshLabel;

struct NewScan {
    std::shared_ptr<xMeshLabel> label;
    bool isTold;  ///< its type is known to be right
};

/// Finds out by their teeth which jaws new scans show, and asks where those don't tell. Whatever shows no teeth stays
/// as it is. With `upright` all are turned as the patient stands, without losing their bite; a problem is shown then,
/// not only logged. False after that, or when the user cancelled.
bool TellJawsApart(const std::vector<NewScan>& scans, bool upright, QWidget* parent);
