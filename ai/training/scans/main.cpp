// Writes height maps of synthetic intraoral scans for training: quvero_scans FOLDER FIRST COUNT
// One file a jaw: 224 x 224 floats (mm towards the biting plane; -100 where the scan ends), then as many bytes (FDI
// number, 0 for gum). Pixels of 0.35 mm; rows run to the back. The jaw is seen as a dentist sees it, with its crowns to
// the viewer and the lips at the top: an upper jaw shows the patient's right side at the left, a lower one the left
// side.
#include <tbb/parallel_for.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "testing/phantom/anatomy.h"

using namespace phantom;

namespace {

constexpr int kSide = 224;
constexpr double kPixel = .35;

HeadOptions Patient(unsigned seed) {
    auto random = [&](int n) { return Random(seed, 1000 + n); };
    HeadOptions options;
    options.seed = seed;
    options.varied = true;
    options.markers = false;
    options.missing.clear();
    const double lost = random(0) < .6 ? .03 : .2;
    for (int quadrant : {1, 2, 3, 4})
        for (int n = 1; n <= 8; ++n) {
            const int fdi = quadrant * 10 + n;
            const bool missing = random(fdi) < (n == 8 ? .7 : lost);
            if (missing)
                options.missing.push_back(fdi);
            else if (random(100 + fdi) < .05)
                options.stumps.push_back(fdi);
        }
    return options;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 4) return 1;
    const int first = std::atoi(argv[2]), count = std::atoi(argv[3]);
    for (int seed = first; seed < first + count; ++seed) {
        const Anatomy head(Patient(seed));
        const bool upper = seed % 2;
        const Jaw jaw = upper ? Jaw::Upper : Jaw::Lower;
        const double up = upper ? -1 : 1, fold = 4 + 6 * Random(seed, 2000);
        std::vector<float> height(kSide * kSide, -100);
        std::vector<std::uint8_t> teeth(kSide * kSide, 0);
        tbb::parallel_for(0, kSide, [&](int row) {
            const double y = (row - 20) * kPixel - 4;
            for (int column = 0; column < kSide; ++column) {
                const double x = ((kSide - 1) / 2. - column) * kPixel * up;
                const Anatomy::Depth at = head.BelowCrest(jaw, {x, y, 0});
                if (at.along > 60 || at.out > 9 || (at.out < -9 && !upper)) continue;
                const Anatomy::Teeth near = head.Near({x, y, up * -3.}, 9);
                double z = 6;  // towards the viewer
                for (int step = 0; step < 80 && z > -22; ++step) {
                    const Vec p{x, y, up * z};
                    const double d = head.ToTeeth(jaw, p, near, head.Gum(jaw, p, near));
                    if (d < .02) break;
                    z -= std::max(d * .8, .02);
                }
                const Vec p{x, y, up * z};
                if (z <= -22 || (head.BelowCrest(jaw, p).below > fold && at.out > -4)) continue;
                height[row * kSide + column] = static_cast<float>(z);
                if (head.Gum(jaw, p, near) < .1) continue;
                double nearest = .3;
                for (const ToothShape* tooth : near)
                    if (tooth->IsUpper() == upper && tooth->Distance(p) < nearest) {
                        nearest = tooth->Distance(p);
                        teeth[row * kSide + column] = static_cast<std::uint8_t>(tooth->Fdi());
                    }
            }
        });
        const std::string name = std::string(argv[1]) + "/" + std::to_string(seed) + ".scan";
        FILE* file = std::fopen(name.c_str(), "wb");
        if (!file) return 2;
        std::fwrite(height.data(), 4, height.size(), file);
        std::fwrite(teeth.data(), 1, teeth.size(), file);
        std::fclose(file);
    }
}
