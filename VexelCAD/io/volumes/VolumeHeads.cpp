/*
 * Turns the heads of MetaImage, NRRD, NIfTI, GIPL and legacy VTK files into one VolumeHead, with
 * axes that lead to the patient's left, back and up. The text formats are read line by line
 * through Lines, the binary ones at fixed offsets through NumberAt. Each reader fills in what its
 * format says, mirrors coordinates where they lead the other way, and passes the result through
 * Check, which holds the limits that later code relies on. No voxels are read here; the head only
 * tells where they start.
 */
#include "VexelCAD/io/volumes/VolumeHeads.h"

#include <QStringList>
#include <cmath>
#include <map>

namespace xFileUtils::volumes {
namespace {

using Type = VolumeHead::Type;
using Vector = std::array<double, 3>;

tl::unexpected<Failure> Damaged(const char* why) {
    return Fail(Failure::Kind::BadFile, why);
}

/// Numbers with anything but letters between them.
std::vector<double> Numbers(QString text) {
    // Brackets, commas and tabs become blanks, so "(0.5,0,0) (0,1,0)" gives six numbers.
    for (QChar& letter : text)
        if (QString("(),\t").contains(letter)) letter = ' ';
    std::vector<double> numbers;
    for (const QString& word : text.split(' ', Qt::SkipEmptyParts)) {
        bool isNumber = false;
        numbers.push_back(word.toDouble(&isNumber));
        // One bad word empties the whole list, so the count that Take asks for can't be met by
        // what is left.
        if (!isNumber) return {};
    }
    return numbers;
}

/// Splits steps from voxel to voxel into lengths and directions.
void SetSteps(VolumeHead& head, const std::array<Vector, 3>& steps) {
    // A step of (-0.5, 0, 0) gives the spacing 0.5 and the axis (-1, 0, 0). A step of zero length
    // gives the spacing 0 and an axis that is no number; Check refuses both.
    for (std::size_t i = 0; i < 3; ++i) {
        const Vector& step = steps[i];
        head.spacing[i] = std::hypot(step[0], step[1], step[2]);
        for (std::size_t k = 0; k < 3; ++k) head.axes[i][k] = step[k] / head.spacing[i];
    }
}

/// From coordinates that lead to the right or to the front.
void Mirror(VolumeHead& head, std::size_t axis) {
    // Origin and axes have to change together, or the volume would lie elsewhere. The voxels keep
    // their order. A second call for the same axis undoes the first.
    head.origin[axis] = -head.origin[axis];
    for (Vector& direction : head.axes) direction[axis] = -direction[axis];
}

// Wants exactly N numbers; with any other count `to` stays as it was.
template <std::size_t N>
bool Take(const std::vector<double>& numbers, std::array<double, N>& to) {
    if (numbers.size() != N) return false;
    std::copy(numbers.begin(), numbers.end(), to.begin());
    return true;
}

// Fails only when there aren't three numbers. A size out of range, or one that is no number,
// becomes 0 before the cast could overflow, and Check refuses it later: "2 -1 2" is stored as 2,
// 0, 2.
bool TakeSize(const std::vector<double>& numbers, VolumeHead& head) {
    Vector size{};
    if (!Take(numbers, size)) return false;
    for (std::size_t i = 0; i < 3; ++i)
        head.size[i] = size[i] > 0 && size[i] < 1e9 ? static_cast<long long>(size[i]) : 0;
    return true;
}

// Names have to match exactly, case included; an unknown one leaves the type as it was.
bool TakeType(const std::map<QString, Type>& types, const QString& name, VolumeHead& head) {
    const auto type = types.find(name);
    if (type != types.end()) head.type = type->second;
    return type != types.end();
}

// Reads lines from text that binary voxels may follow. After Next, `at` is the first byte behind
// the line break, which is where the readers let the voxels start.
struct Lines {
    std::string_view text;
    std::size_t at = 0;

