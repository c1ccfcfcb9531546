#pragma once

#include <array>
#include <cmath>
#include <cstdint>

namespace ml::csg::exact {

/// A whole number of up to 1024 bits, for the few signs that doubles can't settle. Sums and products of mesh
/// coordinates as the predicates form them stay far below that.
class wide {
public:
    wide() = default;
    explicit wide(__int128 value) : m_negative(value < 0) {
        const unsigned __int128 size = m_negative ? -static_cast<unsigned __int128>(value) : value;
        m_limbs[0] = static_cast<std::uint64_t>(size);
        m_limbs[1] = static_cast<std::uint64_t>(size >> 64);
        m_size = m_limbs[1] ? 2 : m_limbs[0] ? 1 : 0;
    }

    int sign() const { return m_size == 0 ? 0 : m_negative ? -1 : 1; }
    wide operator-() const {
        wide result = *this;
        result.m_negative = !m_negative;
        return result;
    }
    friend wide operator+(const wide& a, const wide& b) {
        if (a.m_negative == b.m_negative) return sum(a, b);
        return compare(a, b) >= 0 ? difference(a, b) : difference(b, a);
    }
    friend wide operator-(const wide& a, const wide& b) { return a + -b; }
    friend wide operator*(const wide& a, const wide& b);
    wide operator<<(int bits) const;

    /// The number of bits without leading zeros.
    int bits() const { return m_size == 0 ? 0 : 64 * m_size - __builtin_clzll(m_limbs[m_size - 1]); }
    /// a / b, right to the last few bits.
    static double ratio(const wide& a, const wide& b);

private:
    static constexpr int Limbs = 16;
    static wide sum(const wide& a, const wide& b);
    static wide difference(const wide& larger, const wide& smaller);
    static int compare(const wide& a, const wide& b);
    /// value = result * 2^exponent
    double scaled(int& exponent) const;

    std::array<std::uint64_t, Limbs> m_limbs{};
    int m_size = 0;
    bool m_negative = false;
};

}  // namespace ml::csg::exact
