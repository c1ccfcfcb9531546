/*
 * Adds and scales expansions without rounding: a running sum is carried upwards, and what each
 * step would lose is written out as a part. Zeros are left out, so that the last part has the sign
 * of the whole.
 */
#include "VexelCAD/library/exact/expansion.h"

namespace ml::exact::detail {

int Add(const double* a, int na, const double* b, int nb, double* out) {
    int i = 0, j = 0, count = 0;
    // Both ends are tested before the sizes are compared, so that neither array is read past its
    // last part.
    const auto next = [&] { return j == nb || (i < na && std::abs(a[i]) < std::abs(b[j])) ? a[i++] : b[j++]; };
    if (na + nb == 0) return 0;
    double rest = next();
    for (int left = na + nb - 1; left > 0; --left) {
        const Two sum = Sum(rest, next());
        rest = sum.high;
        if (sum.low != 0) out[count++] = sum.low;
    }
    if (rest != 0) out[count++] = rest;
    return count;
}

int Scale(const double* a, int na, double b, double* out) {
    int count = 0;
    double rest = 0;
    const auto put = [&](double part) {
        if (part != 0) out[count++] = part;
    };
    for (int i = 0; i < na; ++i) {
        const Two product = Product(a[i], b);
        const Two low = Sum(rest, product.low);
        put(low.low);
        const Two high = Sum(product.high, low.high);
        put(high.low);
        rest = high.high;
    }
    put(rest);
    return count;
}

}  // namespace ml::exact::detail
