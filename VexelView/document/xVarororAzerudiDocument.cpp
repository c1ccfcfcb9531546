/*
 * Puts typed values into a CXml tree under tag paths and reads them back. Numbers go to the tree
 * directly, while texts, pictures and files are first turned into bytes and share the one pair of
 * byte methods. The readers check what comes out of the tree before they touch the caller's
 * variable where a bad number or picture could do harm. Next to the tree, the content holds the
 * inlining modes, which matter only when the project is written as JSON. Each document owns its
 * content alone, and the pointer to it is never null.
 */
#include "VexelView/document/xVarororAzerudiDocument.h"

#include <QBuffer>
#include <QColor>
#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QPixmap>
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "VexelView/document/DocumentContent.h"
#include "foundation/files/WriteFile.h"

xVarororAzerudiDocument::xVarororAzerudiDocument() : m_content(std::make_unique<Content>()) {}
// Defaulted here and not in the class, because unique_ptr needs the complete Content to delete it.
xVarororAzerudiDocument::~xVarororAzerudiDocument() = default;
xVarororAzerudiDocument::xVarororAzerudiDocument(const xVarororAzerudiDocument& other)
    : m_content(std::make_unique<Content>(*other.m_content)) {}
// The source gets a fresh, empty content instead of a null pointer, since the other methods use
// m_content unchecked. A moved-from document therefore stays usable.
xVarororAzerudiDocument::xVarororAzerudiDocument(xVarororAzerudiDocument&& other) noexcept
    : m_content(std::exchange(other.m_content, std::make_unique<Content>())) {}
// The parameter is already a copy or a moved document, so a swap is enough; the old content is
// destroyed with it. This also covers assignment to itself.
xVarororAzerudiDocument& xVarororAzerudiDocument::operator=(xVarororAzerudiDocument other) noexcept {
    m_content.swap(other.m_content);
    return *this;
}

int xVarororAzerudiDocument::SetData(const TagPath& path, int value) {
    return m_content->Tree.SetData(path.c_str(), value);
}
int xVarororAzerudiDocument::SetData(const TagPath& path, double value) {
    return m_content->Tree.SetData(path.c_str(), value);
}
int xVarororAzerudiDocument::SetData(const TagPath& path, float value) {
    return m_content->Tree.SetData(path.c_str(), value);
}
int xVarororAzerudiDocument::SetData(const TagPath& path, const char* text) {
    return m_content->Tree.SetData(path.c_str(), text);
}
int xVarororAzerudiDocument::SetData(const TagPath& path, const QString& text) {
    // Passing the length keeps a zero character within the text, at which the `const char*`
    // overload would have no way to go on.
    const QByteArray bytes = text.toUtf8();
    return SetData(path, bytes.constData(), bytes.size());
}

// These follow the path without a separator: "MAT" gives "MATCLRED", while "MAT::" gives
// "MAT::CLRED".
static constexpr const char* ColourTags[] = {"CLRED", "CLGREEN", "CLBLUE", "CLALPHA"};

int xVarororAzerudiDocument::SetData(const TagPath& path, const QColor& colour) {
    const int parts[] = {colour.red(), colour.green(), colour.blue(), colour.alpha()};
    int result = 0;
    // The results are 0 or -1, so OR gives -1 as soon as one part fails; the other parts are still
    // written.
    for (int i = 0; i < 4; ++i) result |= SetData(path + ColourTags[i], parts[i]);
    return result;
}

int xVarororAzerudiDocument::GetData(const TagPath& path, QColor& colour) const {
    int parts[] = {colour.red(), colour.green(), colour.blue(), colour.alpha()};
    // AND works the other way round: -1 & -1 stays -1, but a single 0 makes it 0 for good. One
    // stored part is thus enough, and the missing ones keep the caller's values. With only CLRED =
    // 10 stored, (0, 0, 255, 255) becomes (10, 0, 255, 255).
    int found = -1;
    for (int i = 0; i < 4; ++i) found &= GetData(path + ColourTags[i], parts[i]);
    if (found == 0) colour = QColor(parts[0], parts[1], parts[2], parts[3]);
    return found;
}

