#pragma once

struct TSeed;

/// A voxel as its place in the volume's array. `increments` are the array's steps along the axes.
struct TSeedIdx {
    TSeedIdx() = default;
    inline TSeedIdx(TSeed seed, const long long* increments);

    long long offset = 0;
};

/// A voxel where growing starts, and its centre. Index -1 marks one that is still to be found.
struct TSeed {
    TSeed() = default;
    /// Of a volume with one component. The point stays zero.
    TSeed(TSeedIdx idx, const long long* increments) {
        index[2] = static_cast<int>(idx.offset / increments[2]);
        const long long rest = idx.offset - index[2] * increments[2];
        index[1] = static_cast<int>(rest / increments[1]);
        index[0] = static_cast<int>(rest - index[1] * increments[1]);
    }

    double point[3]{};
    int index[3]{};
};

TSeedIdx::TSeedIdx(TSeed seed, const long long* increments)
    : offset(seed.index[0] * increments[0] + seed.index[1] * increments[1] + seed.index[2] * increments[2]) {}
