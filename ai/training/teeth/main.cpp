// Tells what the program finds on scans: quvero_scan_teeth MODELS [upper|lower FILE]...
// Without files it looks at synthetic jaws of several kinds, each turned anyhow, and prints a table for the README.
#include <cstdio>
#include <cstring>
#include <map>
#include <random>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/turned.h"
#include "ai/scans/FindScanTeeth.h"
#include "ai/scans/FindWork.h"
#include "ai/scans/TellJaw.h"
#include "testing/phantom/head.h"

namespace {

constexpr int kHeads = 4;  // of each kind, with two jaws each

// One row of the table: how its heads are made, and so what should be found on them. The lists
// hold FDI numbers of both jaws. A list given for missing replaces the default, so a row has to
// repeat 18, 28, 38 and 48 to go without wisdom teeth, and an empty one brings them in.
struct Kind {
    const char* name;
    bool varied;
    std::vector<int> missing = {18, 28, 38, 48}, stumps = {}, implants = {}, cavities = {}, boxes = {}, onlays = {};
};
// The values go by position, in the order of Kind's fields. Empty braces hold the place of a list
// that isn't wanted, as before the implants of the scan bodies.
const Kind kinds[]{
    {"straight, few gaps", false, {18, 28, 38, 48, 24, 36, 46}},
    {"crooked and crowded", true},
    {"wide gaps", true, {18, 28, 38, 48, 11, 12, 14, 15, 25, 26, 31, 32, 41, 42, 35, 36, 45}},
    {"stumps", true, {18, 28, 38, 48}, {11, 21, 14, 16, 26, 34, 36, 44, 46, 47}},
    {"scan bodies", false, {18, 28, 38, 48, 14, 15, 24, 36, 46}, {}, {14, 24, 36, 46}},
    {"cavities", true, {18, 28, 38, 48}, {}, {}, {16, 25, 34, 46}, {26, 36}, {17, 45}},
    {"missing ends", true, {18, 17, 16, 15, 28, 27, 26, 38, 37, 36, 48, 47, 46, 45}},
    {"with wisdom teeth", true, {}},
};

struct Count {
    int there = 0, found = 0, invented = 0;
    // Numbers below 30 are upper teeth. With a truth of 16, 25, 34 and 46 the upper jaw adds two
    // to there; if 16 and 14 are seen on it, one is found and one invented.
    void Add(const std::vector<int>& seen, const std::vector<int>& truth, bool upper) {
        for (const int tooth : truth)
            if ((tooth < 30) == upper) ++there;
        for (const int tooth : seen) ++(std::ranges::count(truth, tooth) ? found : invented);
    }
};

// Sums over all heads of one kind. Each true tooth ends up as right, wrong or missed, so these
// three add up to there; invented comes on top. Unsure and mistaken count jaws, not teeth.
struct Score {
    int there = 0, right = 0, wrong = 0, missed = 0, invented = 0, unsure = 0, mistaken = 0;
    Count stumps, cavities, implants;
};

/// Any turn, and off the origin.
struct Move {
    // Three normal values make a direction that favours no side once it is normalized. The seed
    // fixes the turn, so a run can be repeated.
    explicit Move(unsigned seed) {
        std::mt19937 random(seed);
        std::normal_distribution<float> any;
        m_axis = ml::normalized(ml::vec3f(any(random), any(random), any(random)));
        m_angle = any(random) * 2;
    }
    // Scan points and true tips must both go through the same Move, or the distances in CountTeeth
    // mean nothing.
    ml::vec3f operator()(const ml::vec3f& p) const { return ml::turned(p, m_axis, m_angle) + ml::vec3f(17, -40, 8); }

private:
    ml::vec3f m_axis;
    double m_angle;
};

// Matches by place first and compares the number afterwards. A tooth found 2 from the true 16 but
// called 17 is wrong; a second one near the same 16 is invented, whatever its number. So the order
// of the found teeth decides which of two counts.
void CountTeeth(const std::vector<ai::ScanTooth>& teeth, const std::map<int, ml::vec3f>& truth, Score& score) {
    std::map<int, int> seen;
    for (const ai::ScanTooth& tooth : teeth) {
        constexpr float near = 6;
        const auto off = [&](const auto& one) { return ml::length(one.second - tooth.place); };
        const auto nearest = std::ranges::min_element(truth, {}, off);
        // The distance is tested first, so that a tooth too far away doesn't mark its neighbour as
        // seen.
        if (off(*nearest) > near || seen[nearest->first]++)
            ++score.invented;
        else
            ++(nearest->first == tooth.number ? score.right : score.wrong);
    }
    // Looking up a tooth that was never matched gives 0, which adds one to missed.
    for (const auto& [fdi, place] : truth) score.missed += !seen[fdi];
}

// Scans one jaw of a head, moves it, runs the models and adds the outcome to the score. The truth
// is limited to this jaw and moved along.
void Judge(const phantom::Head& head, const Kind& kind, bool upper, const ai::Models& models, const Move& move,
           Score& score) {
    phantom::ScanOptions options;
    options.jaw = upper ? phantom::Jaw::Upper : phantom::Jaw::Lower;
    options.triangles = 60'000;
    const phantom::Mesh mesh = head.Scan(options);
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : mesh.points) points.push_back(move(ml::vec3f(p.data())));
    for (const auto& [a, b, c] : mesh.triangles) triangles.push_back({a, b, c});
    std::map<int, ml::vec3f> truth;
    for (const phantom::ToothTruth& tooth : head.Truth().teeth)
        if ((tooth.fdi < 30) == upper) truth[tooth.fdi] = move(ml::vec3f(ml::vec3d(tooth.tip.data())));
    // Counted before the models run, so a scan that fails still enters the total, with all its
    // teeth missed. Its stumps, implants and cavities aren't counted at all.
    score.there += int(truth.size());
    const auto sight = LookAtScan({points, triangles}, models, Job::Silent());
    if (!sight) {
        std::fprintf(stderr, "%s: %s\n", kind.name, sight.error().text.c_str());
        return void(score.missed += int(truth.size()));
    }
    const double rather = RatherUpper(*sight);
    // The sign tells the jaw, positive for upper. A value too close to zero is unsure and isn't
    // also counted as mistaken.
    if (std::abs(rather) < ai::kUnsureJaw)
        ++score.unsure;
    else if ((rather > 0) != upper)
        ++score.mistaken;
    // The true jaw is used from here on, not the guess, so a mistaken jaw doesn't spoil the
    // numbers of the teeth.
    const ai::Jaw jaw = upper ? ai::Jaw::Upper : ai::Jaw::Lower;
    CountTeeth(TeethOf(*sight, jaw), truth, score);
    const ai::ScanWork work = FindWork(*sight, jaw);
    score.stumps.Add(work.prepared, kind.stumps, upper);
    score.implants.Add(work.implants, kind.implants, upper);
    // FindWork reports all hollow teeth in one list, so boxes and onlays join the cavities. In the
    // row "cavities" that makes eight teeth a head, 32 for four heads.
    std::vector<int> hollow = kind.cavities;
    for (const auto& more : {kind.boxes, kind.onlays}) hollow.insert(hollow.end(), more.begin(), more.end());
    score.cavities.Add(work.hollow, hollow, upper);
}

