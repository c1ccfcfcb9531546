#include "VexelView/project/PlanSums.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <array>
#include <vector>

#include "foundation/files/Checksum.h"

// Qt's keyword is a member's name in oneTBB.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_for.h>
#pragma pop_macro("emit")

static std::string SumOf(const void* bytes, std::size_t count) {
    Checksum sum;
    sum.Add(bytes, count);
    return sum.Text();
}

std::string SumOfVoxels(std::span<const short> voxels) {
    constexpr std::size_t piece = std::size_t(1) << 19;
    std::vector<std::string> sums((voxels.size() + piece - 1) / piece);
    tbb::parallel_for(std::size_t(0), sums.size(), [&](std::size_t i) {
        const auto part = voxels.subspan(i * piece, std::min(piece, voxels.size() - i * piece));
        sums[i] = SumOf(part.data(), part.size_bytes());
    });
    Checksum all;
    for (const std::string& sum : sums) all.Add(sum.data(), sum.size());
    return "pieces:" + all.Text();
}

bool IsSumOfVoxels(const std::string& sum, std::span<const short> voxels, const std::string& now) {
    // Older projects have one sum over all.
    return sum == now || (!sum.starts_with("pieces:") && sum == SumOf(voxels.data(), voxels.size_bytes()));
}

static bool AddFile(Checksum& sum, const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return false;
    const std::string size = std::to_string(file.size()) + ':';
    sum.Add(size.data(), size.size());
    std::array<char, 1 << 16> bytes;
    qint64 rest = file.size();
    for (qint64 read = 0; (read = file.read(bytes.data(), bytes.size())) > 0; rest -= read)
        sum.Add(bytes.data(), std::size_t(read));
    return rest == 0;
}

std::string SumOfDocument(const QString& path) {
    Checksum sum;
    for (const char* const form : kDocumentForms) {
        const QFileInfo part(path + form);
        if (part.isFile() && !AddFile(sum, part.filePath())) return {};
        if (!part.isDir()) continue;
        for (const QFileInfo& file : QDir(part.filePath()).entryInfoList(QDir::Files, QDir::Name)) {
            if (!AddFile(sum, file.filePath())) return {};
        }
    }
    return sum.Text();
}
