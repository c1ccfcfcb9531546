#include <charconv>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <string_view>

#include "ai/head/FindTissues.h"
#include "ai/head/xCPRLandmarkLocalization2.h"
#include "ai/head/xNerveSegmentation2.h"

namespace {

constexpr char kHelp[] =
    R"(quvero_ai finds in a volume what the program finds in a CT, so that the training's judge sees the same.

  quvero_ai MODELS VOLUME NXxNYxNZ DXxDYxDZ [LABELS]

VOLUME holds signed 16-bit values, x fastest. Prints the course of both canals and both arches, in mm from the first
voxel. LABELS gets the tissues of the jaws, a byte a voxel; its grid is printed too.
)";

template <class T>
bool Parse(std::string_view text, std::array<T, 3>& values) {
    const char *at = text.data(), *const end = at + text.size();
    for (T& value : values) {
        const auto [next, error] = std::from_chars(at, end, value);
        if (error != std::errc() || value <= 0 || (next < end && *next != 'x')) return false;
        at = next < end ? next + 1 : next;
    }
    return at == end;
}

void Print(const char* name, const Result<ai::Line>& line) {
    std::printf("%s", name);
    if (!line || line->empty()) std::printf(" none %s", line ? "" : line.error().text.c_str());
    for (const ml::vec3d& p : line.value_or(ai::Line())) std::printf(" %.2f,%.2f,%.2f", p.x, p.y, p.z);
    std::printf("\n");
}

Status Write(const ai::TissueMap& map, const char* file) {
    std::vector<char> labels(map.grid.Count());
    for (std::size_t i = 0; i < labels.size(); ++i) {
        int none = 255, most = 0;
        for (int kind = 1; kind <= 5; ++kind) {
            const int likely = map.ClassMap::At(kind, i);
            none -= likely;
            if (likely > most) most = likely, labels[i] = char(kind);
        }
        if (none >= most) labels[i] = 0;
    }
    if (std::ofstream(file, std::ios::binary).write(labels.data(), std::streamsize(labels.size()))) return {};
    return Fail(Failure::Kind::Io, std::string("Can't write ") + file);
}

/// The tissues of the lower jaw's surroundings.
Status WriteLabels(const ai::Ct& ct, const ai::Models& models, const char* file, Job& job) {
    const auto head = FindTissues(ct, models, ai::Network::Head, 1.2, ai::Box::Whole(ct), job);
    if (!head) return tl::unexpected(head.error());
    const auto box = FindJaw(*head, ai::Jaw::Lower);
    if (!box) return tl::unexpected(box.error());
    const auto jaws = FindTissues(ct, models, ai::Network::Jaws, .4, *box, job);
    if (!jaws) return tl::unexpected(jaws.error());
    const ai::Grid& grid = jaws->grid;
    std::printf("grid %d %d %d %g %g %g %g\n", grid.size[0], grid.size[1], grid.size[2], grid.spacing, grid.origin.x,
                grid.origin.y, grid.origin.z);
    return Write(*jaws, file);
}

Status Find(const ai::Models& models, const ai::Ct& ct, const char* labels) {
    Job job;
    const auto begin = std::chrono::steady_clock::now();
    const auto seconds = [&] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };
    Print("lower-arch", xCPRLandmarkLocalization2::Localization(ct, models, ai::Jaw::Lower, job));
    Print("upper-arch", xCPRLandmarkLocalization2::Localization(ct, models, ai::Jaw::Upper, job));
    std::printf("arches %.1f s\n", seconds());
    const auto nerves = xNerveSegmentation2::Segmentation(ct, models, job);
    if (!nerves) return tl::unexpected(nerves.error());
    Print("right-canal", nerves->right);
    Print("left-canal", nerves->left);
    std::printf("nerves %.1f s\n", seconds());
    return labels ? WriteLabels(ct, models, labels, job) : Status();
}

}  // namespace

int main(int count, char** values) {
    ai::Ct ct;
    if (count < 5 || !Parse(values[3], ct.size) || !Parse(values[4], ct.spacing)) {
        std::fputs(kHelp, stderr);
        return 1;
    }
    std::vector<short> voxels(std::size_t(ct.size[0]) * ct.size[1] * ct.size[2]);
    std::ifstream file(values[2], std::ios::binary);
    if (!file.read(reinterpret_cast<char*>(voxels.data()), std::streamsize(voxels.size() * sizeof(short)))) {
        std::fprintf(stderr, "%s holds fewer voxels\n", values[2]);
        return 1;
    }
    ct.voxels = voxels.data();
    const Status found = Find(ai::Models({values[1]}), ct, count > 5 ? values[5] : nullptr);
    if (!found) std::fprintf(stderr, "%s\n", found.error().text.c_str());
    return found ? 0 : 1;
}
