#pragma once

#include "VexelCAD/document/IxChildObjects.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "VexelCAD/reconstructions/engine/Workflow.h"

class FreeObjects;
class xMeshLabel;

/// A workflow at work in the document. It stands at a step, and the document holds what it made. It notifies its
/// observers (callbacks without arguments) whenever it has changed, also through undo. For the GUI thread.
///
/// Next, Back, undo and redo are one exchange of what differs between two designs, so none of them needs code in a
/// workflow, and after a failure or a cancel nothing has changed.
class xReconstruction : public xReconstructionBase, public xLambdaObserver, public IxChildObjects {
public:
    using Designs = WorkflowTable::Designs;
    using AnyAct = WorkflowTable::AnyAct;

    /// Shows the questions of acts (Design::Confirm). Without it, or when it says no, they end what was begun.
    static std::function<bool(const QString&)> Ask;

    /// For project readers. The table outlives it.
    explicit xReconstruction(const WorkflowTable& table);
    ~xReconstruction() override;
    /// Puts a new one to work, with one design, or the mandible's and the maxilla's, at the step that the first tells.
    void Begin(const Designs& start);

    const WorkflowTable& GetTable() const { return m_table; }
    /// Itself, or the guest that stands in for its step. Panels work on this one.
    xReconstruction& GetCurrent();
    const xReconstruction& GetCurrent() const { return Guest() ? Guest()->GetCurrent() : *this; }
    QString Title() const;
    QString Panel() const;
    /// The open ways on by their choices; none at the end.
    std::map<int, QString> Ways() const;
    /// Whether there is something finished here.
    bool MayEnd() const;
    /// What Back took away comes back where nothing before it has changed. What was made by hand and has to go is asked
    /// about.
    Status WizardNext(int choice);
    /// Leads on to that step by the ways that Back has come, or to where something is missing that only the user can
    /// give.
    Status WizardReturn(int step);
    bool CanWizardBack() const;
    /// The way here led through that step, so that Back gets to it.
    bool HasPassed(int step) const;
    /// Takes back what the way here did, and what the step made since. What else the user changed stays.
    bool WizardBack();
    /// Back leads to a hub, without what was done since.
    bool BackDiscards() const;
    /// The panel has the ways on.
    bool IsAtHub() const { return !Guest() && Here().hub; }
    /// Shows the step's objects and hides all others.
    void WizardShow() const;

    /// By the user, who can take it back.
    void Rename(const QString& name);

    /// Objects of the user, such as the patient's face, that are to be seen in all steps until he hides them. They
    /// don't belong to the workflow.
    void SetCompanions(const std::vector<int>& objects);
    std::vector<xVisualObject*> GetCompanions() const;

    /// The one that the user works on, or 0. It stays from step to step. Observers hear of a change (now, before).
    int GetActiveTooth() const { return m_activeTooth; }
    void SetActiveTooth(int tooth, bool withSettings = false);
    /// The user clicked this object: its tooth becomes the active one, if it has one.
    void PickActiveTooth(const xVisualObject& object, bool withSettings = false);
    /// The settings of the tooth before are to go on with the active one.
    bool CopyFromPreviousActiveTooth() const { return m_copiesSettings; }

    /// The virtual articulator that its jaws stand in; null when none was chosen.
    std::shared_ptr<const xArticulatorLibrary> GetArticulator() const;
    /// Its parts become objects where they stand, which no step shows. Null takes it away. One entry of undo.
    Status SetArticulator(std::shared_ptr<const xArticulatorLibrary> articulator, const QString& what);
    /// The same one, set in another way. No entry of undo.
    void KeepArticulator(std::shared_ptr<const xArticulatorLibrary> articulator);
    /// Null for one without a mesh.
    xMeshLabel* GetArticulatorPart(std::size_t part) const;
    std::vector<ArticulatorLandmark> GetLandmarks() const;
    Status SetLandmarks(const std::vector<ArticulatorLandmark>& landmarks, const QString& what);
    /// Movements of the patient's own jaw, and what their recorder followed; null: there are none. They stand in for an
    /// articulator: setting one takes the other away.
    std::shared_ptr<const xMovementMarkerLibrary> GetMovementMarker() const;
    std::shared_ptr<const xMovements> GetMovements() const;
    Status SetMovements(std::shared_ptr<const xMovementMarkerLibrary> marker,
                        std::shared_ptr<const xMovements> movements, const QString& what);
    /// The same ones, with more that was found out about them. No entry of undo.
    void KeepMovements(std::shared_ptr<const xMovements> movements);
    /// The marker as an object, which no step shows: it counts as matched once the user has brought it to where it was.
    xMeshLabel* GetMovementMarkerLabel() const;
    /// Over what is made for a jaw: where the other one comes to while it moves. No step shows it.
    static constexpr Role SweptSurface{"SweptSurfaceId", TCADObjectType::Generic, "Swept Surface"};

