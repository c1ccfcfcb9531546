#pragma once

#include <QObject>
#include <functional>
#include <memory>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scans/ScanFit.h"
#include "VexelView/views/ViewHost.h"

class ErrorColors;
class PlacedScan;
class TMainForm;
class TPresenterWindow3D;

/// The scan alone in a view of its own, beside the CT. It lies there as its file has it, and the user marks points on
/// it.
class ScanView : public QObject, public ViewHost {
    Q_OBJECT

public:
    ScanView(TMainForm& form, ItemMeshPtr mesh, const QColor& color);
    ~ScanView() override;

    /// A click met the scan there, in the mesh's millimetres.
    std::function<void(const ml::vec3d& mm)> Marked;
    void Mark(const ml::vec3d& mm, int number, double radius);
    void RemoveLastMarker();
    void SetRadius(double radius);
    /// Colours the scan by its distances from another one, until HideError or until the user closes the legend.
    void ShowError(const scanfit::Matrix& place, const ItemMesh& other, std::function<void()> closed);
    void HideError();
    TPresenterWindow3D& Window() { return *m_window; }

    TRawData* Volume() const override;
    TObject3DCollection* Items3D() const override { return m_items.get(); }
    void Draw() override;
    void SetIsSceneChanged() override;
    bool IsPointMatchingMode() const override { return true; }
    void AddMarker(int x, int y, xViewWidgetBase* view) override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Place();

    TMainForm& m_form;
    std::unique_ptr<TObject3DCollection> m_items;
    PlacedScan* m_scan = nullptr;  // the first of them; markers follow
    std::unique_ptr<TPresenterWindow3D> m_window;
    std::unique_ptr<ErrorColors> m_error;
};
