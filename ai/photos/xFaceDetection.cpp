#include "ai/photos/xFaceDetection.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "ai/photos/SmallNet.h"

using ai::FacePoints;
using ai::Layer;
using ai::Photo;
using ai::PhotoPoint;
using ai::SmallNet;

namespace {

/// A square of the photograph, which may lean and reach beyond it.
struct Square {
    PhotoPoint middle;
    double side = 0, lean = 0;  ///< pixels; radians

    PhotoPoint Place(double x, double y) const {
        const double u = (x - .5) * side, v = (y - .5) * side;
        return {middle.x + u * std::cos(lean) - v * std::sin(lean), middle.y + u * std::sin(lean) + v * std::cos(lean)};
    }
};

/// What the networks take: each pixel the mean of what it covers, less the usual colour.
Layer Take(const Photo& photo, const Square& square, int size, const std::array<float, 3>& mean) {
    Layer in{size, size, Eigen::MatrixXf::Zero(Eigen::Index(size) * size, 3)};
    const int fine = std::clamp(int(std::lround(square.side / size)), 1, 8);
    for (int i = 0; i < size * size; ++i) {
        std::array<float, 3> sum{};
        for (int part = 0; part < fine * fine; ++part) {
            const PhotoPoint at = square.Place((i % size + (part % fine + .5) / fine) / size,
                                               (i / size + (part / fine + .5) / fine) / size);
            const int x = int(std::floor(at.x)), y = int(std::floor(at.y));
            if (x < 0 || y < 0 || x >= photo.width || y >= photo.height) continue;
            for (int c = 0; c < 3; ++c) sum[c] += photo.rgb[(std::size_t(y) * photo.width + x) * 3 + c];
        }
        for (int c = 0; c < 3; ++c) in.values(i, c) = (sum[c] / float(fine * fine) - mean[c]) / 255;
    }
    return in;
}

void Leak(Layer& layer) {
    layer.values = layer.values.cwiseMax(layer.values * .1f);
}

double Sigmoid(double x) {
    return 1 / (1 + std::exp(-x));
}

struct Face {
    Square where;
    double score = 0;
};

Face FindFace(const Photo& photo, const SmallNet& net) {
    constexpr int size = 416, boxes = 5, values = 5;
    constexpr std::array<std::array<double, 2>, boxes> usual{
        {{1.603231, 2.094468}, {6.041143, 7.080126}, {2.882459, 3.518061}, {4.266906, 5.178857}, {9.041765, 10.66308}}};
    const double side = std::max(photo.width, photo.height);
    const Square whole{{side / 2, side / 2}, side, 0};
    Layer seen = net.Convolve(Take(photo, whole, size, {117.001f, 114.697f, 97.404f}), "conv0", {0, 0});
    Leak(seen);
    for (const char* const name : {"conv1", "conv2", "conv3", "conv4", "conv5"}) {
        seen = net.Convolve(Halve(seen), name, {1, 1});
        Leak(seen);
    }
    seen = net.Convolve(Halve(seen, 1), "conv8", {0, 0});
    Face best;
    for (int cell = 0; cell < seen.width * seen.height; ++cell)
        for (int box = 0; box < boxes; ++box) {
            const auto value = [&](int i) { return double(seen.values(cell, box * values + i)); };
            const double score = Sigmoid(value(4)), each = side / seen.width;
            if (score <= best.score) continue;
            const double width = std::exp(value(2)) * usual[box][0], height = std::exp(value(3)) * usual[box][1];
            best = {{{(cell % seen.width + Sigmoid(value(0))) * each, (cell / seen.width + Sigmoid(value(1))) * each},
                     std::max(width, height) * each,
                     0},
                    score};
        }
    return best;
}

FacePoints FindPoints(const Photo& photo, const Square& face, const SmallNet& net) {
    Layer seen = Take(photo, face, 112, {122.782f, 117.001f, 104.298f});
    for (int block = 0; block < 4; ++block) {
        const std::string name = "dense" + std::to_string(block) + "/conv";
        seen = net.Convolve(seen, name + '0', {0, 1}, 2);
        Eigen::MatrixXf sum = seen.values = seen.values.cwiseMax(0);
        for (const char* const next : {"1", "2", "3"}) {
            sum += net.Convolve(seen, name + next, {1, 1}).values;
            seen.values = sum.cwiseMax(0);
        }
    }
    const Eigen::RowVectorXf places = net.Join(seen.values.colwise().mean(), "fc");
    FacePoints points;
    for (int i = 0; i < int(points.size()); ++i) points[i] = face.Place(places[2 * i], places[2 * i + 1]);
    return points;
}

/// Upright, with some room around it, as the network knows faces.
Square Around(const FacePoints& points) {
    const auto middle = [&](int first, int last) {
        PhotoPoint sum;
        for (int i = first; i <= last; ++i)
            sum.x += points[i].x / (last - first + 1), sum.y += points[i].y / (last - first + 1);
        return sum;
    };
    const PhotoPoint right = middle(36, 41), left = middle(42, 47);
    Square face{{}, 0, std::atan2(left.y - right.y, left.x - right.x)};
    const Square upright{{}, 1, -face.lean};
    double low[2]{1e9, 1e9}, high[2]{-1e9, -1e9};
    for (const PhotoPoint& p : points) {
        const PhotoPoint turned = upright.Place(p.x + .5, p.y + .5);
        low[0] = std::min(low[0], turned.x), high[0] = std::max(high[0], turned.x);
        low[1] = std::min(low[1], turned.y), high[1] = std::max(high[1], turned.y);
    }
    constexpr double room = 1.15;
    face.side = room * std::max(high[0] - low[0], high[1] - low[1]);
    const Square back{{}, 1, face.lean};
    face.middle = back.Place((low[0] + high[0]) / 2 + .5, (low[1] + high[1]) / 2 + .5);
    return face;
}

}  // namespace

std::filesystem::path xFaceDetection::OfProgram() {
    return (QCoreApplication::applicationDirPath() + "/../Resources/faces").toStdString();
}

Result<FacePoints> xFaceDetection::Detection(const Photo& photo, const std::filesystem::path& folder) {
    const auto finder = SmallNet::Load(folder / "tiny_face_detector_model-weights_manifest.json"),
               pointer = SmallNet::Load(folder / "face_landmark_68_model-weights_manifest.json");
    if (!finder) return tl::unexpected(finder.error());
    if (!pointer) return tl::unexpected(pointer.error());
    constexpr double likely = .5;
    const Face face = FindFace(photo, *finder);
    if (face.score < likely) return Fail(Failure::Kind::NoResult, "The photograph shows no face.");
    FacePoints points = FindPoints(photo, face.where, *pointer);
    for (int closer = 0; closer < 2; ++closer) points = FindPoints(photo, Around(points), *pointer);
    return points;
}
