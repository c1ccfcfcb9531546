/*
 * Holds an answer that arrives late, in a block that copies share, so giving it to one copy gives
 * it to all of them.
 */
#include "VexelCAD/reconstructions/segmentation/FoundTeeth.h"

#include <atomic>

#include "VexelCAD/reconstructions/engine/DesignKind.h"

struct FoundTeeth::Answer {
    ToothLabels labels;  ///< never change once they are known, so others read them without a lock
    std::atomic<bool> known = false;
};

FoundTeeth::FoundTeeth() : m_answer(std::make_shared<Answer>()) {}

FoundTeeth::FoundTeeth(ToothLabels labels) : FoundTeeth() {
    Give(std::move(labels));
}

const ToothLabels& FoundTeeth::Get() const {
    static const ToothLabels unknown;
    return m_answer->known ? m_answer->labels : unknown;
}

// Const, as it changes the shared block and not the handle. The labels must be in place before
// `known` is set, since readers look at the flag first. An empty answer leaves it unknown.
void FoundTeeth::Give(ToothLabels labels) const {
    if (m_answer->known || labels.empty()) return;
    m_answer->labels = std::move(labels);
    m_answer->known = true;
}

bool FoundTeeth::operator==(const FoundTeeth& other) const {
    return m_answer == other.m_answer || (m_answer->known && other.m_answer->known && Get() == other.Get());
}

void FoundTeeth::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    DesignStorage::Write(document, parent, name, Get());
}

// Takes a new block, so copies made earlier keep their answer.
void FoundTeeth::Read(const QDomElement& element) {
    ToothLabels labels;
    DesignStorage::Read(element, labels);
    *this = FoundTeeth(std::move(labels));
}
