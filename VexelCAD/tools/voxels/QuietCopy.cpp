/*
 * Copies a volume slice by slice from a timer and hands the finished copy to a callback. Start
 * sets up source, target and callback, CopyNext moves m_slice on until the last slice, and Stop
 * clears it all.
 */
#include "VexelCAD/tools/voxels/QuietCopy.h"

#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/CopySubVolume.h"

QuietCopy::QuietCopy() {
    m_next.callOnTimeout([this] { CopyNext(); });
}

void QuietCopy::Start(vtkImageData* volume, Done done) {
    m_source->ShallowCopy(volume);
    m_copy = vtkSmartPointer<vtkImageData>::New();
    xVolumeLibrary::AllocateImageData(m_source, m_copy);
    m_slice = 0;
    m_done = std::move(done);
    m_next.start(0);
}

void QuietCopy::Stop() {
    m_next.stop();
    m_source->Initialize();
    m_copy = nullptr;
    m_done = nullptr;
}

void QuietCopy::CopyNext() {
    constexpr long Piece = 8 << 20;  // bytes: a few ms
    const int* const size = m_source->GetDimensions();
    const long slice = 1L * size[0] * size[1] * m_source->GetScalarSize() * m_source->GetNumberOfScalarComponents();
    // At least one slice, so the copy always gets on. Slices of 512 x 512 with 2 bytes each take
    // 524288 bytes, which gives 16 + 1 = 17 at a time.
    const int count = std::min(static_cast<int>(Piece / std::max(slice, 1L)) + 1, size[2] - m_slice);
    if (count > 0)
        xVolumeLibrary::CopySubVolume(m_source, m_copy, {{0, 0, m_slice}, {0, 0, m_slice}, {size[0], size[1], count}});
    m_slice += count;
    if (m_slice < size[2]) return;
    // Taken out before Stop clears the members. The callback comes last, so it may call Start
    // again.
    const auto copy = m_copy;
    const Done done = std::move(m_done);
    Stop();
    done(copy);
}
