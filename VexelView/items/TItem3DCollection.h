#pragma once

#include <map>
#include <set>

#include "VexelView/items/IxBoneDensity.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/items/TToothMarker.h"
#include "VexelView/scene/TObject3DCollection.h"

class ViewHost;
class xInfoOverlayManager;

/// The plan: implants, pins, nerves and meshes, besides the curves that other modules register. It names new items and
/// watches that nothing comes too close.
class TItem3DCollection : public TObject3DCollection {
    Q_OBJECT

public:
    /// What SetMode starts.
    enum Mode { NoMode = 0, DrawCPR = 5, DrawNerve = 6, MarkTeeth = 11 };

    explicit TItem3DCollection(ViewHost& host);
    ~TItem3DCollection() override;

    // New items. `startDraw` makes one the current item, to be placed by what comes next.
    using PartInfos = std::map<TObjectType, TAbutmentInfo>;
    /// An implant of the catalogue, with the parts that come with it. It has no place yet: see TPin::InitVtkHandle and
    /// TImplant::CreateImplantAt3DPoint.
    TImplant* AddImplant(const TImplantInfo& implant, const PartInfos& parts = {});
    /// Exchanges the catalogue entry; the platform stays in place, up to a change of the connector's height.
    void UpdateImplantInfo(TImplant& implant, const TImplantInfo& info, const PartInfos& parts = {});
    /// Stands a new implant on a point of the ridge, along the main direction.
    TImplant* AddImplantAtPoint(const VolumePoint& platform);
    /// Exchanges an implant for the next longer or shorter one of its line, if there is one. Set by whoever knows the
    /// catalogue.
    std::function<void(TImplant& implant, bool longer)> ResizeImplant;
    /// Gives a scan another place. Set by whoever matches them.
    std::function<void(TSurface& scan)> MatchObject;
    /// Set by whoever reads the volume.
    std::unique_ptr<IxBoneDensity> Bone;
    TSurface* AddSurface(const QString& name, ItemMeshPtr mesh, const ItemPose& pose);
    TPin* AddPin(const TPinInfo& pin, bool startDraw = true);
    TPin* UpdatePinInfo(TPin* pin, const TPinInfo& info);  ///< a new pin in the old one's place
    TNerve* AddNerve();
    TNerve* GetCurrentNerve() const;
    TNerve* DetectCurrentNerve() const;  ///< the one that is being edited, right before left

    /// Marks a tooth's place. A marker that the tooth has moves there.
    TToothMarker* AddToothMarker(const VolumePoint& position, const QString& tooth);
    TToothMarker* GetToothMarker(const QString& tooth) const;

    void SetMode(int mode) override;
    void ClearMode() override;
    bool DeleteItemIndex(int index, bool force = false) override;
    /// Brings the plan to what a companion document says: which items there are, and where implants, pins and nerves
    /// stand. Without a list of items it is refused.
    Status LoadFromMinimalXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

    /// Scans and other meshes that the user moves as one, by handles in the views. Whatever else the mouse is given to
    /// do ends it.
    void AddToSelection(TItem3D& item);
    void RemoveFromSelection(const TItem3D& item);
    bool IsInSelection(const TObject3D* item) const { return m_together.contains(item); }
    QList<TObject3D*> GetTogether() const;
    void ClearFromSelection() { m_together.clear(); }  ///< for the tool that ends

    /// What panels beside the implants tell, by xInfoOverlayManager::Mode.
    void SetInteractive3DToolMode(int mode);
    xInfoOverlayManager& InfoOverlay() const { return *m_overlay; }

    /// The plan starts afresh for the other jaw: only the scans stay, and the antagonist becomes the anatomy.
    void CreateOpossiteObjectSetup();
    /// Renames what is named by its tooth, from the numbers of the quadrants to the American ones or back.
    void ConvertToothNames(bool toUS);

    // Conflicts.
    enum class Check { Ordinary, Silent, Afresh };
    /// Colours what comes too close. Conflicts that weren't reported yet are, in one warning, which is taken back when
    /// none is left. `moved`: the item that changed, null for the whole plan.
    void CheckForImplantCollisions(const TPin* moved = nullptr, bool redraw = true, Check check = Check::Ordinary);
    void CheckConflicts() override { CheckForImplantCollisions(nullptr, false); }
    /// The same for the plan of a window. PlanStep does so by itself.
    static void CheckPlan(PlannerHost& host);
    void ResetCollisionReported() { m_reported.clear(); }
    /// The scan or prosthesis that sleeves mustn't cut.
    TSurface* FindSleeveIntersectionObject() const;
    /// The implants and pins that are shown but have no sleeve, an unassigned one, or one whose sizes aren't known. No
    /// guide can be made for them.
    std::vector<TPin*> WithoutSleeve() const;
    bool CheckIfSleevesAreAssigned() const { return WithoutSleeve().empty(); }
    bool CheckIfSleevesAreManuallyChanged() const;
    /// False in a lower jaw whose nerve isn't traced on that side, or not beside the item.
    KnownCanal FindKnownCanal(const TPin& pin) const;
    /// The nerves that reach into the other side of the jaw, each with what is wrong.
    QStringList FindMisplacedNerves() const;

    // The direction by which implants are judged: that of the main implant, or straight out of the jaw.
    VolumeVector GetMainImplantDirection() const;
    void SetMainImplantDirection(TImplant* implant);
    double GetMainImplantAngleDiff(const TImplant& implant) const;  ///< radians, 0 to a right angle
    double DegDiff = 15;                                            ///< what still counts as parallel

    /// The selected implant (1) or pin (2) nearest to a point; 0 when none is selected.
    int GetClosestImplant(const VolumePoint& point, VolumePoint& origin, VolumeVector& up) const;

private:
    /// The items of a class that aren't deleted.
    template <class T>
    std::vector<T*> Live() const {
        std::vector<T*> found;
        for (TObject3D* const item : AllItems()) {
            T* const wanted = dynamic_cast<T*>(item);
            if (wanted && !wanted->IsDeleted()) found.push_back(wanted);
        }
        return found;
    }
    template <class T>
    T* Append(const char* name, int& counter, bool startDraw = true);

    ViewHost& m_views;
    std::unique_ptr<xInfoOverlayManager> m_overlay;
    int m_implants = 0, m_pins = 0, m_nerves = 0;
    TImplant* m_main = nullptr;
    std::set<const TObject3D*> m_together;
    /// Two items that are too close; one beside null for what concerns it alone, beside itself when it is outside.
    using Conflicts = std::set<std::pair<const TObject3D*, const TObject3D*>>;
    Conflicts m_reported, m_shown;  ///< all that was ever said, and what the warning on the screen tells
    QStringList m_others;           ///< and of designs that are outdated, and nerves on the wrong side
};

/// Makes implants, pins and nerves, their tools and their collisions available in a planning window.
void RegisterItems(ViewHost& host);
