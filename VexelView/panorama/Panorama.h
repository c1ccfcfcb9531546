#pragma once

#include <QString>

#include <vector>

#include "VexelView/core/Coordinates.h"
#include "foundation/Result.h"

class TCPRCurve;
class TControl3DCollection;
class TObject3DCollection;
class ViewHost;

/// Makes panoramic curves, their tool and the dental control available in a planning window. Comes before
/// TControl3DCollection::AddStandardControls.
void RegisterPanorama(ViewHost& host, TObject3DCollection& items, TControl3DCollection& controls);

/// The panoramic curve in use: the first one that is shown. Hosts answer GetCurrentCPR with it.
TCPRCurve* FindCurrentCPR(const TObject3DCollection& items);
/// Shows this curve's panorama and hides all other curves. Null hides them all.
void SelectCPR(ViewHost& host, TCPRCurve* curve);

/// Which of the images' axes lead to the patient's left (or right) and back, as far as an arch tells: he may lie on his
/// side. Curves along one side of a jaw don't tell; then the images lie as usual.
struct ArchAxes {
    int Left = 0, Back = 1;
    double ToBack = 1;  ///< -1: against that axis
    double BackOf(const VolumePoint& point) const { return ToBack * point.v[Back]; }
};
ArchAxes AxesOf(const std::vector<VolumePoint>& arch);

/// The samples on both sides of an arch that lie `behind` its front; the midline runs between them.
std::pair<std::size_t, std::size_t> AroundMidline(const std::vector<VolumePoint>& arch, double behind);

/// Adds a panoramic curve and makes it the one in use. "Mandible_CPR" and "Maxilla_CPR" tell its jaw, "Custom" makes
/// a free curve.
TCPRCurve* AddCprCurve(ViewHost& host, const QString& name);
/// The mouse draws and edits the curve in use. False when there is none.
bool StartCPRDrawing(ViewHost& host);
/// Ends that. False without a curve: then the window returns to its 3-D layout.
bool FinishCPRCurve(ViewHost& host);

/// Shapes of curves as files, for the next patient.
Status SaveCPRShapeData(const TCPRCurve& curve, const QString& path);
/// Gives the curve a saved shape, around `origin` of its plane. A failure leaves it as it is.
Status LoadCPRShapeData(TCPRCurve& curve, const QString& path);
