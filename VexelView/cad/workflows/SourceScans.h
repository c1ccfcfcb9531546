#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class QComboBox;
class TSurface;
class TMainForm;
class xDocument;
class xMeshLabel;
class xReconstructionBase;
class xVisualObject;
struct SetupDesign;

/// The surfaces that a reconstruction can begin with: those of the plan, and those of the CAD project that belong to no
/// workflow. Lists hold their numbers, and -1 for none.
class SourceScans {
public:
    enum Kind { LowerJaw, UpperJaw, Waxup, UpperWaxup, LowerMarker, UpperMarker, LowerDenture, UpperDenture };
    static TCADObjectType TypeOf(Kind kind);

    SourceScans(TMainForm& form, xDocument& document);
    /// Adds those that aren't known yet, and tells how many.
    int Find();
    /// Those of that kind first. What was chosen stays; a new list has the first one that fits. `designs`: the scans of
    /// designs are offered, too, before others.
    void Fill(QComboBox& list, Kind kind, bool designs = false) const;
    /// Of the last ones that were found the one of that kind; without one, the last.
    int FindLast(int count, Kind kind) const;
    bool IsOf(int scan, Kind kind) const { return scan >= 0 && m_scans[scan].kind == kind; }
    /// Whether it clearly shows the other jaw than that one.
    bool IsOtherJaw(int scan, Kind jaw) const { return IsOf(scan, jaw == LowerJaw ? UpperJaw : LowerJaw); }
    /// Whether there is one of that kind among others than these.
    bool HasOther(Kind kind, const std::vector<int>& than) const;

    /// Where it lies in the patient; null for none.
    MeshPtr GetMesh(int scan);
    /// Whether a design has it, also without the scraps beside the jaw.
    bool IsIn(int scan, xPolyData& design);
    /// To make crowns of it.
    MeshPtr GetWaxup(int scan);
    /// To be shown; null for none.
    const xVisualObject* GetLook(int scan, Kind kind);
    /// Those that it was designed for; empty for a scan that is no design's.
    std::map<int, Tooth> GetTeeth(int scan) const { return scan < 0 ? std::map<int, Tooth>() : m_scans[scan].teeth; }
    bool HasBar(int scan) const { return scan >= 0 && m_scans[scan].hasBar; }
    /// The plan's surface that it is, or those that it was copied from.
    std::vector<TSurface*> GetOriginals(int scan);
    /// Whose it is; null for most.
    const xReconstructionBase* GetDesign(int scan) const { return scan < 0 ? nullptr : m_scans[scan].design; }

private:
    struct Scan {
        QString name;
        std::optional<Kind> kind;  ///< as far as it can be told
        const void* source;        ///< the object that it is
        TSurface* object = nullptr;
        const xMeshLabel* label = nullptr;
        MeshPtr mesh = {};
        std::shared_ptr<xVisualObject> look = {};
        std::map<int, Tooth> teeth = {};  ///< of a design
        std::shared_ptr<const SetupDesign> waxup = {};
        bool hasBar = false;
        bool areBodies = false;  ///< scan bodies of a jaw, which may stand for a scan of them
        const xReconstructionBase* design = nullptr;
    };
    static std::optional<Kind> KindOf(const xMeshLabel& label);
    void FindDesigns();
    void FindBars();
    void FindScanBodies();
    void DropPieces();
    int Last() const { return static_cast<int>(m_scans.size()) - 1; }

    TMainForm& m_form;
    xDocument& m_document;
    std::vector<Scan> m_scans;
};
