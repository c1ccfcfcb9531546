#pragma once

#include <memory>

class QWidget;
class TControl3DCollection;
class TObject3DCollection;
class TPresenterWindow2D;
class ViewHost;

/// The window's seam to the modules right below it. Each function makes what a module brings, or the plain thing while
/// that module isn't there.
namespace modules {

/// Implants, pins, nerves, curves and meshes.
std::unique_ptr<TObject3DCollection> MakeItems3D(ViewHost& host);
/// Measurements and annotations.
std::unique_ptr<TObject3DCollection> MakeItems2D(ViewHost& host);
TPresenterWindow2D* MakePanoramaWindow(ViewHost& host, QWidget* parent);
/// Kinds of plan objects, tools, and controls that come on top of the standard ones.
void Register(ViewHost& host, TObject3DCollection& items, TControl3DCollection& controls);

}  // namespace modules
