#pragma once

#include <vtkSmartPointer.h>

#include "foundation/jobs/xProgress.h"

class vtkAlgorithm;
class vtkCommand;

/// Runs a filter as a job that shows its progress and can be stopped. The filter must outlive it.
class xVTKProgress : public xProgress {
public:
    explicit xVTKProgress(vtkAlgorithm* algorithm);
    ~xVTKProgress() override;

    void Execute() override;
    void Abort() override;

private:
    vtkAlgorithm* m_algorithm;
    vtkSmartPointer<vtkCommand> m_command;
    unsigned long m_tag;
};
