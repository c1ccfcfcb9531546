#include "VexelCAD/library/math/Arrays.h"

#include "VexelCAD/library/ml/parallel.h"

namespace xArrayLibrary {

template <class T>
void ShiftArrayND(T* data, long long shift, long long count, long long components) {
    if (shift > 0 && shift < count && components > 0)
        std::rotate(data, data + shift * components, data + count * components);
}

template <class T>
void ReverseArrayND(T* data, long long count, long long components, bool keepFirst) {
    const long long first = keepFirst ? 1 : 0;
    const long long swaps = (count - first) / 2;
    ml::alg::parallel_for(swaps, [&](long i) {
        T* const a = data + (first + i) * components;
        std::swap_ranges(a, a + components, data + (count - 1 - i) * components);
    });
}

void SetLastComponentOfArray3DToZero(float* data, long long count) {
    ml::alg::parallel_for(count, [&](long i) { data[3 * i + 2] = 0; });
}

void SetLastComponentOfArray3D(const float* heights, float* points, long long count) {
    ml::alg::parallel_for(count, [&](long i) { points[3 * i + 2] = heights[i]; });
}

void GaussianSmoothArray(float* data, long long count, int radius, int iterations, int sigma) {
    if (radius <= 0 || iterations <= 0 || radius >= count || sigma == 0) return;
    std::vector<float> weights(2 * radius + 1), before(count);
    float sum = 0;
    const float a = -0.5f / static_cast<float>(sigma * sigma);
    for (int m = -radius; m <= radius; ++m) sum += weights[m + radius] = std::exp(a * static_cast<float>(m * m));
    for (int pass = 0; pass < iterations; ++pass) {
        ml::alg::parallel_copy(data, count, before.data());
        ml::alg::parallel_for(count, [&](long i) {
            float value = 0;
            for (int m = -radius; m <= radius; ++m) value += weights[m + radius] * before[(i + m + count) % count];
            data[i] = value / sum;
        });
    }
}

template void ShiftArrayND(float*, long long, long long, long long);
template void ShiftArrayND(unsigned char*, long long, long long, long long);
template void ReverseArrayND(float*, long long, long long, bool);
template void ReverseArrayND(unsigned char*, long long, long long, bool);

}  // namespace xArrayLibrary
