/*
 * Writes a CXml tree as tagged text and builds a tree from such text. A leaf's tag carries the
 * byte count of its value, so that values may hold brackets, and a NUL byte ends the document. Get
 * and Save send the same writer's output to memory or to a file, while Set and Load both end in
 * Parse. Get and GetPrint hand out a pointer into Area().text, good only until that buffer is
 * filled again.
 */
#include <QFile>
#include <QSaveFile>
#include <charconv>
#include <fstream>

#include "foundation/files/FileBytes.h"
#include "foundation/xml/CXml.h"

namespace STLLibrary {
namespace {

// Writer and parser share this limit: a node at level 256 may be a leaf but not have children.
constexpr std::size_t kDeepest = 256;
constexpr std::size_t kLongestTag = 1024;
constexpr std::string_view kLength = " len=";

struct Tag {
    std::string_view name;
    std::size_t start = 0;  ///< of the "<"
    std::size_t end = 0;    ///< just past the ">"
    std::optional<std::size_t> length;
    bool isOpen = true;
};

// Returns views into text. For the tag a len=5 at position 0, mark is 1, the name a, the length 5
// and end 9, where the value begins. A tag over 1024 characters, brackets included, isn't found,
// and Parse then stops reading there.
std::optional<Tag> FindTag(std::string_view text, std::size_t from) {
    const std::size_t start = text.find('<', from);
    if (start == text.npos) return std::nullopt;
    const std::size_t end = text.substr(start, kLongestTag).find('>');
    if (end == text.npos) return std::nullopt;
    const std::string_view inner = text.substr(start + 1, end - 1);
    Tag tag{inner, start, start + end + 1, std::nullopt, true};
    const std::size_t mark = inner.rfind(kLength);
    if (mark != inner.npos) {
        const std::string_view digits = inner.substr(mark + kLength.size());
        // Stays negative if no number follows or it overflows an int; the mark then remains part
        // of the name.
        int length = -1;
        std::from_chars(digits.data(), digits.data() + digits.size(), length);
        if (length >= 0) {
            tag.name = inner.substr(0, mark);
            tag.length = static_cast<std::size_t>(length);
            return tag;
        }
    }
    if (inner.starts_with('/')) {
        tag.name = inner.substr(1);
        tag.isOpen = false;
    }
    return tag;
}

/// Hands the text form of `node` and, with `withSiblings`, of those after it to `write`, which gives
/// false to stop. False as well for a tree too deep to be read back.
template <class Write>
bool WriteText(const CXml* node, bool withSiblings, std::size_t level, const Write& write) {
    for (; node; node = withSiblings ? node->GetNextObject() : nullptr) {
        const std::string indent(3 * level, ' ');
        const std::string tag = node->GetTagName() ? node->GetTagName() : "";
        if (const CXml* child = node->GetChildObject()) {
            if (level >= kDeepest || !write(indent + "<" + tag + ">\r\n") ||
                !WriteText(child, true, level + 1, write) || !write(indent + "</" + tag + ">\r\n"))
                return false;
            continue;
        }
        char* data = nullptr;
        int length = 0;
        // Without a key GetData leaves Area().text alone, which Get is filling meanwhile. A node
        // without a value keeps the null and 0 set above and is written with len=0.
        const_cast<CXml*>(node)->GetData(nullptr, data, length);
        if (!write(indent + "<" + tag + " len=" + std::to_string(length) + ">") ||
            !write(std::string_view(data, static_cast<std::size_t>(length))) || !write("</" + tag + ">\r\n"))
            return false;
    }
    return true;
}

template <class Write>
bool WriteDocument(const CXml& node, const Write& write) {
    // A node without a tag is a whole document and writes its children side by side; one with a
    // tag goes out without its siblings.
    const bool isRoot = !node.GetTagName();
    return WriteText(isRoot ? node.GetChildObject() : &node, isRoot, 0, write) && write(std::string_view("", 1));
}

}  // namespace

// The first pass adds up the size and stops once it reaches the largest int, so the length, which
// includes the NUL byte, fits; the second fills the buffer.
int CXml::Get(char*& text, int& length) {
    std::string& out = Area().text;
    out.clear();
    text = nullptr;
    length = 0;
    std::size_t size = 0;
    const bool fits = WriteDocument(*this, [&](std::string_view part) {
        size += part.size();
        return size < static_cast<std::size_t>(std::numeric_limits<int>::max());
    });
    if (!fits) return -1;
    out.reserve(size);
    WriteDocument(*this, [&](std::string_view part) {
        out += part;
        return true;
    });
    text = out.data();
    length = static_cast<int>(out.size());
    return 0;
}

// Returns 1 for success and 0 for failure, unlike Get, Set and Load with their 0 and -1. Without
// commit QSaveFile leaves an existing file as it was.
int CXml::Save(const char* fileName) const {
    QSaveFile file(QString::fromUtf8(fileName));
    if (!file.open(QIODevice::WriteOnly)) return 0;
    const bool written = WriteDocument(*this, [&](std::string_view part) {
        const auto size = static_cast<qint64>(part.size());
        return file.write(part.data(), size) == size;
    });
    return written && file.flush() && file.commit() ? 1 : 0;
}

bool CXml::FileWrite(std::ofstream* stream, const char* bytes, int length, int& written) const {
    stream->write(bytes, length);
    written = stream->good() ? length : 0;
    return stream->good();
}

int CXml::SavePrint(const char*, int, const char*) const {
    return -1;
}

int CXml::Set(const char* text, int length) {
    return text && length >= 0 ? Parse({text, static_cast<std::size_t>(length)}) : -1;
}

int CXml::Load(const char* fileName) {
    const auto file = FileBytes::Read(QString::fromUtf8(fileName));
    if (!file) return -1;
    // Makes Parse hang the elements below this node. An unreadable file returns earlier and
    // changes nothing.
    m_tag.reset();
    return Parse(file->View());
}

// After an opening tag, another one starts a child; after a closing tag, it starts a sibling. The
// tree grows under top, so refused text attaches nothing here, but by then this node has been
// cleared and has lost its tag.
int CXml::Parse(std::string_view text) {
    const bool becomesElement = m_tag.has_value();
    Clear();
    m_tag.reset();

    CXml top;
    std::vector<CXml*> parents;
    CXml* current = nullptr;
    std::size_t leaves = 0;
    std::size_t valueStart = 0;
    bool opened = false;  // The last tag was an opening one.
    std::size_t position = 0;
    while (const std::optional<Tag> tag = FindTag(text, position)) {
        position = tag->end;
        if (tag->isOpen) {
            if (opened) {
                if (parents.size() == kDeepest) return -1;
                parents.push_back(current);
            }
            const std::string name(tag->name);
            CXml*& link = !current ? top.m_child : opened ? current->m_child : current->m_next;
            CXml* node = link = new CXml(name.c_str(), current ? current : &top);
            if (!current) node->m_tag = name;
            current = node;
            valueStart = position;
            if (tag->length) {
                // At least one byte must follow the value. Jumping over the value keeps brackets
                // inside it from being read as tags.
                if (*tag->length >= text.size() - position) return -1;
                position += *tag->length;
            }
        } else {
            if (!opened) {
                if (parents.empty()) return -1;
                current = parents.back();
                parents.pop_back();
            }
            if (!current || *current->m_tag != tag->name) return -1;
            if (opened) {
                // Reaches up to the closing tag, so leaves without a stated length are read as
                // well.
                current->m_data = std::string(text.substr(valueStart, tag->start - valueStart));
                ++leaves;
            }
        }
        opened = tag->isOpen;
    }
    if (!parents.empty() || (opened && leaves > 0)) return -1;
    // Text without tags, or with one lone opening tag, counts as an empty document.
    if (leaves == 0) return 0;

    CXml* first = std::exchange(top.m_child, nullptr);
    first->m_previous = this;
    if (!becomesElement) {
        m_child = first;
        return 0;
    }
    // This node takes the place of the first element; the others follow it.
    m_tag = std::move(first->m_tag);
    m_data = std::move(first->m_data);
    m_child = std::exchange(first->m_child, nullptr);
    if (m_child) m_child->m_previous = this;
    if (CXml* others = std::exchange(first->m_next, nullptr)) {
        CXml* last = others;
        while (last->m_next) last = last->m_next;
        last->m_next = m_next;
        if (m_next) m_next->m_previous = last;
        m_next = others;
        others->m_previous = this;
    }
    first->m_previous = nullptr;
    delete first;
    return 0;
}

// With indentWidth 2 and levelMarks *-, a node b at level 1 prints as two blanks and -b; levels
// past the marks get a blank.
int CXml::GetPrint(char*& text, int indentWidth, const char* levelMarks) {
    std::string marks(kDeepest, ' ');
    if (levelMarks) {
        const std::string_view given(levelMarks);
        marks.replace(0, std::min(given.size(), kDeepest), given.substr(0, kDeepest));
    }
    std::string& out = Area().text;
    out.clear();
    // Passed to itself in order to recurse. Levels from 256 on are left out silently, which keeps
    // marks[level] in range.
    const auto print = [&](const auto& self, const CXml* node, bool withSiblings, std::size_t level) -> void {
        for (; node && level < kDeepest; node = withSiblings ? node->m_next : nullptr) {
            out.append(level * static_cast<std::size_t>(std::max(indentWidth, 0)), ' ');
            out += marks[level] + node->m_tag.value_or("") + "\r\n";
            self(self, node->m_child, true, level + 1);
        }
    };
    print(print, m_tag ? this : m_child, !m_tag, 0);
    text = out.data();
    return 0;
}

}  // namespace STLLibrary
