/*
 * Turns DICOM files into a volume of 16-bit samples, or sorts them into the sub-series a user can
 * choose from. For a volume, the files are opened in parallel, their frames become slices, and the
 * slices are stacked into levels. The levels are then read in parallel into one buffer, and gaps
 * are filled afterwards. A stack that lies along the axes is finished there; one at an angle is
 * straightened in a last step. Slices point into the opened files, which therefore have to outlive
 * the stack and its reader.
 */
#include "VexelOpen/study/SeriesReader.h"

#include <algorithm>

#include "VexelOpen/study/ForEach.h"
#include "VexelOpen/study/dicom/DicomFile.h"
#include "VexelOpen/study/series/SliceStack.h"
#include "VexelOpen/study/series/Straighten.h"
#include "VexelOpen/study/series/VolumeGrid.h"

namespace {

using Files = std::vector<std::optional<DicomFile>>;

// The list has its full size before the threads start, so each writes to its own slot and the
// order of the paths is kept. On success every slot is filled, which is why the callers
// dereference them unchecked.
Result<Files> OpenAll(const QStringList& paths, Job& job) {
    Files files(static_cast<std::size_t>(paths.size()));
    const auto open = [&](std::size_t i) -> Status {
        const QString& path = paths[static_cast<int>(i)];
        Result<DicomFile> file = DicomFile::Open(path);
        if (!file)
            return Fail(file.error().kind, ("Error opening file: " + path + "!\n").toStdString() + file.error().text);
        files[i] = std::move(*file);
        return {};
    };
    if (Status opened = ForEach(files.size(), open, job); !opened) return tl::unexpected(opened.error());
    return files;
}

std::vector<Slice> SlicesOf(const Files& files) {
    std::vector<Slice> slices;
    for (std::size_t i = 0; i < files.size(); ++i) {
        const ImageDicomData& header = files[i]->header();
        for (int frame = 0; frame < header.dimensions[2]; ++frame) {
            const auto place = static_cast<std::size_t>(frame);
            // A file with three frames gives three slices. A frame without a position of its own
            // takes the file's origin.
            slices.push_back({&header, static_cast<int>(i), frame,
                              place < header.framePositions.size() ? header.framePositions[place] : header.origin});
        }
    }
    return slices;
}

/// Reads the levels of a stack into the volume.
class LevelReader {
public:
    LevelReader(const Files& files, const SliceStack& stack, const VolumeGrid& grid, std::int16_t* volume)
        : m_files(files), m_stack(stack), m_grid(grid), m_volume(volume) {
        // The first file's columns and rows size the buffers for every slice.
        const ImageDicomData& header = files.front()->header();
        m_columns = static_cast<std::size_t>(header.dimensions[0]);
        m_rows = static_cast<std::size_t>(header.dimensions[1]);
    }

    // Runs for several levels at once: it changes no member, keeps its buffers local and writes
    // only to its own level.
    Status Read(std::size_t level) const {
        const SliceStack::Level& from = m_stack.levels[level];
        // A negative index marks a level without a slice, which is left for FillHoles.
        if (from.first < 0) return {};
        std::int16_t* to = m_volume + m_grid.first + static_cast<std::ptrdiff_t>(level) * m_grid.strides[2];
        // Without blending, and with the volume's rows packed like the slice's, the samples can go
        // straight to their place and need no buffer.
        const bool isInPlace =
            from.second < 0 && m_grid.strides[0] == 1 && m_grid.strides[1] == static_cast<std::ptrdiff_t>(m_columns);
        if (isInPlace) return ReadSlice(from.first, to);
        std::vector<std::int16_t> values(m_columns * m_rows);
        if (Status read = ReadSlice(from.first, values.data()); !read) return read;
        if (from.second >= 0) {
            std::vector<std::int16_t> others(values.size());
            if (Status read = ReadSlice(from.second, others.data()); !read) return read;
            // The share is the weight of the second slice: 100 and 200 with a share of 0.25 give
            // 125.
            for (std::size_t i = 0; i < values.size(); ++i)
                values[i] = static_cast<std::int16_t>(std::lround(values[i] + from.share * (others[i] - values[i])));
        }
        Place(values.data(), to);
        return {};
    }

