/*
 * Maintains the links of the tag tree: it finds and creates nodes by path, copies them, and
 * unlinks and deletes them. A node points to its first child and its next sibling, while
 * m_previous points back to the sibling before or, for a first child, to the parent. Both
 * directions have to change together, because GetParentObject and the destructor rely on them.
 * ManageCXmlHierarchy resolves paths for look-ups and for creation alike.
 */
#include "foundation/xml/CXml.h"

#include <cstring>
#include <utility>

namespace STLLibrary {
namespace {

constexpr std::string_view kSeparator = pcTagSeparator;

std::string_view WithoutLeadingSeparator(std::string_view path) {
    return path.starts_with(kSeparator) ? path.substr(kSeparator.size()) : path;
}

}  // namespace

// Whether a tag would be found again in the text form.
bool CXml::IsReadable(std::string_view tag) {
    return tag.size() < 1000 && !tag.starts_with('/') && tag.find('>') == tag.npos && tag.find('\0') == tag.npos &&
           tag.find(" len=") == tag.npos;
}

// Keeps only the first tag of the path, so "a::b" gives "a". Just the backward link is set here;
// the caller must link the node in from the other side.
CXml::CXml(const char* path, CXml* previous)
    : m_tag(path ? std::optional(std::string(path, static_cast<std::size_t>(FirstTagLength(path)))) : std::nullopt),
      m_previous(previous) {}

CXml::CXml(const CXml& source, CXml* previous, bool withSiblings)
    : m_tag(source.m_tag), m_data(source.m_data), m_previous(previous) {
    if (source.m_child) m_child = new CXml(*source.m_child, this, true);
    if (!withSiblings) return;
    CXml* last = this;
    for (const CXml* other = source.m_next; other; other = other->m_next) {
        // Each sibling is copied without its own followers, because this loop links them.
        // Recursion therefore grows with the depth of the tree, not with the length of a chain.
        last->m_next = new CXml(*other, last, false);
        last = last->m_next;
    }
}

CXml& CXml::operator=(const CXml& source) {
    if (this == &source) return *this;
    // The source may be a part of what is cleared.
    const CXml copy(source);
    Clear();
    int counter = 0;
    const std::string tag(m_tag ? WithoutLeadingSeparator(*m_tag) : std::string_view());
    AddXMLObject(m_tag ? tag.c_str() : nullptr, &copy, 1, counter, false);
    return *this;
}

CXml::~CXml() {
    m_destroying = true;
    DeleteChain(std::exchange(m_child, nullptr));
    // Without a live predecessor the node takes the siblings after it along. Inside a tree it only
    // closes the gap: deleting B from A, B, C makes C follow A.
    if (!m_previous || m_previous->m_destroying) {
        DeleteChain(m_next);
        return;
    }
    // The predecessor may be the parent or a sibling, so both of its links are checked.
    if (m_previous->m_child == this) m_previous->m_child = m_next;
    if (m_previous->m_next == this) m_previous->m_next = m_next;
    if (m_next) m_next->m_previous = m_previous;
}

// A loop, because a chain of siblings can be longer than the stack is deep.
void CXml::DeleteChain(CXml* first) {
    while (first) {
        // Both links are cut before the delete; otherwise the destructor would delete the rest of
        // the chain itself or reach back to the parent.
        CXml* next = std::exchange(first->m_next, nullptr);
        first->m_previous = nullptr;
        delete first;
        first = next;
    }
}

int CXml::FirstTagLength(const char* path) {
    const char* end = std::strstr(path, pcTagSeparator);
    return static_cast<int>(end ? end - path : std::strlen(path));
}

CXml* CXml::ManageCXmlHierarchy(const char* path, int mode, bool startAtThis) {
    if (!path) return this;
    std::string_view rest = WithoutLeadingSeparator(path);
    const bool create = mode & 2;
    CXml* parent = this;
    CXml* node = startAtThis ? this : m_child;
    for (;;) {
        CXml* last = nullptr;
        bool found = false;
        for (; node; last = node, node = node->m_next) {
            // The tag must be followed by the end of the path or a separator. For "ab::c" a node
            // "a" matches as a prefix, but "b::c" remains, so the search moves on. The first match
            // is final: later siblings with the same tag aren't searched.
            if (!node->m_tag || !rest.starts_with(*node->m_tag)) continue;
            const std::string_view after = rest.substr(node->m_tag->size());
            if (after.empty()) return node;
            if (!after.starts_with(kSeparator)) continue;
            rest = after.substr(kSeparator.size());
            found = true;
            break;
        }
        if (!found) {
            if (!create) return nullptr;
            const std::string_view tag = rest.substr(0, rest.find(kSeparator));
            if (!IsReadable(tag)) return nullptr;
            // The new node goes behind the last sibling or, if there is none, becomes the first
            // child. In that case the parent loses its data, since a node can't have both.
            CXml*& link = last ? last->m_next : parent->m_child;
            if (!last) parent->m_data.reset();
            node = link = new CXml(std::string(tag).c_str(), last ? last : parent);
            if (tag.size() == rest.size()) return node;
            rest.remove_prefix(tag.size() + kSeparator.size());
        }
        parent = node;
        node = node->m_child;
    }
}

int CXml::Clear() {
    DeleteChain(std::exchange(m_child, nullptr));
    m_data.reset();
    return 0;
}

CXml* CXml::GetObjectPtr(const char* path) {
    return ManageCXmlHierarchy(path, 0, false);
}

const CXml* CXml::GetObjectPtr(const char* path) const {
    // The cast is sound because a look-up with mode 0 creates and changes nothing.
    return const_cast<CXml*>(this)->GetObjectPtr(path);
}

CXml* CXml::GetParentObject() const {
    // Walks back over the siblings to the first child, whose m_previous is the parent. A root ends
    // with null.
    const CXml* node = this;
    while (node->m_previous && node->m_previous->m_child != node) node = node->m_previous;
    return node->m_previous;
}

bool CXml::IsWithin(const CXml* other) const {
    for (const CXml* node = this; node; node = node->GetParentObject())
        if (node == other) return true;
    return false;
}

int CXml::EraseTag(const char* path) {
    // A null path would name this node itself, so it is refused. The destructor does the
    // unlinking.
    CXml* node = path ? GetObjectPtr(path) : nullptr;
    if (!node) return -1;
    delete node;
    return 0;
}

CXml::Results& CXml::Area() {
    if (!m_results) m_results = std::make_unique<Results>();
    return *m_results;
}

int CXml::GetList(const char* path, char**& names, int& count) {
    names = nullptr;
    count = 0;
    const CXml* node = GetObjectPtr(path);
    if (!node) return -1;
    Results& area = Area();
    area.names.clear();
    area.namePointers.clear();
    for (const CXml* child = node->m_child; child; child = child->m_next)
        area.names.push_back(child->m_tag.value_or(""));
    // Pointers are taken only once the list is complete, because a growing vector moves its
    // strings and short ones carry their characters with them.
    for (std::string& name : area.names) area.namePointers.push_back(name.data());
    count = static_cast<int>(area.names.size());
    if (count > 0) names = area.namePointers.data();
    return 0;
}

}  // namespace STLLibrary
