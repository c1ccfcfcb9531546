#pragma once

#include <QDomElement>
#include <memory>

#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// What the marks say about each point of a scan. It is found in the background, and all copies of a design get it
/// then, also those that the history keeps.
class FoundTeeth {
public:
    FoundTeeth();
    FoundTeeth(ToothLabels labels);

    /// Empty until it is known.
    const ToothLabels& Get() const;
    /// Only the first answer counts. For the GUI thread.
    void Give(ToothLabels labels) const;
    bool operator==(const FoundTeeth& other) const;

    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);

private:
    struct Answer;
    std::shared_ptr<Answer> m_answer;
};
