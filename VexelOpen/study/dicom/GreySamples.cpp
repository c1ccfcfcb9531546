/*
 * Converts raw grey samples to signed 16-bit values by shifting out unused bits and then applying
 * slope and intercept. The constructor works out shifts and scale once; Convert picks a plain copy
 * or the type of the samples, Choose picks whole-number or floating-point arithmetic, and Run does
 * the loop.
 */
#include "VexelOpen/study/dicom/GreySamples.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

// Hundreds of slices pass through here while the user waits.
#pragma GCC optimize("O3")

GreySamples::GreySamples(const PixelFormat& format, const ImageDicomData& header, double slope, double intercept)
    : m_bytes(format.allocated / 8),
      m_isSigned(format.isSigned),
      m_up(format.allocated - 1 - format.highBit),
      m_down(format.allocated - format.stored),
      m_slope(slope == 0 ? 1 : slope),
      m_intercept(intercept) {
    // Without a scale in Hounsfield units the whole range of such images is moved to where it fits.
    if (header.negativeIntensitySign && !m_isSigned && format.stored == 16 && !header.modality.startsWith('C'))
        m_intercept -= 32768 * m_slope;
}

// The left shift moves the highest used bit to the top of Stored, the right shift moves the lowest
// one down to bit 0 and copies the sign if the type has one. With 12 bits stored in 16 and a high
// bit of 11 both shifts are 4: 0x0FFF becomes 0xFFF0, then -1 if signed and 4095 if not.
template <class Stored, class Scale>
void GreySamples::Run(const std::uint8_t* stored, std::size_t count, std::int16_t* values, int up, int down,
                      Scale scale) {
    // Blocks of a fixed length in typed arrays: so the compiler uses vector instructions.
    constexpr std::size_t block = 512;
    // Zeroed because the last block is worked through to its full length even if fewer samples are
    // left. Of 700 samples the second block holds 188, and just those results are copied out.
    Stored samples[block] = {};
    std::int16_t results[block];
    for (std::size_t i = 0; i < count; i += block) {
        const std::size_t length = std::min(block, count - i);
        std::memcpy(samples, stored + i * sizeof(Stored), length * sizeof(Stored));
        for (std::size_t k = 0; k < block; ++k) {
            const auto value = scale(static_cast<Stored>(static_cast<Stored>(samples[k] << up) >> down));
            using Value = decltype(value + 0);
            // The limits are applied in the type of the sum, int or double, because a cast of a
            // larger value to 16 bits would come out wrong.
            const Value low = value < Value{-32768} ? Value{-32768} : value;
            results[k] = static_cast<std::int16_t>(low > Value{32767} ? Value{32767} : low);
        }
        std::memcpy(values + i, results, length * sizeof(std::int16_t));
    }
}

template <class Stored>
void GreySamples::Choose(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const {
    // Below a million the sum with a 16-bit sample can't overflow an int, so a slope of 1 with an
    // intercept of -1024 needs no floating point. Otherwise the cast in Run cuts off the fraction:
    // 3 * 0.5 gives 1.
    const bool isWhole = m_slope == 1 && m_intercept == std::trunc(m_intercept) && std::abs(m_intercept) < 1e6;
    if (isWhole)
        Run<Stored>(stored, count, values, m_up, m_down,
                    [add = static_cast<int>(m_intercept)](Stored sample) { return sample + add; });
    else
        Run<Stored>(stored, count, values, m_up, m_down,
                    [slope = m_slope, add = m_intercept](Stored sample) { return sample * slope + add; });
}

void GreySamples::Convert(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const {
    const bool isReady = m_bytes == 2 && m_isSigned && m_up == 0 && m_down == 0 && m_slope == 1 && m_intercept == 0;
    if (isReady) {
        std::memcpy(values, stored, count * sizeof *values);
        return;
    }
    if (m_bytes == 1)
        m_isSigned ? Choose<std::int8_t>(stored, count, values) : Choose<std::uint8_t>(stored, count, values);
    else
        m_isSigned ? Choose<std::int16_t>(stored, count, values) : Choose<std::uint16_t>(stored, count, values);
}
