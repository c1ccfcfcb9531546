/*
 * Turns the command line into one phantom output: a DICOM series, a mesh file or the measures as
 * JSON. `main` has `Arguments::Parse` sort the words from the options, `Run` picks a maker by the
 * first word, and that maker reads its options, builds the patient with `MakeHead` and writes the
 * result. Numbers are converted only when a maker asks for them, and a bad one is remembered
 * rather than returned. So each maker looks at `Fault` after its last number is read and before it
 * writes anything. Errors travel back as a `Status`, which `main` prints on the standard error.
 */
#include <charconv>
#include <cstdio>
#include <sstream>

#include "testing/phantom/dicom.h"
#include "testing/phantom/head.h"

namespace {

// Serves both as the answer to `--help` and as the error text for a wrong command. The defaults in
// brackets are typed by hand, so they have to change together with those in the functions below.
constexpr char kHelp[] = R"(quvero_phantom makes a patient whose truth is known.

  quvero_phantom dicom FOLDER    a CT series of both jaws
      --size N | NxNxN   voxels (400x400x320)      --spacing MM    voxel size (0.3)
      --noise HU         (25)                      --syntax raw|jpeg|rle
      --tilt DEGREES     gantry tilt               --missing-slice N,...
      --uneven           slices left out above     --shuffled      file names in no order
      --series N         number of the series      --name NAME     patient name, in UTF-8
      --charset TERM     e.g. "ISO_IR 144"         --id ID         patient id
  quvero_phantom scan FILE       an intraoral scan; .stl, .ply with colours or .obj with a texture
      --jaw upper|lower  (lower)                   --triangles N   (200000)
      --closed           with a flat base          --crowns-only   without gingiva
      --holes N          --pieces N                --scan-noise MM
  quvero_phantom face FILE       the skin                          --triangles N
  quvero_phantom bone FILE       a jaw bone        --jaw upper|lower  --triangles N
  quvero_phantom tooth FILE      one whole tooth   --fdi N            --triangles N
  quvero_phantom waxup FILE      teeth modelled in wax; prints how many mm3 are left over the prepared ones
      --teeth N,...      along the arch            --gap MM        around the prepared teeth (0)
      --open             from below                --triangles N
      --gum              with pink wax under the teeth
  quvero_phantom truth           its measures, as JSON on the standard output

The patient, the same for all of these:
      --seed N           --edentulous              --opening MM    between the jaws (2)
      --without N,...    missing teeth, FDI (18,28,38,48,24,36,46)
      --metal N,...      metal crowns              --stumps N,...  prepared teeth
      --implants N,...   in gaps                   --cavities N,... for inlays
      --boxes N,...      with a side open        --onlays N,...   over the outer cusps
      --leans DEGREES,...  of the implants, to the back
      --abutments N,...  coded, in place of the implants' scan bodies; their heights
      --no-markers
)";

/// Options by name; flags have an empty value.
class Arguments {
public:
    // Walks the words once. A valued option takes the next word whatever it looks like, so `--tilt
    // -5` works, and `--name --id` makes "--id" the name. When an option is repeated, its last
    // value wins.
    static Result<Arguments> Parse(int count, char** values) {
        // An option has to be in one of these two lists, or it is refused as unknown. The list
        // also decides whether the word after it is swallowed as its value.
        static constexpr std::string_view flags[] = {"uneven", "shuffled",    "closed",     "open",
                                                     "gum",    "crowns-only", "edentulous", "no-markers"};
        static constexpr std::string_view valued[] = {
            "size",    "spacing", "noise",   "syntax",    "tilt",   "missing-slice", "series",     "name",
            "charset", "id",      "jaw",     "triangles", "holes",  "pieces",        "scan-noise", "fdi",
            "seed",    "opening", "without", "metal",     "stumps", "implants",      "cavities",   "boxes",
            "onlays",  "teeth",   "gap",     "abutments", "leans"};
        Arguments all;
        for (int i = 1; i < count; ++i) {
            const std::string_view word = values[i];
            if (!word.starts_with("--")) {
                all.m_words.emplace_back(word);
                continue;
            }
            const std::string_view name = word.substr(2);
            // For a flag, the bare `operator[]` creates the entry with an empty text, which is all
            // that `Has` needs.
            if (std::find(std::begin(flags), std::end(flags), name) != std::end(flags))
                all.m_options[std::string(name)];
            else if (std::find(std::begin(valued), std::end(valued), name) == std::end(valued))
                return Fail(Failure::Kind::BadInput, "Unknown option: " + std::string(word));
            else if (++i == count)
                return Fail(Failure::Kind::BadInput, "Missing value of " + std::string(word));
            else
                all.m_options[std::string(name)] = values[i];
        }
        return all;
    }