    /// What is to be seen of single teeth: an object for each, and which teeth it stands for.
    struct ToothObject {
        int tooth;
        QString place;
        xMeshLabel* object;
    };
    std::vector<ToothObject> GetToothObjects() const;

    /// An object that the user edits with all tools in place of the step, until the step changes. Below 0: none.
    void SetMeshLabelEdit(int id) { m_edited = id; }
    xVisualObject* GetMeshLabelEdit() const;

    /// Within a step: values and all that is computed from them, as one entry of undo.
    Status Change(const QString& what, const std::vector<AnyAct>& acts);
    /// As it is now, a design for each jaw. The meshes belong to the document: read them only.
    Designs Take() const;
    /// The object, to select or show it; null when there is none.
    xMeshLabel* Find(const Part& part, int jaw = -1) const;
    /// What its step shows.
    std::vector<xVisualObject*> GetStepObjects() const;
    /// Those of the step on which nothing else is built yet, so that the user may change them by any tool.
    std::vector<xVisualObject*> GetFreeformObjects() const;
    /// What tools made of objects with that role.
    std::vector<xMeshLabel*> GetChildObjects(const Role& role, int jaw = -1) const;

    bool ContainsObject(int objectId) const override;
    void AddChildObjectId(int parentId, int childId) override;
    bool IsChildObject(int objectId) const override;
    /// By their roles, `withImported` also those that it only uses.
    std::vector<xObjectsSubGroup> GetReconstructionObjects(bool withImported) const override;
    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;
    void OnReadFinished(xLoadProject* project) override;
    std::vector<QDomElement> GetUnknownElements() const override { return m_unknown; }

private:
    struct Jaw {
        std::shared_ptr<Design> values;  ///< without meshes: those are in the document, under these numbers
        std::map<Part, int> ids;         ///< children under their parents' roles and below 0: no act sees them
        /// Its own objects, then those that it uses.
        std::array<const std::map<Part, int>*, 2> Numbers() const { return {&ids, &values->used}; }
    };
    /// What two designs of a jaw differ in. Exchanging it with the present is its own reverse.
    struct Difference {
        std::shared_ptr<Design> values;
        std::set<std::size_t> changed;  ///< only these fields of the values count
        std::optional<std::map<Part, int>> used;
        std::map<Part, std::shared_ptr<xMeshLabel>> objects;  ///< null: there is none
    };
    using Differences = std::vector<Difference>;
    /// Where a surface has which points.
    using Places = std::map<std::array<int, 3>, std::size_t>;
    /// What a jaw had, to tell whether it has changed.
    struct Print {
        std::shared_ptr<Design> values;  ///< null: not known
        std::map<Part, std::size_t> meshes;
        std::map<Part, Places> scans;  ///< and all else that belongs to no tooth
    };
    using Prints = std::vector<Print>;
    /// What Back took away, and how Next gets it back.
    struct Ahead {
        int choice, to;
        Differences forth;
        Prints made;    ///< by the way there, before the user's hand
        Prints before;  ///< of the step that it leads on from
        QString teeth;  ///< the library that crowns came from
        std::vector<Ahead> further;
        std::unique_ptr<xReconstruction> guest;
    };
    struct Stage {
        int step;
        Differences back;
        std::shared_ptr<FreeObjects> objects = {};  ///< as they were in a hub; null since the project was loaded
        int choice = -1;                            ///< of the way that was taken; below 0: not known
        Prints made = {};
        std::vector<Ahead> others = {};  ///< where other ways had led
    };
    class Undo;
    class NameUndo;

