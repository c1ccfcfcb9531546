// Writes label volumes of synthetic heads for training: heads FOLDER FIRST COUNT [whole]
// One byte a voxel, x fastest; the codes are those of Tissue::CodeAt. Every seed is another patient. The jaws at 0.4
// mm, or the whole head at 0.8 mm for the network that looks for them. shape.txt tells the size: z y x millimetres.
#include <tbb/parallel_for.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "testing/phantom/tissue.h"

using namespace phantom;

Point Grid::At(double i, double j, double k) const {  // as in head.cpp, which needs more libraries
    return {centre[0] + (i - (size[0] - 1) / 2.0) * spacing[0], centre[1] + (j - (size[1] - 1) / 2.0) * spacing[1],
            centre[2] + (k - (size[2] - 1) / 2.0) * spacing[2]};
}

namespace {

constexpr int kBlock = 8;

HeadOptions Patient(unsigned seed) {
    auto random = [&](int n) { return Random(seed, 1000 + n); };
    HeadOptions options;
    options.seed = seed;
    options.varied = true;
    options.markers = false;
    options.missing.clear();
    const double kind = random(0);
    options.edentulous = kind < .07;
    const double lost = kind < .45 ? .02 : kind < .8 ? .15 : .45;
    for (int quadrant : {1, 2, 3, 4})
        for (int n = 1; n <= 8; ++n) {
            const int fdi = quadrant * 10 + n;
            const bool missing = options.edentulous || random(fdi) < (n == 8 ? .5 : lost);
            if (missing) options.missing.push_back(fdi);
            if (missing && n < 8 && random(100 + fdi) < .2) options.implants.push_back(fdi);
            if (!missing && random(200 + fdi) < (random(1) < .5 ? .02 : .15)) options.metalCrowns.push_back(fdi);
        }
    options.opening = random(2) < .5 ? random(3) * 3 : random(3) * 14;
    return options;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 4) return 1;
    const int first = std::atoi(argv[2]), count = std::atoi(argv[3]);
    const bool whole = argc > 4;
    Grid grid;
    grid.size = whole ? std::array{232, 280, 264} : std::array{328, 328, 280};
    const double step = whole ? .8 : .4;
    grid.spacing = {step, step, step};
    grid.centre = whole ? Point{0, 78, 20} : Point{0, 42, 0};
    if (FILE* shape = std::fopen((std::string(argv[1]) + "/shape.txt").c_str(), "w")) {
        std::fprintf(shape, "%d %d %d %g\n", grid.size[2], grid.size[1], grid.size[0], step);
        std::fclose(shape);
    }
    for (int seed = first; seed < first + count; ++seed) {
        const Anatomy head(Patient(seed));
        std::vector<std::uint8_t> codes(std::size_t(grid.size[0]) * grid.size[1] * grid.size[2]);
        const int nx = grid.size[0] / kBlock, ny = grid.size[1] / kBlock, nz = grid.size[2] / kBlock;
        tbb::parallel_for(0, nx * ny * nz, [&](int n) {
            const int x = n % nx * kBlock, y = n / nx % ny * kBlock, z = n / nx / ny * kBlock;
            const double half = (kBlock - 1) / 2.0;
            const Tissue tissue(head, grid.At(x + half, y + half, z + half), step * kBlock / 2 * 1.74);
            for (int k = z; k < z + kBlock; ++k)
                for (int j = y; j < y + kBlock; ++j)
                    for (int i = x; i < x + kBlock; ++i)
                        codes[(std::size_t(k) * grid.size[1] + j) * grid.size[0] + i] = tissue.CodeAt(grid.At(i, j, k));
        });
        const std::string name = std::string(argv[1]) + "/" + std::to_string(seed) + ".codes";
        FILE* file = std::fopen(name.c_str(), "wb");
        if (!file || std::fwrite(codes.data(), 1, codes.size(), file) != codes.size()) return 2;
        std::fclose(file);
    }
}
