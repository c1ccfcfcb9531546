#pragma once

#include "VexelOpen/study/dicom/DicomElements.h"

/// Walks a file's elements for `DicomElements`. Sequences are a list of open levels, not calls of itself,
/// since some files nest them without end.
class DicomParser {
public:
    DicomParser(DicomElements& out, QIODevice& device);

    /// The part that tells how the rest is written; then `position` is behind it.
    Status ReadMeta();
    Status ReadDataset();
    std::int64_t position() const { return m_position; }

private:
    struct Level {
        std::int64_t end;  ///< at the latest; a delimiter may come before
        DicomTag sequence;
        bool isItem;
        bool implicitVr;
        bool keep;
    };
    struct Element {
        DicomTag tag = 0;
        std::uint32_t length = 0;
        int headerSize = 8;
        bool isSequence = false;
        bool isUnknown = false;
        bool isWords = false;
    };

    /// Bytes at a place of the file, or null when it ends before.
    const std::uint8_t* Look(std::int64_t position, int count);
    std::uint32_t Number(const std::uint8_t* bytes, int count) const;
    bool ReadElement(Element& element, bool implicitVr);
    void GuessEncoding();
    void CloseLevels();
    void ReadDelimiter(const Element& element);
    void EnterSequence(const Element& element);
    void ReadPixels(const Element& element);
    void Keep(const Element& element);
    bool HoldsItem(const Element& element);
    std::int64_t End(std::int64_t start, std::uint32_t length) const;
    bool InFrames() const;

    DicomElements& m_out;
    QIODevice& m_device;
    std::int64_t m_size;
    std::int64_t m_position = 0;
    bool m_isMarked = false;  ///< the file says that it is one
    bool m_implicitVr = false;
    std::vector<Level> m_levels;
    int m_frame = -1;
    std::int64_t m_kept = 0;
    QByteArray m_window;
    std::int64_t m_windowStart = 0;
};
