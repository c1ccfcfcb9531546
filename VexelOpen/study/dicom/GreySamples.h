#pragma once

#include <cstddef>
#include <cstdint>

struct ImageDicomData;
struct PixelFormat;

/// Turns stored samples into the signed 16-bit values that the program works with: Hounsfield units for a CT.
class GreySamples {
public:
    GreySamples(const PixelFormat& format, const ImageDicomData& header, double slope, double intercept);
    /// Values that don't fit are clamped.
    void Convert(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const;

private:
    template <class Stored, class Scale>
    static void Run(const std::uint8_t* stored, std::size_t count, std::int16_t* values, int up, int down, Scale scale);
    template <class Stored>
    void Choose(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const;

    int m_bytes;
    bool m_isSigned;
    int m_up, m_down;  ///< shifts that leave only the bits in use
    double m_slope, m_intercept;
};
