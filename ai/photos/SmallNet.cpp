#include "ai/photos/SmallNet.h"

#include <fstream>
#include <nlohmann/json.hpp>

namespace ai {
namespace {

Result<std::map<std::string, Eigen::MatrixXf>> Read(const std::filesystem::path& manifest) {
    std::ifstream text(manifest);
    if (!text) return Fail(Failure::Kind::NotFound, manifest.string() + " is missing.");
    const auto broken = [&] { return Fail(Failure::Kind::BadFile, manifest.string() + " isn't whole."); };
    const auto all = nlohmann::json::parse(text, nullptr, false);
    if (!all.is_array() || all.empty()) return broken();
    const auto& group = all[0];
    std::ifstream file(manifest.parent_path() / std::filesystem::path(group["paths"][0].get<std::string>()).filename(),
                       std::ios::binary);
    const std::vector<char> bytes{std::istreambuf_iterator<char>(file), {}};
    std::map<std::string, Eigen::MatrixXf> weights;
    std::size_t at = 0;
    for (const auto& one : group["weights"]) {
        const auto shape = one["shape"].get<std::vector<Eigen::Index>>();
        Eigen::Index count = 1;
        for (const Eigen::Index size : shape) count *= size;
        if (count <= 0 || at + std::size_t(count) > bytes.size()) return broken();
        const float scale = one["quantization"]["scale"], least = one["quantization"]["min"];
        Eigen::MatrixXf& values = weights[one["name"]];
        values.resize(count / shape.back(), shape.back());
        for (Eigen::Index i = 0; i < count; ++i)
            values(i / shape.back(), i % shape.back()) =
                float(static_cast<unsigned char>(bytes[at + std::size_t(i)])) * scale + least;
        at += std::size_t(count);
    }
    return weights;
}

/// Each pixel with its eight neighbours, which lie side by side.
Eigen::MatrixXf Unfold(const Layer& in, int width, int height, int before, int step) {
    const Eigen::Index channels = in.values.cols();
    Eigen::MatrixXf out = Eigen::MatrixXf::Zero(Eigen::Index(width) * height, 9 * channels);
    for (int place = 0; place < 9; ++place)
        for (int row = 0; row < height; ++row)
            for (int column = 0; column < width; ++column) {
                const int x = column * step + place % 3 - before, y = row * step + place / 3 - before;
                if (x < 0 || y < 0 || x >= in.width || y >= in.height) continue;
                out.block(Eigen::Index(row) * width + column, place * channels, 1, channels) =
                    in.values.row(Eigen::Index(y) * in.width + x);
            }
    return out;
}

}  // namespace

Result<SmallNet> SmallNet::Load(const std::filesystem::path& manifest) {
    try {
        return Read(manifest).map([](auto weights) {
            SmallNet net;
            net.m_weights = std::move(weights);
            return net;
        });
    } catch (const std::exception& problem) {  // a value of another type than it should have
        return Fail(Failure::Kind::BadFile, manifest.string() + ": " + problem.what());
    }
}

Layer SmallNet::Convolve(const Layer& in, const std::string& name, std::array<int, 2> padding, int step) const {
    const auto size = [&](int side) { return (side + padding[0] + padding[1] - 3) / step + 1; };
    Layer out{size(in.width), size(in.height), {}};
    if (const auto whole = m_weights.find(name + "/filters"); whole != m_weights.end()) {
        if (whole->second.rows() == in.values.cols()) {  // of single pixels
            out = {in.width, in.height, in.values * whole->second};
        } else {
            out.values = Unfold(in, out.width, out.height, padding[0], step) * whole->second;
        }
    } else {
        const Eigen::MatrixXf near = Unfold(in, out.width, out.height, padding[0], step);
        const Eigen::Index channels = in.values.cols();
        const Eigen::Map<const Eigen::RowVectorXf> each(Get(name + "/depthwise_filter").data(), 9 * channels);
        Eigen::MatrixXf sum = Eigen::MatrixXf::Zero(near.rows(), channels);
        for (int place = 0; place < 9; ++place)
            sum += near.middleCols(place * channels, channels) * each.segment(place * channels, channels).asDiagonal();
        out.values = sum * Get(name + "/pointwise_filter");
    }
    out.values.rowwise() += Get(name + "/bias").row(0);
    return out;
}

Eigen::RowVectorXf SmallNet::Join(const Eigen::RowVectorXf& in, const std::string& name) const {
    return in * Get(name + "/weights") + Get(name + "/bias").row(0);
}

Layer Halve(const Layer& in, int step) {
    Layer out{(in.width + step - 1) / step, (in.height + step - 1) / step, {}};
    out.values.resize(Eigen::Index(out.width) * out.height, in.values.cols());
    for (int row = 0; row < out.height; ++row)
        for (int column = 0; column < out.width; ++column) {
            const int x = column * step, y = row * step, right = std::min(x + 1, in.width - 1),
                      below = std::min(y + 1, in.height - 1);
            const auto at = [&](int u, int v) { return in.values.row(Eigen::Index(v) * in.width + u); };
            out.values.row(Eigen::Index(row) * out.width + column) =
                at(x, y).cwiseMax(at(right, y)).cwiseMax(at(x, below)).cwiseMax(at(right, below));
        }
    return out;
}

}  // namespace ai
