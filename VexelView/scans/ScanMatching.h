#pragma once

#include <vtkSmartPointer.h>

#include <QPointer>
#include <optional>

#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/DoubleScan.h"
#include "VexelView/scans/ScanFit.h"

class PlacedScan;
class ScanView;
class TMainForm;
class xMarkerVTK;
class vtkCamera;
class xViewWidgetBase;

/// A surface on its way into the CT, or onto a scan that is there. The plan changes only when the place is applied;
/// until then the scan is shown where it would lie.
class ScanMatching {
public:
    struct Scan {
        /// An object of the plan that gets another place.
        static Scan Of(TSurface& object);

        planmesh::Centred Surface;
        ItemPose Pose;  ///< where it lies so far
        QString Name;
        QPointer<TSurface> Known = nullptr;            ///< the object of the plan that is matched again
        QPointer<TSurface> Replaces = nullptr;         ///< goes when the scan comes
        std::vector<ml::matching::Spot> Markers = {};  ///< of a prosthesis, in its mesh's millimetres
        QString Cam5File = {};                         ///< the job description that came with its file
        QPointer<TSurface> Onto = nullptr;  ///< the object of the plan that it is matched to; without, the CT
        std::vector<Scan> With = {};        ///< lie beside it in its files, and go where it goes
        std::vector<Scan> After = {};       ///< are matched next
    };
    enum class Side { Ct, Scan };

    /// `changed` hears of every new or removed marker.
    ScanMatching(TMainForm& form, Scan scan, double diameter, std::function<void()> changed);
    ~ScanMatching();
    ScanMatching(const ScanMatching&) = delete;

    const Scan& What() const { return m_scan; }
    /// Another object, or the CT. The markers on the one before go, and the place that was found on it.
    void SetOnto(TSurface* target);
    int MarkerCount(Side side) const { return int(side == Side::Ct ? m_ct.size() : m_own.size()); }
    void DeleteLastMarker(Side side);
    /// Of both sides.
    void DeleteLastMarker();
    /// Of the surface around each marker that the best fit compares.
    void SetMatchingDiameter(double mm);

    /// By the marked points. After a failure the scan lies where it lay.
    Result<scanfit::Fit> RegisterSTL();
    /// By the surfaces around them, from where the scan lies.
    Result<scanfit::Fit> RegisterSTLBestFit();
    /// Without any marks, wherever the scan lies. The user can cancel it.
    Result<scanfit::Fit> RegisterSTLAutomatic();
    bool IsPlaced() const { return m_placed; }
    /// An object of the plan may lie well enough to begin with.
    bool CanFitSurfaces() const { return m_placed || m_scan.Known; }

    /// How far the scan lies from the other one, as colours in its own view. `closed`: the user did so there.
    void ShowError(bool on, std::function<void()> closed = {});

    /// Why the scan may be another patient's, or lies beside its teeth; empty when the CT shows the same teeth there.
    /// Marks alone don't tell, so this looks at the surface.
    QString FindDoubt() const;
    void Apply();

    /// Puts a scan into the plan, or moves the object that is there, as a step that can be undone.
    static void PutIntoPlan(TMainForm& form, const Scan& scan);
    /// Where a surface belongs that was scanned together with one of the plan.
    static ItemPose LikeThat(const TSurface& reference, const MmPoint& middle);

private:
    void AddCtMarker(int x, int y, xViewWidgetBase* view);
    void AddScanMarker(const ml::vec3d& mm);
    Result<scanfit::Fit> Show(const Result<scanfit::Fit>& fit);
    void ShowTarget();
    void LookAtTarget();
    scanfit::Matrix Place() const;

    TMainForm& m_form;
    Scan m_scan;
    double m_diameter;
    std::function<void()> m_changed;
    std::vector<ml::vec3d> m_own;  ///< markers on the scan, in its mesh's millimetres
    std::vector<QPointer<xMarkerVTK>> m_ct;
    std::vector<Side> m_order;  ///< in which the markers of both sides were set
    QPointer<PlacedScan> m_shown;
    std::unique_ptr<ScanView> m_view;
    vtkSmartPointer<vtkCamera> m_before;  ///< how the user looked at the CT
    bool m_placed = false, m_wasModified;
};