    /// Levels without a slice show as the emptiest value there is.
    void FillHoles() const {
        // Needs all levels to have been read, as the lowest value is sought in the whole volume.
        // If that is -1000, the holes become -1000; if no sample is below zero, they stay at zero.
        std::int16_t lowest = std::numeric_limits<std::int16_t>::max();
        const std::int16_t* end = m_volume + m_stack.levels.size() * m_columns * m_rows;
        // Holes are still zero, which a volume with air in it never has as its lowest value.
        for (const std::int16_t* v = m_volume; v != end; ++v) lowest = std::min(lowest, *v);
        const std::vector<std::int16_t> empty(m_columns * m_rows, lowest);
        for (std::size_t level = 0; level < m_stack.levels.size(); ++level)
            if (m_stack.levels[level].first < 0)
                Place(empty.data(), m_volume + m_grid.first + static_cast<std::ptrdiff_t>(level) * m_grid.strides[2]);
    }

private:
    Status ReadSlice(int index, std::int16_t* values) const {
        const Slice& slice = m_stack.slices[static_cast<std::size_t>(index)];
        // The Frames object is made for this call alone, so threads don't share one.
        return DicomFile::Frames(*m_files[static_cast<std::size_t>(slice.file)]).Grey(slice.frame, values);
    }
    // The strides say how far apart neighbours along a row and along a column lie in the volume,
    // so one loop serves every orientation.
    void Place(const std::int16_t* values, std::int16_t* to) const {
        for (std::size_t y = 0; y < m_rows; ++y, to += m_grid.strides[1]) {
            std::int16_t* out = to;
            for (std::size_t x = 0; x < m_columns; ++x, out += m_grid.strides[0]) *out = *values++;
        }
    }

    // Held by reference: files, stack and grid must outlive the reader.
    const Files& m_files;
    const SliceStack& m_stack;
    const VolumeGrid& m_grid;
    std::int16_t* m_volume;
    std::size_t m_columns, m_rows;
};

/// The slice with the widest window gives it to all.
void ChooseWindow(const SliceStack& stack, StudyVolume& volume) {
    // Needs at least one slice. Among equally wide windows the first slice's is taken.
    const auto widest = std::max_element(stack.slices.begin(), stack.slices.end(), [](const Slice& a, const Slice& b) {
        return a.header->windowWidth < b.header->windowWidth;
    });
    volume.window = static_cast<int>(widest->header->windowWidth);
    volume.level = static_cast<int>(widest->header->windowCenter);
}

std::int16_t Lowest(const TMemoryStream& stream) {
    const auto* first = reinterpret_cast<const std::int16_t*>(stream.Memory());
    // The stream counts bytes, two to a sample, and must hold at least one sample.
    return *std::min_element(first, first + stream.count() / 2);
}

}  // namespace

std::vector<double> StudyVolume::Positions() const {
    const auto count = static_cast<std::size_t>(dims[2]);
    // All x come first, then all y, then all z. Three slices from z = 10 with a spacing of 0.5 put
    // 10, 10.5 and 11 at indices 6 to 8.
    std::vector<double> positions(3 * count);
    for (std::size_t i = 0; i < count; ++i) {
        positions[i] = origin[0];
        positions[count + i] = origin[1];
        positions[2 * count + i] = origin[2] + static_cast<double>(i) * spacing[2];
    }
    return positions;
}