int xVarororAzerudiDocument::SetData(const TagPath& path, const char* bytes, int length, const char* scrambleKey,
                                     DataInliningMode mode) {
    const int result = m_content->Tree.SetData(path.c_str(), bytes, length, scrambleKey);
    // Default isn't recorded, so a later write without a mode keeps the one that was set before.
    if (result == 0 && mode != DataInliningMode::Default) m_content->Modes[path.Text()] = mode;
    return result;
}

int xVarororAzerudiDocument::GetData(const TagPath& path, double& value) const {
    double number = 0;
    // Geometry can't cope with what isn't a number.
    if (m_content->Tree.GetData(path.c_str(), number) != 0 || !std::isfinite(number)) return -1;
    value = number;
    return 0;
}
int xVarororAzerudiDocument::GetData(const TagPath& path, float& value) const {
    return m_content->Tree.GetData(path.c_str(), value);
}
int xVarororAzerudiDocument::GetData(const TagPath& path, int& value) const {
    double number = 0;  // some writers leave a fraction
    // The range is checked before the cast, which is undefined for a double that doesn't fit. 3.9
    // becomes 3 and -3.9 becomes -3; 1e30 gives -1 and leaves `value` as it was.
    if (GetData(path, number) != 0 || !(std::abs(number) <= std::numeric_limits<int>::max())) return -1;
    value = static_cast<int>(number);
    return 0;
}
int xVarororAzerudiDocument::GetData(const TagPath& path, QString& text) const {
    QByteArray bytes;
    const int found = GetData(path, bytes);
    text = QString::fromUtf8(bytes);
    return found;
}
int xVarororAzerudiDocument::GetData(const TagPath& path, std::string& text) const {
    QByteArray bytes;
    const int found = GetData(path, bytes);
    text = bytes.toStdString();
    return found;
}
int xVarororAzerudiDocument::GetDataLatin1(const TagPath& path, QString& text) const {
    QByteArray bytes;
    const int found = GetData(path, bytes);
    text = QString::fromLatin1(bytes);
    return found;
}
int xVarororAzerudiDocument::GetData(const TagPath& path, QByteArray& bytes, const char* scrambleKey) const {
    char* data = nullptr;
    int length = 0;
    const int found = m_content->Tree.GetData(path.c_str(), data, length, scrambleKey);
    // The QByteArray makes its own copy, so the result doesn't depend on the tree's result area.
    // An empty value and a missing one both give empty bytes; only the return value tells them
    // apart.
    bytes = found == 0 ? QByteArray(data, length) : QByteArray();
    return found;
}

int xVarororAzerudiDocument::SetVector(const TagPath& path, const double* values, int count) {
    return m_content->Tree.SetVector(path.c_str(), values, count);
}
int xVarororAzerudiDocument::SetVector(const TagPath& path, const int* values, int count) {
    return m_content->Tree.SetVector(path.c_str(), values, count);
}
int xVarororAzerudiDocument::GetVector(const TagPath& path, double* values, int count) const {
    // Works on a copy that starts with the caller's numbers, so that places the tree doesn't fill
    // keep them. If "1 nan 3" is read, nothing is copied back. If three numbers are asked for and
    // only two are stored, those two are copied and the result is still -1.
    std::vector<double> numbers(values, values + count);
    const int found = m_content->Tree.GetVector(path.c_str(), numbers.data(), count);
    if (!std::ranges::all_of(numbers, [](double number) { return std::isfinite(number); })) return -1;
    std::ranges::copy(numbers, values);
    return found;
}
int xVarororAzerudiDocument::GetVector(const TagPath& path, int* values, int count) const {
    return m_content->Tree.GetVector(path.c_str(), values, count);
}

