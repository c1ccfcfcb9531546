/*
 * Works out the text that a marking starts with, and puts it into the text tool.
 */
#include "VexelView/cad/workflows/FirstText.h"

#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/study/ReadableName.h"

QString FirstText(const TMainForm& form) {
    const QString patient = ReadableName(form.DicomPatientName);
    return patient.isEmpty() ? form.ProjectName() : patient;
}

// The tool's first parameters must exist and be an xVolumeAddTextParams, as neither is checked
// here.
void TypeFirstText(xVolumeAddTextWidget& tool, const TMainForm& form) {
    static_cast<xVolumeAddTextParams*>(tool.GetParams().front().mParams)->SetTextTextEmit(FirstText(form), true);
}
