#pragma once

#include <QByteArray>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/Result.h"

class QIODevice;
class QString;

/// Group and element number as one value, 0xggggeeee.
using DicomTag = std::uint32_t;

/// The header of a DICOM file and the place of its pixels. Made for files that nobody vouches for: it never
/// recurses, walks a file once, and keeps only short values.
class DicomElements {
public:
    static Result<DicomElements> Read(const QString& path);

    bool has(DicomTag tag) const;
    /// The value as written, without padding at its end. Empty when there is none.
    QByteArray text(DicomTag tag) const;
    /// The value with all its bytes.
    QByteArray bytes(DicomTag tag) const;
    /// A binary 16-bit number.
    std::optional<int> word(DicomTag tag) const;
    /// Decimal numbers; ends at the first that isn't one.
    std::vector<double> numbers(DicomTag tag) const;

    /// Values that files with several frames keep for each frame, or once for all. `frame` counts from 0.
    std::vector<double> frameNumbers(int frame, DicomTag tag) const;

    struct Pixels {
        bool present = false;
        bool encapsulated = false;
        bool isWords = false;     ///< samples of one byte, too, were written in pairs
        std::int64_t offset = 0;  ///< of uncompressed pixels
        std::int64_t length = 0;  ///< that the file really holds
        struct Fragment {
            std::int64_t offset, length;
        };
        std::vector<Fragment> fragments;   ///< compressed ones, without the table of offsets
        std::vector<std::uint32_t> table;  ///< where each frame begins, counted from the first fragment; may be empty
    };
    const Pixels& pixels() const { return m_pixels; }
    const QByteArray& transferSyntax() const { return m_syntax; }
    bool bigEndian() const { return m_bigEndian; }

    /// Opens what the offsets refer to.
    std::unique_ptr<QIODevice> Open() const;

private:
    friend class DicomParser;
    struct Value {
        DicomTag tag;
        int frame;
        QByteArray bytes;
    };
    static const QByteArray* Find(const std::vector<Value>& values, DicomTag tag);

    std::vector<Value> m_values;  ///< of the whole file
    std::vector<Value> m_shared;  ///< once for all frames
    std::vector<Value> m_frames;  ///< of single frames, in their order
    Pixels m_pixels;
    QByteArray m_syntax;
    bool m_bigEndian = false;
    std::shared_ptr<const QString> m_path;
    QByteArray m_inflated;  ///< the whole of a deflated file
};