    const std::vector<std::string>& Words() const { return m_words; }
    bool Has(const std::string& name) const { return m_options.contains(name); }
    std::string Text(const std::string& name, const std::string& otherwise) const {
        return Has(name) ? m_options.at(name) : otherwise;
    }
    // Takes the first number of a list, so `0.3x0.5` counts as 0.3. An empty value gives the
    // default.
    double Number(const std::string& name, double otherwise) {
        const std::vector<double> all = Numbers(name, {otherwise});
        return all.empty() ? otherwise : all[0];
    }
    /// Numbers between commas or x. What isn't one is kept for `Fault`.
    std::vector<double> Numbers(const std::string& name, std::vector<double> otherwise) {
        // Only an absent option gives the default. One that is given with an empty value yields an
        // empty list, so `--without ""` leaves no tooth out.
        if (!Has(name)) return otherwise;
        std::vector<double> numbers;
        const std::string& text = m_options.at(name);
        const char *at = text.data(), *end = at + text.size();
        while (at < end) {
            double number = 0;
            // `from_chars` ignores the locale, so a comma is a separator whatever the user's
            // settings. It knows no hexadecimal prefix either, and `400x400x320` splits at each x.
            const auto [next, error] = std::from_chars(at, end, number);
            if (error != std::errc() || (next < end && *next != ',' && *next != 'x')) {
                // The caller goes on with the default, which has to pass its own range checks for
                // this message to be the one that is shown.
                m_fault = "Not a number: --" + name + " " + text;
                return otherwise;
            }
            numbers.push_back(number);
            // Steps over the separator. One at the end is accepted, as in `18,`, but two in a row
            // leave an empty number, which is a fault.
            at = next + 1;
        }
        return numbers;
    }
    // Fractions are cut off towards zero: 2.7 becomes 2.
    std::vector<int> Whole(const std::string& name, std::vector<double> otherwise) {
        const std::vector<double> numbers = Numbers(name, std::move(otherwise));
        return {numbers.begin(), numbers.end()};
    }
    // Empty as long as the numbers asked for so far could be read. A value that the chosen command
    // doesn't ask for is not looked at, so `scan` accepts `--tilt abc`.
    const std::string& Fault() const { return m_fault; }

private:
    std::vector<std::string> m_words;
    std::map<std::string, std::string> m_options;
    std::string m_fault;
};

// The same options give the same `HeadOptions` for each command, which lets a scan and a CT series
// show one patient. It takes `a` as non-const because reading numbers may record a fault, so
// callers check `Fault` after this call.
phantom::Head MakeHead(Arguments& a) {
    phantom::HeadOptions options;
    options.seed = static_cast<unsigned>(a.Number("seed", 1));
    options.missing = a.Whole("without", {18, 28, 38, 48, 24, 36, 46});
    options.edentulous = a.Has("edentulous");
    options.metalCrowns = a.Whole("metal", {});
    options.stumps = a.Whole("stumps", {});
    options.implants = a.Whole("implants", {});
    options.abutments = a.Whole("abutments", {});
    options.leans = a.Numbers("leans", {});
    options.cavities = a.Whole("cavities", {});
    options.boxes = a.Whole("boxes", {});
    options.onlays = a.Whole("onlays", {});
    options.opening = a.Number("opening", 2);
    options.markers = !a.Has("no-markers");
    return phantom::Head(options);
}