Result<std::vector<TSliceManager>> FindSeries(const QStringList& paths, Job& job) {
    const Result<Files> files = OpenAll(paths, job);
    if (!files) return tl::unexpected(files.error());
    std::vector<TSliceManager> groups;
    std::vector<const ImageDicomData*> shapes;
    for (std::size_t i = 0; i < files->size(); ++i) {
        const ImageDicomData& header = (*files)[i]->header();
        // The place is the distance along the slice normal, so it works for tilted slices too.
        // Files that tell no place fall back on their index in the list.
        const double place = header.hasPosition ? Dot(header.origin, NormalOf(header))
                                                : header.sliceLocation.value_or(static_cast<double>(i));
        std::size_t group = 0;
        // AddPosition both tries and adds, so it is asked only once the shape fits. When it
        // refuses, the search goes on to the next group, and after the last one a new group is
        // begun.
        while (group < groups.size() &&
               !(SameShape(*shapes[group], header) && groups[group].AddPosition(static_cast<int>(i), place)))
            ++group;
        if (group < groups.size()) continue;
        groups.emplace_back().AddPosition(static_cast<int>(i), place);
        // Runs parallel to the groups, but only until they are sorted below.
        shapes.push_back(&header);
    }
    // Being stable, the sort leaves groups of equal size in the order in which they were found.
    std::stable_sort(groups.begin(), groups.end(), [](const TSliceManager& a, const TSliceManager& b) {
        return a.GetSliceCount() > b.GetSliceCount();
    });
    // Scouts beside a volume aren't worth a question.
    if (!groups.empty() && groups.front().GetSliceCount() > 1)
        groups.erase(std::find_if(groups.begin(), groups.end(), [](const auto& g) { return g.GetSliceCount() < 2; }),
                     groups.end());
    for (TSliceManager& group : groups) {
        // The group's files are indices into the paths. Of five slices the one at index 2 speaks
        // for the group.
        const int middle = group.files()[static_cast<std::size_t>(group.GetSliceCount() / 2)];
        const ImageDicomData& header = (*files)[static_cast<std::size_t>(middle)]->header();
        group.representative = paths[middle];
        group.thickness = header.sliceThicknessText;
        group.comment = header.imageComments;
    }
    return groups;
}

Result<StudyVolume> ReadSeries(const QStringList& paths, const SeriesOptions& options, Job& job) {
    if (paths.isEmpty()) return Fail(Failure::Kind::NotFound, "The series holds no images.");
    const Result<Files> files = OpenAll(paths, job);
    if (!files) return tl::unexpected(files.error());
    const Result<SliceStack> stack = SliceStack::Build(SlicesOf(*files), paths.size() > 1 ? options.maxSlices : 0);
    if (!stack) return tl::unexpected(stack.error());

    StudyVolume volume;
    // A copy, since the files and their headers are gone after the return.
    volume.header = *stack->slices.front().header;
    volume.warnings = stack->warnings;
    ChooseWindow(*stack, volume);
    const std::array<int, 3> counts = {volume.header.dimensions[0], volume.header.dimensions[1],
                                       static_cast<int>(stack->levels.size())};
    const std::optional<VolumeGrid> straight = VolumeGrid::Of(counts, stack->origin, stack->steps);
    // A stack at an angle is read as it is first.
    const VolumeGrid grid = straight ? *straight : *VolumeGrid::Of(counts, {}, {Vec{1, 0, 0}, {0, 1, 0}, {0, 0, 1}});
    TMemoryStream voxels;
    // Beginning with a 64-bit factor keeps the whole product in 64 bits: 1024 x 1024 x 1100
    // samples take 2,306,867,200 bytes, too many for a 32-bit int.
    if (Status sized = voxels.SetSize(std::int64_t{2} * counts[0] * counts[1] * counts[2]); !sized)
        return Fail(sized.error().kind,
                    "Error loading series - not enough memory! Please restart the Application and try again.");
    const LevelReader reader(*files, *stack, grid, reinterpret_cast<std::int16_t*>(voxels.Memory()));
    const auto readLevel = [&](std::size_t level) { return reader.Read(level); };
    if (Status read = ForEach(stack->levels.size(), readLevel, job); !read) return tl::unexpected(read.error());
    const bool hasHoles =
        std::any_of(stack->levels.begin(), stack->levels.end(), [](const auto& l) { return l.first < 0; });
    // Comes after the parallel reading and before any straightening, which works on the same
    // samples.
    if (hasHoles) reader.FillHoles();
    if (straight) {
        volume.voxels = std::move(voxels);
        volume.dims = grid.dims;
        volume.spacing = grid.spacing;
        volume.origin = grid.origin;
        return volume;
    }
    // Dimensions, spacing, origin and voxels are still unset on this path, so the volume itself is
    // passed in.
    if (Status turned = Straighten(voxels, counts, stack->origin, stack->steps, Lowest(voxels), volume, job); !turned)
        return tl::unexpected(turned.error());
    return volume;
}
