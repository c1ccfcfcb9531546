#pragma once

#include <memory>
#include <vector>

class QWidget;
class xMeshLabel;

struct NewScan {
    std::shared_ptr<xMeshLabel> label;
    bool isTold;        ///< its type is known to be right
    bool isJaw = true;  ///< others, such as bites, only move along
};

/// Finds out by their teeth which jaws new scans show, and asks where those don't tell. With `upright` all are turned
/// as the patient stands, without losing their bite, and those without teeth have to show the other jaw; a problem is
/// shown then, not only logged. Otherwise whatever shows no teeth stays as it is. False after a problem that was shown,
/// or when the user cancelled.
bool TellJawsApart(const std::vector<NewScan>& scans, bool upright, QWidget* parent);