// The default spacing keeps the volume 120 wide along its first axis: 400 voxels give 0.3 and 200
// give 0.6. Name, character set and patient id keep the defaults of `DicomOptions` when they
// aren't given.
Status MakeDicom(Arguments& a, const std::string& folder) {
    phantom::Grid grid;
    const std::vector<int> size = a.Whole("size", {400, 400, 320});
    // The test for an empty list has to come first, because the smallest element of an empty list
    // can't be dereferenced.
    if (size.empty() || *std::min_element(size.begin(), size.end()) < 1 ||
        *std::max_element(size.begin(), size.end()) > 4096)
        return Fail(Failure::Kind::BadInput, "--size is one number or three, from 1 to 4096");
    // The last number given fills the rest: `200` becomes 200x200x200 and `400x300` becomes
    // 400x300x300. Numbers after the third are ignored.
    for (std::size_t i = 0; i < 3; ++i) grid.size[i] = size[std::min(i, size.size() - 1)];
    // A smaller volume shows the same part of the head, unless its spacing is given.
    const double spacing = a.Number("spacing", 120.0 / grid.size[0]);
    // Written as a negation so that "nan", which `from_chars` accepts, is refused too.
    if (!(spacing > 0)) return Fail(Failure::Kind::BadInput, "--spacing is above 0");
    grid.spacing = {spacing, spacing, spacing};
    grid.tilt = a.Number("tilt", 0);

    phantom::DicomOptions options;
    const std::string syntax = a.Text("syntax", "raw");
    if (syntax != "raw" && syntax != "jpeg" && syntax != "rle")
        return Fail(Failure::Kind::BadInput, "--syntax is raw, jpeg or rle");
    options.syntax = syntax == "jpeg"  ? phantom::Syntax::JpegLossless
                     : syntax == "rle" ? phantom::Syntax::Rle
                                       : phantom::Syntax::Uncompressed;
    options.patientName = a.Text("name", options.patientName);
    options.characterSet = a.Text("charset", options.characterSet);
    options.patientId = a.Text("id", options.patientId);
    options.missingSlices = a.Whole("missing-slice", {});
    options.uneven = a.Has("uneven");
    options.shuffled = a.Has("shuffled");
    options.series = static_cast<int>(a.Number("series", 1));
    phantom::Scanner scanner;
    scanner.noise = a.Number("noise", 25);
    const phantom::Head head = MakeHead(a);
    // Comes after `MakeHead`, which reads numbers of its own, and before the volume is computed
    // and written.
    if (!a.Fault().empty()) return Fail(Failure::Kind::BadInput, a.Fault());
    return WriteDicom(folder, head.Volume(grid, scanner), options);
}

