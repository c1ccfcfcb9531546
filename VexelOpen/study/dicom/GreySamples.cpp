#include "VexelOpen/study/dicom/GreySamples.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/dicom/PixelFormat.h"

GreySamples::GreySamples(const PixelFormat& format, const ImageDicomData& header)
    : m_bytes(format.allocated / 8),
      m_isSigned(format.isSigned),
      m_up(format.allocated - 1 - format.highBit),
      m_down(format.allocated - format.stored),
      m_slope(header.rescaleSlope == 0 ? 1 : header.rescaleSlope),
      m_intercept(header.rescaleIntercept) {
    // Without a scale in Hounsfield units the whole range of such images is moved to where it fits.
    if (header.negativeIntensitySign && !m_isSigned && format.stored == 16 && !header.modality.startsWith('C'))
        m_intercept -= 32768 * m_slope;
}

template <class Stored, class Scale>
void GreySamples::Run(const std::uint8_t* stored, std::size_t count, std::int16_t* values, int up, int down,
                      Scale scale) {
    using Limits = std::numeric_limits<std::int16_t>;
    const auto one = [=](const std::uint8_t* from, std::int16_t* to) {
        Stored sample;
        std::memcpy(&sample, from, sizeof sample);
        sample = static_cast<Stored>(sample << up);
        const auto value = scale(static_cast<Stored>(sample >> down));
        using Value = decltype(value);
        *to = static_cast<std::int16_t>(std::clamp<Value>(value, Limits::min(), Limits::max()));
    };
    // Blocks of a fixed length let the compiler use vector instructions.
    constexpr std::size_t block = 256;
    std::size_t i = 0;
    for (; i + block <= count; i += block) {
        std::int16_t results[block];
        for (std::size_t k = 0; k < block; ++k) one(stored + (i + k) * sizeof(Stored), results + k);
        std::memcpy(values + i, results, sizeof results);
    }
    for (; i < count; ++i) one(stored + i * sizeof(Stored), values + i);
}

template <class Stored>
void GreySamples::Choose(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const {
    const bool isWhole = m_slope == 1 && m_intercept == std::trunc(m_intercept) && std::abs(m_intercept) < 1e6;
    if (isWhole)
        Run<Stored>(stored, count, values, m_up, m_down,
                    [add = static_cast<int>(m_intercept)](Stored sample) { return sample + add; });
    else
        Run<Stored>(stored, count, values, m_up, m_down,
                    [slope = m_slope, add = m_intercept](Stored sample) { return sample * slope + add; });
}

void GreySamples::Convert(const std::uint8_t* stored, std::size_t count, std::int16_t* values) const {
    if (m_bytes == 1)
        m_isSigned ? Choose<std::int8_t>(stored, count, values) : Choose<std::uint8_t>(stored, count, values);
    else
        m_isSigned ? Choose<std::int16_t>(stored, count, values) : Choose<std::uint16_t>(stored, count, values);
}
