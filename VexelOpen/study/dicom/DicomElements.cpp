/*
 * Reads a DICOM header into lists of tagged values and answers lookups from them. Read lets a
 * DicomParser fill the object, first with the part that names the transfer syntax, then with the
 * dataset, which is inflated beforehand if the syntax asks for it. Lookups scan the lists and
 * return an empty result when a tag is absent. Pixel data isn't loaded; Open gives a device on
 * which the recorded offsets hold.
 */
#include "VexelOpen/study/dicom/DicomElements.h"

#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <algorithm>

#include "VexelOpen/study/dicom/DicomParser.h"
#include "VexelOpen/study/dicom/Inflate.h"

namespace {

std::vector<double> Numbers(QByteArray text) {
    // Some scanners write decimals in the fashion of their country.
    text.replace(',', '.');
    std::vector<double> numbers;
    for (const QByteArray& part : text.split('\\')) {
        bool ok = false;
        const double number = part.trimmed().toDouble(&ok);
        // Stops rather than skips, so that later numbers don't move into the wrong place: "1\x\3"
        // gives just 1.
        if (!ok || !std::isfinite(number)) break;
        numbers.push_back(number);
    }
    return numbers;
}

}  // namespace

Result<DicomElements> DicomElements::Read(const QString& path) {
    QFile file(path);
    // Opening a pipe would wait for whoever writes into it.
    if (!QFileInfo(path).isFile() || !file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return Fail(Failure::Kind::Io, "The file can't be opened.");
    DicomElements elements;
    elements.m_path = std::make_shared<QString>(path);
    DicomParser parser(elements, file);
    if (Status read = parser.ReadMeta(); !read) return tl::unexpected(read.error());
    // Deflated little-endian syntax: everything behind the meta part is one compressed stream.
    if (elements.m_syntax == "1.2.840.10008.1.2.1.99") {
        Result<QByteArray> inflated = Inflate(file, parser.position());
        if (!inflated) return tl::unexpected(inflated.error());
        elements.m_inflated = std::move(*inflated);
        QBuffer buffer(&elements.m_inflated);
        buffer.open(QIODevice::ReadOnly);
        // A new parser starts at 0 of the inflated bytes, so pixel offsets count from there. It
        // hasn't seen the file's mark, so the first element has to look plausible.
        if (Status read = DicomParser(elements, buffer).ReadDataset(); !read) return tl::unexpected(read.error());
    } else if (Status read = parser.ReadDataset(); !read) {
        return tl::unexpected(read.error());
    }
    return elements;
}

std::unique_ptr<QIODevice> DicomElements::Open() const {
    std::unique_ptr<QIODevice> device;
    if (m_inflated.isEmpty()) {
        device = std::make_unique<QFile>(*m_path);
    } else {
        // The device gets its own QByteArray, which shares the bytes with m_inflated and keeps
        // them alive.
        auto buffer = std::make_unique<QBuffer>();
        buffer->setData(m_inflated);
        device = std::move(buffer);
    }
    if (!device->open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return nullptr;
    return device;
}

const QByteArray* DicomElements::Find(const std::vector<Value>& values, DicomTag tag) {
    // When a tag occurs twice, the first value wins.
    for (const Value& value : values)
        if (value.tag == tag) return &value.bytes;
    return nullptr;
}

bool DicomElements::has(DicomTag tag) const {
    return Find(m_values, tag) != nullptr;
}

QByteArray DicomElements::text(DicomTag tag) const {
    const QByteArray* bytes = Find(m_values, tag);
    if (!bytes) return {};
    const int end = bytes->indexOf('\0');
    return bytes->left(end < 0 ? bytes->size() : end).trimmed();
}

QByteArray DicomElements::bytes(DicomTag tag) const {
    const QByteArray* found = Find(m_values, tag);
    return found ? *found : QByteArray();
}

std::optional<int> DicomElements::word(DicomTag tag) const {
    const QByteArray* bytes = Find(m_values, tag);
    if (!bytes || bytes->size() < 2) return std::nullopt;
    // The bytes 01 02 give 0x0201 in a little-endian file and 0x0102 in a big-endian one.
    const auto low = static_cast<std::uint8_t>(bytes->at(m_bigEndian ? 1 : 0));
    const auto high = static_cast<std::uint8_t>(bytes->at(m_bigEndian ? 0 : 1));
    return low | high << 8;
}

std::vector<double> DicomElements::numbers(DicomTag tag) const {
    return Numbers(text(tag));
}

std::vector<double> DicomElements::frameNumbers(int frame, DicomTag tag) const {
    // The binary search works because the parser only ever counts frames upwards while it appends
    // to m_frames.
    const auto first = std::lower_bound(m_frames.begin(), m_frames.end(), frame,
                                        [](const Value& value, int number) { return value.frame < number; });
    for (auto value = first; value != m_frames.end() && value->frame == frame; ++value)
        if (value->tag == tag) return Numbers(value->bytes);
    // A frame's own value goes before the shared one.
    const QByteArray* shared = Find(m_shared, tag);
    return shared ? Numbers(*shared) : std::vector<double>();
}