// Makes the four kinds of mesh that differ only in the call on the head. All options are read
// whatever the kind, so a malformed `--holes` stops `face` as well.
Status MakeMesh(Arguments& a, const std::string& what, const std::string& file) {
    const std::string side = a.Text("jaw", "lower");
    if (side != "upper" && side != "lower") return Fail(Failure::Kind::BadInput, "--jaw is upper or lower");
    const phantom::Jaw jaw = side == "upper" ? phantom::Jaw::Upper : phantom::Jaw::Lower;
    const int triangles = static_cast<int>(a.Number("triangles", 200'000));
    const int fdi = static_cast<int>(a.Number("fdi", 11));
    phantom::ScanOptions scan;
    scan.jaw = jaw;
    scan.triangles = triangles;
    scan.closed = a.Has("closed");
    scan.gingiva = !a.Has("crowns-only");
    scan.holes = static_cast<int>(a.Number("holes", 0));
    scan.loosePieces = static_cast<int>(a.Number("pieces", 0));
    scan.noise = a.Number("scan-noise", 0);
    const phantom::Head head = MakeHead(a);
    if (!a.Fault().empty()) return Fail(Failure::Kind::BadInput, a.Fault());
    // Checked after `Fault`, since text that isn't a number has left the default here, which would
    // pass.
    if (triangles < 100 || triangles > 4'000'000)
        return Fail(Failure::Kind::BadInput, "--triangles is from 100 to 4000000");

    // The last branch takes whatever is left. That is `tooth` only because `Run` lets no other
    // word through.
    const phantom::Mesh mesh = what == "scan"   ? head.Scan(scan)
                               : what == "face" ? head.Face(triangles)
                               : what == "bone" ? head.Bone(jaw, triangles)
                                                : head.Tooth(fdi, triangles);
    if (mesh.triangles.empty()) return Fail(Failure::Kind::BadInput, "This patient has none");
    return Write(mesh, file);
}

// Writes the wax as a mesh and prints a volume beside it. The number of triangles falls back on
// the default in `WaxupOptions`, not on that of `MakeMesh`.
Status MakeWaxup(Arguments& a, const std::string& file) {
    phantom::WaxupOptions options;
    options.teeth = a.Whole("teeth", {});
    options.triangles = static_cast<int>(a.Number("triangles", options.triangles));
    options.open = a.Has("open");
    options.gum = a.Has("gum");
    // Goes only into the printed volume; the mesh is made without it.
    const double gap = a.Number("gap", 0);
    const phantom::Head head = MakeHead(a);
    if (!a.Fault().empty()) return Fail(Failure::Kind::BadInput, a.Fault());
    const phantom::Mesh mesh = head.Waxup(options);
    if (mesh.triangles.empty()) return Fail(Failure::Kind::BadInput, "--teeth names the teeth that it covers");
    // Printed before the file is written, so the number appears even if writing fails. It is alone
    // on its line, with two decimals.
    std::printf("%.2f\n", head.WaxupVolume(options.teeth, gap));
    return Write(mesh, file);
}

Status Run(Arguments& a) {
    const std::vector<std::string>& words = a.Words();
    // The one command without a file name: it writes to the standard output and uses only the
    // options of the patient.
    if (words.size() == 1 && words[0] == "truth") {
        const phantom::Head head = MakeHead(a);
        if (!a.Fault().empty()) return Fail(Failure::Kind::BadInput, a.Fault());
        std::fputs(ToJson(head.Truth()).c_str(), stdout);
        return {};
    }
    // As an error, the help goes to the standard error with exit code 1, while `--help` prints it
    // on the standard output and returns 0.
    if (words.size() != 2) return Fail(Failure::Kind::BadInput, kHelp);
    if (words[0] == "waxup") return MakeWaxup(a, words[1]);
    if (words[0] == "dicom") return MakeDicom(a, words[1]);
    if (words[0] == "scan" || words[0] == "face" || words[0] == "bone" || words[0] == "tooth")
        return MakeMesh(a, words[0], words[1]);
    return Fail(Failure::Kind::BadInput, kHelp);
}

}  // namespace

int main(int count, char** values) {
    // The count is tested first because without arguments `values[1]` is a null pointer. `--help`
    // is known only as the first word; further on, `Parse` refuses it as an unknown option.
    if (count == 1 || std::string_view(values[1]) == "--help") {
        std::fputs(kHelp, stdout);
        return 0;
    }
    Result<Arguments> arguments = Arguments::Parse(count, values);
    // A failure of `Parse` is turned into a `Status`, so both kinds of error are printed and
    // returned in the same way.
    const Status done = arguments ? Run(*arguments) : tl::unexpected(arguments.error());
    if (!done) std::fprintf(stderr, "%s\n", done.error().text.c_str());
    return done ? 0 : 1;
}
