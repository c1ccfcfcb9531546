/*
 * Merges one tree into another and also counts, renames and sorts nodes. AddXMLObject guards
 * against overlapping trees and hands over to Merge, which finds the target and calls CopyContent;
 * that writes a leaf or calls Merge again for the children. The counter passed through these calls
 * tells how many values were copied, and SetTagValues judges its success by it.
 */
#include <algorithm>
#include <cstring>

#include "foundation/xml/CXml.h"

namespace STLLibrary {

int CXml::AddXMLObject(const char* path, const CXml* source, int create, int& counter, bool withSiblings) {
    CXml* target = create ? ManageCXmlHierarchy(path, 3, false) : GetObjectPtr(path);
    if (!target) return -1;
    if (!source) return 0;
    // If one tree contains the other, merging would change the nodes it is reading, so the source
    // is copied first.
    if (!target->IsWithin(source) && !source->IsWithin(target))
        return Merge(path, *source, create, counter, withSiblings);
    const CXml copy(*source, nullptr, withSiblings);
    return Merge(path, copy, create, counter, withSiblings);
}

int CXml::Merge(const char* path, const CXml& source, int create, int& counter, bool withSiblings) {
    CXml* target = create ? ManageCXmlHierarchy(path, 3, false) : GetObjectPtr(path);
    if (!target) return -1;
    bool good = target->CopyContent(source, create, counter);
    if (!withSiblings || !source.m_next) return good ? 0 : -1;
    // The siblings of the source belong beside the target, under its parent and their own tags.
    // Each is merged without its followers, as this loop visits them, and one failure doesn't stop
    // the rest.
    CXml* parent = target->GetParentObject();
    if (!parent) return -1;
    for (const CXml* other = source.m_next; other; other = other->m_next)
        good &= parent->Merge(other->GetTagName(), *other, create, counter, false) == 0;
    return good ? 0 : -1;
}

bool CXml::CopyContent(const CXml& source, int create, int& counter) {
    if (source.m_child) {
        const int copied = Merge(source.m_child->GetTagName(), *source.m_child, create, counter, true);
        // A failure further down is passed on only when create is 1.
        return copied == 0 || create != 1;
    }
    if (!source.m_data) return false;
    // Without create, a value never replaces a branch. It is skipped without an error and isn't
    // counted.
    if (!create && m_child) return true;
    if (SetBytes(nullptr, *source.m_data) != 0) return false;
    ++counter;
    return true;
}

int CXml::SetTagValues(const char* path, const CXml* source) {
    if (!source) return -1;
    const int own = CountDataTags(false);
    const int theirs = source->CountDataTags(false);
    int counter = 0;
    if (AddXMLObject(path, source, 0, counter, false) != 0) return -1;
    // Success means that the copied values match the leaf count of either side. With 5 leaves here
    // and 3 in the source, 3 copied values succeed; 2 fail, but stay written.
    return counter == own || counter == theirs ? 0 : -1;
}

int CXml::SetTree(const char* path, const CXml* source) {
    CXml* node = GetObjectPtr(path);
    const CXml* other = source ? source->GetObjectPtr(path) : nullptr;
    if (!node || !other) return -1;
    int counter = 0;
    // A leaf takes the whole content of its counterpart, so it may gain children. For a branch,
    // only the children that exist here are looked up in the source.
    if (!node->m_child) return node->AddXMLObject(nullptr, other, 1, counter, false);
    int result = 0;
    for (CXml* child = node->m_child; child; child = child->m_next) {
        const CXml* match = other->m_child;
        while (match && match->m_tag != child->m_tag) match = match->m_next;
        if (!match || child->SetTree(nullptr, match) != 0) result = -1;
    }
    return result;
}

int CXml::CountDataTags(bool withSiblings) const {
    int count = 0;
    // A branch counts as its leaves, not as itself: a node with leaves b and c gives 2. A leaf
    // counts if it has a tag, even without data.
    for (const CXml* node = this; node; node = withSiblings ? node->m_next : nullptr)
        count += node->m_child ? node->m_child->CountDataTags(true) : node->m_tag.has_value();
    return count;
}

int CXml::Rename(const char* newTag) {
    CXml* parent = GetParentObject();
    if (!parent || !newTag || !m_tag) return -1;
    const std::string_view separator = pcTagSeparator;
    std::string tag(newTag);
    if (tag.starts_with(separator)) tag.erase(0, separator.size());
    // The check covers the node itself as well, so renaming it to its present tag fails.
    if (!IsReadable(tag) || parent->TagExists(tag.c_str())) return -1;
    m_tag = std::move(tag);
    return 0;
}

void CXml::Sort(bool ascending) {
    std::vector<CXml*> children;
    // The children are collected first, because relinking overwrites the m_next pointers this loop
    // follows.
    for (CXml* child = m_child; child; child = child->m_next) children.push_back(child);
    std::sort(children.begin(), children.end(),
              [](const CXml* a, const CXml* b) { return QSortCXmlComparativeFunction(&a, &b) < 0; });
    if (!ascending) std::reverse(children.begin(), children.end());
    CXml* previous = this;
    for (CXml* child : children) {
        (previous == this ? m_child : previous->m_next) = child;
        child->m_previous = previous;
        // Ends the chain for now, so the last child doesn't keep a link to its former neighbour.
        child->m_next = nullptr;
        child->Sort(ascending);
        previous = child;
    }
}

int QSortCXmlComparativeFunction(const void* a, const void* b) {
    const auto tag = [](const void* entry) {
        const char* name = (*static_cast<const CXml* const*>(entry))->GetTagName();
        return name ? name : "";
    };
    // Compares bytes, so "B" comes before "a" and "a10" before "a2". Untagged nodes count as empty
    // and come first.
    return std::strcmp(tag(a), tag(b));
}

}  // namespace STLLibrary
