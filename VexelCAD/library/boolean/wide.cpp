/*
 * Does exact arithmetic on a sign and 64-bit limbs, lowest first. Addition goes to `sum` for equal
 * signs and otherwise to `difference`, with `compare` putting the larger size first. All of it
 * relies on `m_size` ending at the highest limb that isn't zero, and on zeros above it. Results
 * have to fit into the fixed number of limbs.
 */
#include "VexelCAD/library/boolean/wide.h"

#include <algorithm>

namespace ml::csg::exact {

// Compares sizes without signs. Since the top limb is never zero, more limbs mean a larger number.
int wide::compare(const wide& a, const wide& b) {
    if (a.m_size != b.m_size) return a.m_size < b.m_size ? -1 : 1;
    for (int i = a.m_size - 1; i >= 0; --i)
        if (a.m_limbs[i] != b.m_limbs[i]) return a.m_limbs[i] < b.m_limbs[i] ? -1 : 1;
    return 0;
}

wide wide::sum(const wide& a, const wide& b) {
    wide result;
    result.m_negative = a.m_negative;
    const int size = std::max(a.m_size, b.m_size);
    unsigned __int128 carry = 0;
    for (int i = 0; i < size; ++i) {
        carry += static_cast<unsigned __int128>(a.m_limbs[i]) + b.m_limbs[i];
        result.m_limbs[i] = static_cast<std::uint64_t>(carry);
        carry >>= 64;
    }
    result.m_size = size;
    // A carry out of the top limb adds one: 2^64 - 1 plus 1 gives the limbs 0 and 1.
    if (carry) result.m_limbs[result.m_size++] = static_cast<std::uint64_t>(carry);
    return result;
}

wide wide::difference(const wide& larger, const wide& smaller) {
    wide result;
    result.m_negative = larger.m_negative;
    bool borrow = false;
    for (int i = 0; i < larger.m_size; ++i) {
        // Limb and borrow together can reach 2^64, which needs the wider type.
        const unsigned __int128 take = static_cast<unsigned __int128>(smaller.m_limbs[i]) + borrow;
        borrow = larger.m_limbs[i] < take;
        result.m_limbs[i] = static_cast<std::uint64_t>(larger.m_limbs[i] - take);
        // Ends the size at the last limb that isn't zero. Equal numbers leave 0, which `sign`
        // reads as zero whatever `m_negative` says.
        if (result.m_limbs[i]) result.m_size = i + 1;
    }
    return result;
}

wide operator*(const wide& a, const wide& b) {
    wide result;
    result.m_negative = a.m_negative != b.m_negative;
    for (int i = 0; i < a.m_size; ++i) {
        unsigned __int128 carry = 0;
        for (int k = 0; k < b.m_size; ++k) {
            // Can't overflow: the largest product plus two full limbs is exactly 2^128 - 1.
            carry += static_cast<unsigned __int128>(a.m_limbs[i]) * b.m_limbs[k] + result.m_limbs[i + k];
            result.m_limbs[i + k] = static_cast<std::uint64_t>(carry);
            carry >>= 64;
        }
        if (carry) result.m_limbs[i + b.m_size] = static_cast<std::uint64_t>(carry);
    }
    result.m_size = a.m_size + b.m_size;
    while (result.m_size > 0 && result.m_limbs[result.m_size - 1] == 0) --result.m_size;
    return result;
}

wide wide::operator<<(int count) const {
    wide result;
    result.m_negative = m_negative;
    const int limbs = count / 64, rest = count % 64;
    for (int i = 0; i < m_size; ++i) {
        result.m_limbs[i + limbs] |= m_limbs[i] << rest;
        // Without the test of `rest`, a shift by whole limbs would shift by 64 here, which is
        // undefined.
        if (rest && m_limbs[i] >> (64 - rest)) result.m_limbs[i + limbs + 1] |= m_limbs[i] >> (64 - rest);
    }
    result.m_size = m_size == 0 ? 0 : (bits() + count + 63) / 64;
    return result;
}

double wide::scaled(int& exponent) const {
    exponent = 0;
    if (m_size == 0) return 0;
    double value = static_cast<double>(m_limbs[m_size - 1]);
    // Two limbs are enough: what is left out is less than 2^-64 of the value, finer than a double.
    if (m_size > 1) value = value * 0x1p64 + static_cast<double>(m_limbs[m_size - 2]);
    exponent = m_size > 1 ? 64 * (m_size - 2) : 0;
    return m_negative ? -value : value;
}

double wide::ratio(const wide& a, const wide& b) {
    int up = 0, down = 0;
    const double top = a.scaled(up), bottom = b.scaled(down);
    // Dividing before scaling keeps large numbers within a double's range, as their exponents
    // mostly cancel. `b` must not be zero.
    return std::ldexp(top / bottom, up - down);
}

}  // namespace ml::csg::exact
