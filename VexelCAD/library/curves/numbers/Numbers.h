#pragma once

#include <string>
#include <utility>
#include <vector>

namespace xMathLibrary {

/// `low` wins when the limits are the wrong way round, and for an undefined value.
template <class T>
T Clamp(const T& value, const T& low, const T& high);
template <class T>
T FastAbs(T x);

/// `count` evenly spaced values from a to b, both included.
template <class T>
std::vector<T> LinSpace(T a, T b, int count);
/// The same as whole numbers: `mode` 0 rounds down, 1 to the nearest, others up.
template <class T>
std::vector<int> LinSpace(T a, T b, int count, int mode);

/// All sets of k numbers out of 1..n, in lexicographic order.
std::vector<std::vector<int>> MakeCombi(int n, int k);
/// Appends every way to complete `current` with k numbers out of first..n.
void MakeCombiUtil(std::vector<std::vector<int>>& result, std::vector<int>& current, int n, int first, int k);

/// The smallest of the values that occur most often; 0 for an empty list. Sorts the list.
int MostFrequent(std::vector<int>& values);

/// Maps [-1, 1] onto itself: k > 0 pulls values towards 0, k < 0 away from it. |k| has to be below 1.
template <class T>
T NormalizedSigmoid(T x, T k);

/// The iterations and the kernel size for a smoothing strength between `low` and `high`; none at `low` and below.
std::pair<int, int> SmoothValueIterationsKernelMapping(double value, double low, double high, int minIterations,
                                                       int maxIterations, int minKernel, int maxKernel,
                                                       double iterationsExponent, double kernelExponent);

/// Letters and digits, for identifiers.
std::string GenerateRandomString(unsigned long length);

}  // namespace xMathLibrary
