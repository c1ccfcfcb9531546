/*
 * Compares how long ReadSeries, VTK and ITK with GDCM take to read the same 400 slices. Series
 * writes the files once, at the first call of Get, and the three functions read them in their
 * timed loops. Each checks the number of slices afterwards, so that a reader that gave up early
 * can't pass for a fast one. Only the run of ReadSeries also reports by how much the memory peak
 * grew.
 */
#include <benchmark/benchmark.h>
#include <itkGDCMImageIO.h>
#include <itkImageSeriesReader.h>
#include <sys/resource.h>
#include <vtkDICOMImageReader.h>
#include <vtkImageData.h>
#include <vtkNew.h>

#include <QDir>
#include <QTemporaryDir>
#include <fstream>

#include "VexelOpen/study/SeriesReader.h"
#include "testing/phantom/dicom.h"

namespace {

/// A jaw in 400 slices of 512 x 512, and what it has to look like after reading.
class Series {
public:
    static const Series& Get() {
        // Made by the first call, which comes before a timed loop, and destroyed at the end of the
        // program together with its temporary folder.
        static const Series series;
        return series;
    }
    QString folder() const { return m_folder.path(); }
    const QStringList& files() const { return m_files; }

private:
    Series() {
        phantom::Volume volume;
        volume.grid.size = {512, 512, 400};
        volume.voxels.resize(std::size_t{512} * 512 * 400);
        std::uint32_t noise = 1;
        // The shift leaves the upper 12 bits, 0 to 4095, so voxels range from -1000 to 3095. The
        // first one is 1015568748 >> 20 = 968, less 1000, which gives -32. The fixed start value
        // makes the same volume in every run.
        for (std::int16_t& voxel : volume.voxels)
            voxel = static_cast<std::int16_t>(((noise = noise * 1664525u + 1013904223u) >> 20) - 1000);
        if (!phantom::WriteDicom(m_folder.path().toStdString(), volume)) std::abort();
        for (const QFileInfo& file : QDir(m_folder.path()).entryInfoList(QDir::Files, QDir::Name))
            m_files << file.absoluteFilePath();
    }
    QTemporaryDir m_folder;
    QStringList m_files;
};

long PeakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    // Linux counts ru_maxrss in kilobytes.
    return usage.ru_maxrss / 1024;
}

void ours(benchmark::State& state) {
    const Series& series = Series::Get();
    // The temporary stream closes at the end of this statement, so the number is written before
    // the first measurement.
    std::ofstream("/proc/self/clear_refs") << 5;  // the peak begins anew
    const long before = PeakMegabytes();
    for (auto _ : state) {
        const auto volume = ReadSeries(series.files());
        if (!volume || volume->dims[2] != 400) state.SkipWithError("not read");
    }
    // 512 x 512 x 400 voxels of two bytes are 209,715,200 bytes, or 200 MB, to compare the peak
    // with.
    state.counters["volumeMB"] = 200;
    state.counters["peakMB"] = static_cast<double>(PeakMegabytes() - before);
}

void vtk(benchmark::State& state) {
    const Series& series = Series::Get();
    for (auto _ : state) {
        // A new reader for each round, because a VTK reader whose settings haven't changed doesn't
        // read again on Update.
        const vtkNew<vtkDICOMImageReader> reader;
        reader->SetDirectoryName(series.folder().toUtf8().constData());
        reader->Update();
        if (reader->GetOutput()->GetDimensions()[2] != 400) state.SkipWithError("not read");
    }
}

void itk(benchmark::State& state) {
    using Image = ::itk::Image<short, 3>;
    std::vector<std::string> files;
    for (const QString& file : Series::Get().files()) files.push_back(file.toStdString());
    for (auto _ : state) {
        const auto reader = ::itk::ImageSeriesReader<Image>::New();
        // With the format set, ITK needn't look for a class that can read the files.
        reader->SetImageIO(::itk::GDCMImageIO::New());
        reader->SetFileNames(files);
        reader->Update();
        if (reader->GetOutput()->GetLargestPossibleRegion().GetSize()[2] != 400) state.SkipWithError("not read");
    }
}

const auto* o =
    benchmark::RegisterBenchmark("read 400 slices/ours", ours) -> Unit(benchmark::kMillisecond) -> UseRealTime();
const auto* v =
    benchmark::RegisterBenchmark("read 400 slices/vtk", vtk) -> Unit(benchmark::kMillisecond) -> UseRealTime();
const auto* i =
    benchmark::RegisterBenchmark("read 400 slices/itk", itk) -> Unit(benchmark::kMillisecond) -> UseRealTime();

}  // namespace