    bool Next(QString& line) {
        constexpr std::size_t kLongest = 4096;
        if (at >= text.size()) return false;
        // Without another line break find gives npos, and the end of the text or the length limit
        // takes its place.
        const std::size_t end = std::min({text.find('\n', at), text.size(), at + kLongest});
        // Trimming also drops the carriage return of Windows line ends.
        line = QString::fromUtf8(text.data() + at, static_cast<int>(end - at)).trimmed();
        // After a last line without a break this is one past the end, so callers limit it to the
        // size of the file.
        at = end + 1;
        return true;
    }
};

// Copies the bytes, since offsets in a head needn't be aligned. It doesn't check the range:
// callers compare the file's size with that of the head first.
template <class T>
T NumberAt(std::string_view file, std::size_t at, bool isBigEndian) {
    std::array<char, sizeof(T)> bytes{};
    std::copy_n(file.data() + at, sizeof(T), bytes.begin());
    if (isBigEndian) std::reverse(bytes.begin(), bytes.end());
    return std::bit_cast<T>(bytes);
}

}  // namespace

// Tells whether so few packed bytes can unfold to so many; VolumeFile::Read passes bytes as
// `voxels`.
bool CanHold(std::size_t packed, double voxels) {
    // Deflate can't get much beyond 1000 to 1, so 1040 refuses only the impossible. Above 1 GiB
    // the bound is stricter: 2,000,000,000 bytes need at least 10,000,000 packed ones.
    constexpr double tightest = 1040, emptiest = 200, large = 1u << 30;
    return voxels <= static_cast<double>(packed) * (voxels > large ? emptiest : tightest);
}

// The last step of each reader here. A head that passes has sides from 1 to 65536, positive
// spacings, a finite origin and scale, and perpendicular unit axes. Whether the axes are right- or
// left-handed isn't asked.
Result<VolumeHead> Check(VolumeHead head) {
    constexpr double kLargest = 1 << 16;
    double voxels = 1;
    for (std::size_t i = 0; i < 3; ++i) {
        if (head.size[i] < 1 || static_cast<double>(head.size[i]) > kLargest) return Damaged("its size makes no sense");
        voxels *= static_cast<double>(head.size[i]);
        const Vector& axis = head.axes[i];
        const double length = std::hypot(axis[0], axis[1], axis[2]);
        // Written as negated comparisons, so that a value that is no number fails too.
        if (!(head.spacing[i] > 0 && head.spacing[i] < 1e4) || !(std::abs(length - 1) < 1e-2) ||
            !std::isfinite(head.origin[i]))
            return Damaged("it doesn't say where its voxels lie");
        // Takes the pairs 0 and 1, 1 and 2, 2 and 0. The dot product may be off by a hundredth,
        // which leaves room for rounded numbers in the head.
        const Vector& next = head.axes[(i + 1) % 3];
        if (!(std::abs(axis[0] * next[0] + axis[1] * next[1] + axis[2] * next[2]) < 1e-2))
            return Damaged("its axes aren't perpendicular");
    }
    constexpr long long kMost = 1LL << 32;  // bytes; no scanner's volume has as many
    // 1024 x 1024 x 2048 voxels are 2^31 and pass as shorts with exactly 2^32 bytes; as floats
    // they are refused.
    if (voxels > 1u << 31 || head.Bytes() > kMost) return Damaged("it is too large");
    if (!std::isfinite(head.slope) || !std::isfinite(head.intercept)) return Damaged("its values have no scale");
    return head;
}

// Reads "key = value" lines up to ElementDataFile, which ends the head; size and type have to come
// before it. The first value that can't be used ends the loop, and the head is refused.
Result<VolumeHead> ReadMetaImage(std::string_view file) {
    static const std::map<QString, Type> types{
        {"MET_CHAR", Type::Int8}, {"MET_UCHAR", Type::UInt8}, {"MET_SHORT", Type::Int16}, {"MET_USHORT", Type::UInt16},
        {"MET_INT", Type::Int32}, {"MET_UINT", Type::UInt32}, {"MET_FLOAT", Type::Float}, {"MET_DOUBLE", Type::Double}};
    VolumeHead head;
    bool good = true, hasSize = false, hasType = false;
    Lines lines{file};
    for (QString line; good && lines.Next(line);) {
        const QString key = line.section('=', 0, 0).trimmed(), value = line.section('=', 1).trimmed();
        const bool isTrue = value.compare("true", Qt::CaseInsensitive) == 0;
        if (key == "DimSize") good = hasSize = TakeSize(Numbers(value), head);
        if (key == "ElementSpacing") good = Take(Numbers(value), head.spacing);
        if (key == "Offset" || key == "Origin" || key == "Position") good = Take(Numbers(value), head.origin);
        if (key == "TransformMatrix" || key == "Rotation" || key == "Orientation") {
            std::array<double, 9> matrix{};
            good = Take(Numbers(value), matrix);
            // Three numbers for each axis in turn: the sixth, with i = 5, goes to axes[1][2].
            for (std::size_t i = 0; i < 9; ++i) head.axes[i / 3][i % 3] = matrix[i];
        }
        // Bytes counts one value a voxel, so more channels would shift all that follows.
        if (key == "ElementNumberOfChannels" && value != "1") return Damaged("it holds more than one value a voxel");
        if (key == "ElementType") good = hasType = TakeType(types, value, head);
        if (key == "BinaryDataByteOrderMSB" || key == "ElementByteOrderMSB") head.isBigEndian = isTrue;
        if (key == "CompressedData") head.isCompressed = isTrue;
        // May be -1; VolumeFile::Read then takes the voxels from the end of their file.
        if (key == "HeaderSize") head.start = value.toLongLong();
        if (key != "ElementDataFile") continue;
        // The voxels begin right behind this line, whatever HeaderSize said. Any other value names
        // the file that holds them, and HeaderSize stays in force.
        if (value == "LOCAL")
            head.start = static_cast<long long>(std::min(lines.at, file.size()));
        else
            head.voxelFile = value;
        if (!hasSize || !hasType) break;
        return Check(head);
    }
    return Damaged("its head isn't complete");
}

// Reads "key: value" fields up to the first empty line. Size, type and encoding are required; the
// number of dimensions follows from sizes, which has to hold three.
Result<VolumeHead> ReadNrrd(std::string_view file) {
    static const std::map<QString, Type> types{
        {"signed char", Type::Int8},    {"int8", Type::Int8},     {"int8_t", Type::Int8},
        {"uchar", Type::UInt8},         {"uint8", Type::UInt8},   {"uint8_t", Type::UInt8},
        {"unsigned char", Type::UInt8}, {"short", Type::Int16},   {"int16", Type::Int16},
        {"int16_t", Type::Int16},       {"ushort", Type::UInt16}, {"uint16", Type::UInt16},
        {"uint16_t", Type::UInt16},     {"int", Type::Int32},     {"unsigned short", Type::UInt16},
        {"int32", Type::Int32},         {"int32_t", Type::Int32}, {"uint", Type::UInt32},
        {"uint32", Type::UInt32},       {"float", Type::Float},   {"unsigned int", Type::UInt32},
        {"double", Type::Double}};
    VolumeHead head;
    bool good = file.starts_with("NRRD"), hasSize = false, hasType = false, hasEncoding = false;
    QString space;
    Lines lines{file};
    QString line;
    while (good && lines.Next(line) && !line.isEmpty()) {
        // A line without ": " is its own key, so a comment such as "# c" matches nothing.
        const QString key = line.section(": ", 0, 0), value = line.section(": ", 1).trimmed();
        if (key == "sizes") good = hasSize = TakeSize(Numbers(value), head);
        if (key == "type") good = hasType = TakeType(types, value, head);
        if (key == "encoding") {
            head.isCompressed = value == "gzip" || value == "gz";
            good = hasEncoding = head.isCompressed || value == "raw";
        }
        if (key == "endian") head.isBigEndian = value == "big";
        if (key == "spacings") good = Take(Numbers(value), head.spacing);
        if (key == "space origin") good = Take(Numbers(value), head.origin);
        if (key == "space") space = value.toLower();
        if (key == "byte skip") head.start = value.toLongLong();
        if (key == "data file" || key == "datafile") head.voxelFile = value;
        // Nine numbers, three for each axis, that give spacing and direction at once. If they
        // can't be read, `good` is false and the head is refused below.
        if (key == "space directions") {
            std::array<double, 9> steps{};
            good = Take(Numbers(value), steps);
            SetSteps(
                head,
                {{{steps[0], steps[1], steps[2]}, {steps[3], steps[4], steps[5]}, {steps[6], steps[7], steps[8]}}});
        }
    }
    if (!good || !hasSize || !hasType || !hasEncoding) return Damaged("its head isn't complete or of another kind");
    // Done after the loop, because the space may be named after the origin or the directions.
    // "right-anterior-superior" is mirrored twice, "left-posterior-superior" not at all.
    if (space.startsWith("right") || space.startsWith("ras")) Mirror(head, 0);
    if (space.contains("anterior") || space == "ras" || space == "las") Mirror(head, 1);
    // Without a file of their own the voxels, or their compressed stream, follow the empty line,
    // and this replaces any byte skip.
    if (head.voxelFile.isEmpty()) head.start = static_cast<long long>(std::min(lines.at, file.size()));
    return Check(head);
}

// The fields lie at fixed offsets in the first 348 bytes, so one check of the size covers the
// reads below.
Result<VolumeHead> ReadNifti(std::string_view file) {
    constexpr std::size_t kHead = 348;
    static const std::map<int, Type> types{{2, Type::UInt8},    {4, Type::Int16},   {8, Type::Int32},
                                           {16, Type::Float},   {64, Type::Double}, {256, Type::Int8},
                                           {512, Type::UInt16}, {768, Type::UInt32}};
    if (file.size() < kHead) return Damaged("it ends too early");
    VolumeHead head;
    const auto get = [&]<class T>(std::size_t at, T) { return NumberAt<T>(file, at, head.isBigEndian); };
    const auto number = [&](std::size_t at) { return static_cast<double>(get(at, float())); };
    const auto whole = [&](std::size_t at) { return static_cast<int>(get(at, short())); };
    // The head starts with its own length, 348. Read in the wrong order that is 1543569408, so
    // anything else is tried as big-endian and compared again in the next line. `get` looks at the
    // flag on each call, so the later fields follow it.
    head.isBigEndian = get(0, int()) != static_cast<int>(kHead);
    if (get(0, int()) != static_cast<int>(kHead) || file.substr(344, 3) != "n+1") return Damaged("it is no NIfTI file");
    const int dimensions = whole(40);
    // Further dimensions may be there as long as their size is at most 1, so a series of one
    // volume is accepted.
    for (int i = 4; i <= std::min(dimensions, 7); ++i)
        if (whole(40 + 2 * static_cast<std::size_t>(i)) > 1) return Damaged("it holds more than one volume");
    for (std::size_t i = 0; i < 3; ++i) head.size[i] = whole(42 + 2 * i);
    const auto type = types.find(whole(70));
    if (dimensions < 3 || type == types.end()) return Damaged("it holds something else than a volume of numbers");
    head.type = type->second;
    head.start = static_cast<long long>(std::clamp(number(108), 0., 1e9));
    // A slope of 0 means that no scale is given; 1 and 0 stay, or all values would become the
    // intercept.
    if (const double slope = number(112); slope != 0) head.slope = slope, head.intercept = number(116);

    const Vector spacing{number(80), number(84), number(88)};
    std::array<Vector, 3> steps{{{spacing[0], 0, 0}, {0, spacing[1], 0}, {0, 0, spacing[2]}}};
    // The matrix comes first, then the quaternion; with neither, the steps are the plain spacings
    // and the origin stays 0.
    if (whole(254) > 0) {
        for (std::size_t row = 0; row < 3; ++row) {
            // A row of four floats belongs to one patient coordinate, and its first three to the
            // voxel axes: row 1, axis 2 lies at 280 + 16 + 8 = 304. The fourth, at 292 for row 0,
            // is the origin.
            for (std::size_t axis = 0; axis < 3; ++axis) steps[axis][row] = number(280 + 16 * row + 4 * axis);
            head.origin[row] = number(292 + 16 * row);
        }
    } else if (whole(252) > 0) {
        // Only three parts of a unit quaternion are stored, and the first follows from its length
        // of 1; max keeps rounding from giving the root of a negative number. turn[axis] is where
        // that axis leads: with b = c = 0 and d = 1, a is 0 and the first two axes are reversed.
        // `side` may flip the third.
        const double b = number(256), c = number(260), d = number(264);
        const double a = std::sqrt(std::max(0., 1 - b * b - c * c - d * d)), side = number(76) < 0 ? -1 : 1;
        const std::array<Vector, 3> turn{{{a * a + b * b - c * c - d * d, 2 * (b * c + a * d), 2 * (b * d - a * c)},
                                          {2 * (b * c - a * d), a * a + c * c - b * b - d * d, 2 * (c * d + a * b)},
                                          {2 * (b * d + a * c), 2 * (c * d - a * b), a * a + d * d - b * b - c * c}}};
        for (std::size_t axis = 0; axis < 3; ++axis) {
            for (std::size_t k = 0; k < 3; ++k) steps[axis][k] = turn[axis][k] * spacing[axis] * (axis == 2 ? side : 1);
            head.origin[axis] = number(268 + 4 * axis);
        }
    }
    // SetSteps writes the axes, so it has to run before they are mirrored. NIfTI counts to the
    // right and to the front: an origin of -10, -20, 30 becomes 10, 20, 30.
    SetSteps(head, steps);
    Mirror(head, 0);
    Mirror(head, 1);
    return Check(head);
}

// Numbers are big-endian throughout, and the voxels follow the 256 bytes of the head. No
// directions are read, so the axes keep their defaults.
Result<VolumeHead> ReadGipl(std::string_view file) {
    constexpr std::size_t kHead = 256;
    constexpr unsigned kMarks[]{0xefffe9b0, 0x2ae389b8};
    static const std::map<int, Type> types{{7, Type::Int8},    {8, Type::UInt8},   {15, Type::Int16},
                                           {16, Type::UInt16}, {31, Type::UInt32}, {32, Type::Int32},
                                           {64, Type::Float},  {65, Type::Double}};
    if (file.size() < kHead) return Damaged("it ends too early");
    const auto get = [&]<class T>(std::size_t at, T) { return NumberAt<T>(file, at, true); };
    // The argument 0u only picks the type. The mark fills the last four bytes of the head.
    const unsigned mark = get(252, 0u);
    if (mark != kMarks[0] && mark != kMarks[1]) return Damaged("it is no GIPL file");
    VolumeHead head;
    head.isBigEndian = true;
    head.start = kHead;
    const auto type = types.find(get(8, short()));
    if (type == types.end()) return Damaged("it holds something else than a volume of numbers");
    head.type = type->second;
    // The fourth size; 0 and 1 both pass as a single volume.
    if (get(6, short()) > 1) return Damaged("it holds more than one volume");
    for (std::size_t i = 0; i < 3; ++i) {
        head.size[i] = get(2 * i, short());
        head.spacing[i] = get(10 + 4 * i, float());
        head.origin[i] = get(204 + 8 * i, double());
    }
    return Check(head);
}

// Reads the text lines of a legacy file up to LOOKUP_TABLE; the voxels start right after that
// line. A file without one ends up refused, even if size and type are known.
Result<VolumeHead> ReadVtk(std::string_view file) {
    static const std::map<QString, Type> types{
        {"char", Type::Int8}, {"unsigned_char", Type::UInt8}, {"short", Type::Int16}, {"unsigned_short", Type::UInt16},
        {"int", Type::Int32}, {"unsigned_int", Type::UInt32}, {"float", Type::Float}, {"double", Type::Double}};
    VolumeHead head;
    // Binary data in legacy VTK files is big-endian.
    head.isBigEndian = true;
    bool good = file.starts_with("# vtk DataFile"), hasSize = false, hasType = false;
    Lines lines{file};
    for (QString line; good && lines.Next(line);) {
        const QString key = line.section(' ', 0, 0).toUpper(), value = line.section(' ', 1);
        if (key == "ASCII") return Damaged("it is written as text; save it as a binary file");
        if (key == "DATASET") good = value.trimmed().toUpper() == "STRUCTURED_POINTS";
        if (key == "DIMENSIONS") good = hasSize = TakeSize(Numbers(value), head);
        if (key == "SPACING" || key == "ASPECT_RATIO") good = Take(Numbers(value), head.spacing);
        if (key == "ORIGIN") good = Take(Numbers(value), head.origin);
        // In "SCALARS values short 1" the type is the second word of the value and the number of
        // components the third; when that is absent toInt gives 0, which passes.
        if (key == "SCALARS")
            good = hasType = TakeType(types, value.section(' ', 1, 1), head) && value.section(' ', 2, 2).toInt() <= 1;
        if (key != "LOOKUP_TABLE") continue;
        head.start = static_cast<long long>(std::min(lines.at, file.size()));
        if (good && hasSize && hasType) return Check(head);
        break;
    }
    return Damaged("it holds no volume that can be read");
}

}  // namespace xFileUtils::volumes
