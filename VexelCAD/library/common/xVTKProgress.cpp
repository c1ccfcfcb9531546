/*
 * Runs a VTK filter within Execute and passes its progress events on as whole percent, rounded
 * down, so that 0.999 becomes 99.
 */
#include "VexelCAD/library/common/xVTKProgress.h"

#include <vtkAlgorithm.h>
#include <vtkCallbackCommand.h>

xVTKProgress::xVTKProgress(vtkAlgorithm* algorithm) : m_algorithm(algorithm) {
    const auto command = vtkSmartPointer<vtkCallbackCommand>::New();
    command->SetClientData(this);
    command->SetCallback([](vtkObject* caller, unsigned long, void* self, void*) {
        const double progress = static_cast<vtkAlgorithm*>(caller)->GetProgress();
        static_cast<xVTKProgress*>(self)->NotifyProgressUpdate(static_cast<int>(progress * 100));
    });
    m_command = command;
    m_tag = algorithm->AddObserver(vtkCommand::ProgressEvent, command);
}

xVTKProgress::~xVTKProgress() {
    // The callback holds a bare pointer to this object and the filter lives on, so the observer
    // must be gone before the object is.
    m_algorithm->RemoveObserver(m_tag);
}

void xVTKProgress::Execute() {
    m_algorithm->Update();
}
void xVTKProgress::Abort() {
    m_algorithm->SetAbortExecute(1);
}