    static bool IsOpen(const WorkflowTable::Way& way, const Designs& designs);
    static Status Run(const QString& title, Designs& designs, const std::vector<AnyAct>& acts);
    /// What the acts make of the designs, which stay as they are. `prepare`: before that.
    Result<Designs> Apply(const QString& title, const Designs& before, const std::vector<AnyAct>& acts,
                          const std::function<void(const Designs&)>& prepare = {}) const;
    Differences Compare(const Designs& before, const Designs& after) const;
    Prints PrintOf(const Designs& designs) const;
    /// Only of what acts have made.
    Prints PrintOf(const Designs& before, const Designs& after) const;
    void RememberComputed(const Prints& made);
    bool IsSame(const Ahead& ahead, const Prints& now) const;
    std::optional<Ahead> TakeAhead(const WorkflowTable::Way& way);
    void Return(Ahead ahead);
    std::set<int> FindUnchanged(const Print& then, const Print& now, const Design& design) const;
    void Remember(const Ahead& ahead, const Prints& now, const Designs& designs) const;
    bool IsHandwork(const Ahead& ahead, std::size_t jaw, const Part& part) const;
    bool HasHandwork(const Ahead& ahead, std::size_t jaw, int tooth) const;
    QStringList KeepHandwork(const Ahead& ahead, const std::vector<std::set<int>>& unchanged,
                             const std::vector<Past>& left, const Designs& after) const;
    struct Others;
    Others TakeValues(const Difference& forth, const Print& made, Design& design) const;
    void Sleep();
    void Wake();
    void Exchange(Differences& differences);
    static std::shared_ptr<xMeshLabel> Share(int id);
    std::shared_ptr<xMeshLabel> Make(const Part& part, xPolyData& mesh, const Design& design) const;
    void Arrive(int step);
    bool LeadsBack(int step) const { return !m_road.empty() && m_road.back().step == step && At(step).hub; }
    void ReturnToHub();
    void LeaveToProject(const std::set<Role>& roles);
    static constexpr Role ArticulatorPart{"ArticulatorPartLabelId", TCADObjectType{196}, "Articulator"};
    static constexpr int FirstArticulatorPart = 100;  ///< no tooth has such numbers
    static constexpr Role MovementMarker{"MovementMarkerLabelId", TCADObjectType{142}, "Movement Marker"};
    QString PlaceOf(const Part& part, const Design& design) const;
    ml::vec3d UndercutDirection(const Part& part, xPolyData& mesh, const Design& design) const;
    void Look(xMeshLabel& object, const Part& part) const;
    const WorkflowTable::Step& At(int step) const;
    const WorkflowTable::Step& Here() const { return At(m_wizardStep); }
    xReconstruction* Guest() const;
    void DismissGuest();
    void DeleteObjects();
    static void TakeWithTeeth(Jaw& jaw, const std::map<int, Tooth>& before, Difference& difference);

    void WriteJaw(QDomDocument& document, QDomElement& element, const Jaw& jaw, xSaveProject* project) const;
    bool ReadJaw(const QDomElement& child, Jaw& jaw, xLoadProject* project) const;
    static void SortNumbers(Jaw& jaw);
    void WriteRoad(QDomDocument& document, QDomElement& element, xSaveProject* project) const;
    void ReadRoad(const QDomElement& element, xLoadProject* project);

    const WorkflowTable& m_table;
    const std::set<Role> m_roles;
    std::vector<Jaw> m_jaws;
    std::vector<Stage> m_road;                                 ///< leads back, step by step
    std::vector<Ahead> m_ahead;                                ///< leads on again, by one way or another
    Differences m_asleep;                                      ///< the objects of a guest whose step was left
    std::set<std::size_t> m_computed;                          ///< prints of meshes that acts made on demand
    std::map<int, std::unique_ptr<xReconstruction>> m_guests;  ///< by the steps that they stand in for
    int m_activeTooth = 0;
    bool m_copiesSettings = false;
    int m_edited = -1;
    std::vector<int> m_companions;
    std::vector<QDomElement> m_unknown;
    QDomDocument m_keeper;
};