int xVarororAzerudiDocument::SetImage(const TagPath& path, const QImage* image) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    // Nothing is stored unless the whole picture could be encoded, so an earlier one under this
    // path survives a failure.
    if (!image || !buffer.open(QIODevice::WriteOnly) || !image->save(&buffer, "BMP")) return -1;
    return SetData(path, bytes.constData(), bytes.size());
}
int xVarororAzerudiDocument::SetImage(const TagPath& path, const QPixmap* image) {
    // A null pointer becomes a null QImage, which can't be saved and so ends in -1 as well.
    const QImage copy = image ? image->toImage() : QImage();
    return SetImage(path, &copy);
}
int xVarororAzerudiDocument::GetImage(const TagPath& path, QImage* image) const {
    QByteArray bytes;
    QImage read;
    // The format is recognised from the bytes themselves. Decoding goes into a local image, so
    // that a failure leaves the caller's alone.
    if (GetData(path, bytes) != 0 || !read.loadFromData(bytes)) return -1;
    *image = read;
    return 0;
}
int xVarororAzerudiDocument::GetImage(const TagPath& path, QPixmap* image) const {
    QImage read;
    if (GetImage(path, &read) != 0) return -1;
    *image = QPixmap::fromImage(read);
    return 0;
}

Status xVarororAzerudiDocument::SetFileData(const TagPath& path, const QString& fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) {
        return Fail(Failure::Kind::Io, "SetFileData Error - can not open file:" + fileName.toStdString());
    }
    const qint64 size = file.size();
    // The length is passed on as an int, hence the upper limit. Empty files are refused too.
    if (size < 1 || size >= std::numeric_limits<int>::max()) {
        return Fail(Failure::Kind::BadFile, "Wrong file size: " + fileName.toStdString());
    }
    const QByteArray bytes = file.readAll();
    // Catches a read that broke off or a file that changed its size meanwhile, before a tag is
    // written.
    if (bytes.size() != size) return Fail(Failure::Kind::Io, "Can not read file: " + fileName.toStdString());
    SetData(path + "::FileStream", bytes.constData(), bytes.size());
    SetData(path + "::FileName", fileName);
    SetData(path + "::FileSize", bytes.size());
    return {};
}

Status xVarororAzerudiDocument::GetFileData(const TagPath& path, const QString& fileName) const {
    QByteArray bytes;
    // Looked up first, so that a missing value neither creates a folder nor touches an existing
    // file.
    if (GetData(path + "::FileStream", bytes) != 0) return Fail(Failure::Kind::NotFound, "There is no embedded file.");
    QDir().mkpath(QFileInfo(fileName).path());
    return WriteFile(fileName, bytes);
}

bool xVarororAzerudiDocument::TagExists(const TagPath& path) const {
    return m_content->Tree.TagExists(path.c_str());
}
int xVarororAzerudiDocument::EraseTag(const TagPath& path) {
    return m_content->Tree.EraseTag(path.c_str());
}
void xVarororAzerudiDocument::Clear() {
    m_content->Tree.Clear();
    // The forced mode isn't reset; it applies to what is stored afterwards too.
    m_content->Modes.clear();
}

int xVarororAzerudiDocument::CopyBranch(const TagPath& to, const xVarororAzerudiDocument& source, const TagPath& from) {
    const CXml* branch = source.m_content->Tree.GetObjectPtr(from.c_str());
    if (!branch) return -1;
    // Only now, when the source branch is known to exist, does the old one go; erasing it keeps
    // its values from mixing with the copied ones.
    EraseTag(to);
    return m_content->Tree.SetData(to.c_str(), branch);
}

void xVarororAzerudiDocument::forceDataInliningMode(DataInliningMode mode) {
    // The values' own modes stay recorded, so going back to Default brings them into force again
    // at the next save.
    m_content->Forced = mode;
}
