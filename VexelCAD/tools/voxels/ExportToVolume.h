#pragma once

#include <vtkSmartPointer.h>

#include <vector>

class QWidget;
class vtkImageData;
class xVolumeLabel;

/// What other programs get of a volume: ones where it is and zeros elsewhere, on the voxels of the CT. Without a CT it
/// is a copy of the volume.
vtkSmartPointer<vtkImageData> MakeMask(const xVolumeLabel& label, vtkImageData* ct);

/// Asks for a file and writes the volumes, several into files of their own. Tells what couldn't be written.
void ExportToVolume(const std::vector<xVolumeLabel*>& labels, QWidget* parent);