void JudgeSynthetic(const ai::Models& models) {
    std::puts(
        "| Jaws | Teeth | Right | Wrong number | Missed | Invented | Jaw unsure, mistaken | Stumps | Cavities | Scan "
        "bodies |");
    std::puts("|---|---|---|---|---|---|---|---|---|---|");
    for (const Kind& kind : kinds) {
        Score s;
        for (unsigned seed = 1; seed <= kHeads; ++seed) {
            phantom::HeadOptions options;
            options.seed = 500 + seed;
            options.varied = kind.varied;
            options.missing = kind.missing;
            options.stumps = kind.stumps;
            options.implants = kind.implants;
            options.cavities = kind.cavities;
            options.boxes = kind.boxes;
            options.onlays = kind.onlays;
            const phantom::Head head(options);
            // The seeds of the moves run from 2 to 9, one for each of the eight jaws. Every kind
            // gets the same ones, so the rows differ by their teeth and not by their turns.
            for (const bool upper : {true, false}) Judge(head, kind, upper, models, Move(seed * 2 + upper), s);
        }
        std::printf("| %s | %d | %d | %d | %d | %d | %d, %d of %d |", kind.name, s.there, s.right, s.wrong, s.missed,
                    s.invented, s.unsure, s.mistaken, 2 * kHeads);
        // The order has to follow the last three columns of the heading: stumps, cavities, scan
        // bodies.
        for (const Count& count : {s.stumps, s.cavities, s.implants})
            std::printf(" %d of %d, %d invented |", count.found, count.there, count.invented);
        std::puts("");
    }
}

void Print(const char* what, const std::vector<int>& teeth) {
    std::printf("  %s:", what);
    for (const int tooth : teeth) std::printf(" %d", tooth);
    std::puts("");
}

// Prints what is found on one file and returns 0, or 1 if it can't be read or judged. The jaw
// given by the user numbers the teeth; the program's own guess is only printed.
int Show(const ai::Models& models, bool upper, const char* file) {
    const auto read = xFileUtils::ImportMeshFiles({file}, {}, Job::Silent());
    if (!read || !read->content.mesh) return std::fprintf(stderr, "Can't read %s\n", file), 1;
    xPolyData& mesh = *read->content.mesh;
    const auto sight = LookAtScan({mesh.Points(), mesh.Triangles()}, models, Job::Silent());
    if (!sight) return std::fprintf(stderr, "%s: %s\n", file, sight.error().text.c_str()), 1;
    std::printf("%s: rather upper by %.1f\n", file, RatherUpper(*sight));
    const ai::Jaw jaw = upper ? ai::Jaw::Upper : ai::Jaw::Lower;
    std::vector<int> teeth;
    for (const ai::ScanTooth& tooth : TeethOf(*sight, jaw)) teeth.push_back(tooth.number);
    const ai::ScanWork work = FindWork(*sight, jaw);
    Print("teeth", teeth);
    Print("prepared", work.prepared);
    Print("hollow", work.hollow);
    Print("with implants", work.implants);
    Print("missing", work.missing);
    return 0;
}

}  // namespace

int main(int count, char** values) {
    if (count < 2) return std::fputs("quvero_scan_teeth MODELS [upper|lower FILE]...\n", stderr), 1;
    const ai::Models models({values[1]});
    if (count == 2) JudgeSynthetic(models);
    int failed = 0;
    // Arguments go in pairs, and any word but "upper" means lower. A file that fails doesn't stop
    // the others, but the exit code stays 1.
    for (int i = 2; i + 1 < count; i += 2) failed |= Show(models, std::strcmp(values[i], "upper") == 0, values[i + 1]);
    return failed;
}
