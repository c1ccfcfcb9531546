#pragma once

#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkSmartPointer.h>

#include <QTimer>
#include <functional>

/// Copies a volume piece by piece between the window's events, so that the mouse never waits for it. Stop it when the
/// voxels change: the copy would be a mixture.
class QuietCopy {
public:
    using Done = std::function<void(const vtkSmartPointer<vtkImageData>& copy)>;

    QuietCopy();
    /// Ends the copy that runs; nobody gets that one.
    void Start(vtkImageData* volume, Done done);
    void Stop();

private:
    void CopyNext();

    QTimer m_next;
    vtkNew<vtkImageData> m_source;  ///< holds the voxels, also when the volume gets others
    vtkSmartPointer<vtkImageData> m_copy;
    int m_slice = 0;
    Done m_done;
};
