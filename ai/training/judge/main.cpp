/*
 * Runs the models on a raw volume file and prints what they find as text. The size and spacing are
 * parsed first, then the voxels are read into a buffer that the Ct merely points to. The number of
 * arguments decides the way: four give the arches and canals, five or more a labelled jaw written
 * to a file. Both ways return a Status, which becomes the message on stderr and the exit code.
 */
#include <charconv>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <string_view>

#include "ai/head/FindTeeth.h"
#include "ai/head/xBoneSegmentation2.h"
#include "ai/head/xCPRLandmarkLocalization2.h"
#include "ai/head/xNerveSegmentation2.h"

namespace {

constexpr char kHelp[] =
    R"(quvero_ai finds in a volume what the program finds in a CT, so that the training's judge sees the same.

  quvero_ai MODELS VOLUME NXxNYxNZ DXxDYxDZ [LABELS [UPPER]]

VOLUME holds signed 16-bit values, x fastest. Prints the course of both canals and both arches, in mm from the first
voxel. With LABELS it finds the lower jaw instead, or with any sixth argument the upper one: the file gets a byte a
voxel, 1 for bone or the number of a tooth; its grid is printed.
)";

template <class T>
bool Parse(std::string_view text, std::array<T, 3>& values) {
    // from_chars stops at the first character that doesn't belong to the number, which has to be
    // an x or the end of the text. Zero and negative values are refused, so sizes and spacings are
    // positive from here on.
    const char *at = text.data(), *const end = at + text.size();
    for (T& value : values) {
        const auto [next, error] = std::from_chars(at, end, value);
        if (error != std::errc() || value <= 0 || (next < end && *next != 'x')) return false;
        at = next < end ? next + 1 : next;
    }
    // With 1x2x3x4 the fourth number is left over and the answer is false. With 1x2 the loop has
    // already failed, as the third number starts at the end.
    return at == end;
}

void Print(const char* name, const Result<ai::Line>& line) {
    std::printf("%s", name);
    // A failure and an empty line both read "none"; only the failure adds its text.
    if (!line || line->empty()) std::printf(" none %s", line ? "" : line.error().text.c_str());
    for (const ml::vec3d& p : line.value_or(ai::Line())) std::printf(" %.2f,%.2f,%.2f", p.x, p.y, p.z);
    std::printf("\n");
}

Status FindJaw(const ai::Models& models, const ai::Ct& ct, ai::Jaw jaw, const char* file) {
    Job job;
    const auto found = xBoneSegmentation2::Segmentation(ct, models, jaw, job);
    if (!found) return tl::unexpected(found.error());
    const ai::Grid& grid = found->grid;
    // Printed before the teeth are looked for, so the grid is on stdout even if FindTeeth fails.
    std::printf("grid %d %d %d %g %g %g %g\n", grid.size[0], grid.size[1], grid.size[2], grid.spacing, grid.origin.x,
                grid.origin.y, grid.origin.z);
    auto labels = FindTeeth(grid, found->teeth, jaw, job);
    if (!labels) return tl::unexpected(labels.error());
    // A tooth's number wins over bone: only voxels that are still 0 can become 1.
    for (std::size_t i = 0; i < labels->size(); ++i)
        if (!(*labels)[i] && found->bone[i] > 127) (*labels)[i] = 1;
    std::ofstream out(file, std::ios::binary);
    // The element count serves as the byte count, so labels have to stay one byte each.
    if (out.write(reinterpret_cast<const char*>(labels->data()), std::streamsize(labels->size()))) return {};
    return Fail(Failure::Kind::Io, std::string("Can't write ") + file);
}

Status FindLines(const ai::Models& models, const ai::Ct& ct) {
    Job job;
    const auto begin = std::chrono::steady_clock::now();
    const auto seconds = [&] {
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    };
    // An arch that fails is printed as "none" and the run goes on, whereas failed nerves end it
    // with an error.
    Print("lower-arch", xCPRLandmarkLocalization2::Localization(ct, models, ai::Jaw::Lower, job));
    Print("upper-arch", xCPRLandmarkLocalization2::Localization(ct, models, ai::Jaw::Upper, job));
    std::printf("arches %.1f s\n", seconds());
    const auto nerves = xNerveSegmentation2::Segmentation(ct, models, job);
    if (!nerves) return tl::unexpected(nerves.error());
    Print("right-canal", nerves->right);
    Print("left-canal", nerves->left);
    // Counted from the same start as the arches: 10 s for them and 5 s for the nerves print 15.0
    // here.
    std::printf("nerves %.1f s\n", seconds());
    return {};
}

}  // namespace

int main(int count, char** values) {
    ai::Ct ct;
    if (count < 5 || !Parse(values[3], ct.size) || !Parse(values[4], ct.spacing)) {
        std::fputs(kHelp, stderr);
        return 1;
    }
    // The first factor is widened so that the product isn't computed in int, which 2048x2048x1024
    // would overflow.
    std::vector<short> voxels(std::size_t(ct.size[0]) * ct.size[1] * ct.size[2]);
    std::ifstream file(values[2], std::ios::binary);
    if (!file.read(reinterpret_cast<char*>(voxels.data()), std::streamsize(voxels.size() * sizeof(short)))) {
        std::fprintf(stderr, "%s holds fewer voxels\n", values[2]);
        return 1;
    }
    ct.voxels = voxels.data();
    const ai::Models models({values[1]});
    // A sixth argument selects the upper jaw whatever its text is.
    const Status found =
        count > 5 ? FindJaw(models, ct, count > 6 ? ai::Jaw::Upper : ai::Jaw::Lower, values[5]) : FindLines(models, ct);
    if (!found) std::fprintf(stderr, "%s\n", found.error().text.c_str());
    return found ? 0 : 1;
}
