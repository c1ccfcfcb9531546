#pragma once

#include <QHash>
#include <QVariant>
#include <atomic>
#include <functional>
#include <mutex>
#include <set>

#include "VexelCAD/document/DocumentContent.h"
#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/document/xISelection.h"
#include "foundation/Result.h"

class QImage;
class xDocumentState;
class xInputMode;
class xMeshLabel;
class xScene;
class xUndoManager;

/// The objects under one heading: those of a workflow, or without one the rest of the document.
struct xObjectsGroup {
    xReconstructionBase* reconstruction = nullptr;
    std::vector<xObjectsSubGroup> groups;
    bool ContainsObject(const xVisualObject* object) const;
};

/// The document of the CAD module: its objects and workflows, what is selected, the history of undo, and the project
/// they are kept in. There is one at a time. While the module is loaded, between Create and Destroy, it also has the
/// services that everybody shares. Operations with an `undo` flag record a step, or join the one that is open.
/// For the GUI thread, but for drawing numbers and the project's state.
class xDocument : public IxObjectsChangeEvent, public xUndo {
public:
    /// `root` is the user's data folder; libraries that come with the program and those of the user lie in the others.
    xDocument(const QString& root, const QString& assetsPath, const QString& userLibrariesPath);
    ~xDocument() override;
    xDocument(const xDocument&) = delete;
    xDocument& operator=(const xDocument&) = delete;

    /// Null while there is no document.
    static xDocument* GetInstance();

    /// Loads the module. The views may use all services while they are being made.
    xScene* Create(const std::function<std::unique_ptr<xScene>()>& makeViews);
    void Destroy();
    /// Null while the module isn't loaded.
    static std::unique_ptr<xDocumentState>& GetDocumentState();
    static std::unique_ptr<xInputMode>& GetInputMode();
    static std::unique_ptr<xUndoManager>& GetUndoManager();
    static std::unique_ptr<xScene>& GetViewLayout();

    void SetMode(TMode mode);
    TMode GetMode() const { return m_content.mode; }
    static constexpr int Mandible = 0, Maxilla = 1;
    /// False when it was that one already.
    bool SetActiveJaw(int jaw);
    int GetActiveJaw() const { return m_activeJaw; }
    const QString& GetRoot() const { return m_root; }
    const QString& GetAssetsPath() const { return m_assetsPath; }
    const QString& GetUserLibrariesPath() const { return m_userLibrariesPath; }

    /// Numbers are never given twice. Any thread may draw one.
    int GetFirstAvailableObjectId();
    int GetFirstAvailableReconstructionId();

    /// Objects. Give a new one its number and name before it is added.
    const std::vector<std::shared_ptr<xVisualObject>>& GetVisualObjects() const { return m_content.objects; }
    void AddVisualObject(const std::shared_ptr<xVisualObject>& object, bool undo);
    /// For loaders that tell everybody themselves: no record, no notification.
    void AppendVisualObjects(const std::vector<std::shared_ptr<xVisualObject>>& objects);
    void EraseVisualObjects(const std::function<bool(const std::shared_ptr<xVisualObject>&)>& which);
    void DeleteVisualObject(xVisualObject* object, bool undo);
    void DeleteVisualObjects(const std::vector<xVisualObject*>& objects, bool undo);
    /// The number of the copy, or -1 without an object at that place. `select` leaves only the copy selected.
    int DuplicateVisualObject(int index, bool undo, bool select);
    /// Null when no object has that number, or it is no mesh.
    xVisualObject* GetVisualObjectById(int id) const;
    xMeshLabel* GetMeshLabelById(int id) const;
    /// -1 for one that isn't in the document.
    int GetVisualObjectIndex(const xVisualObject* object) const;
    int GetNumberOfVisibleObjects() const;
    /// `unarrangedOnly`: not those that belong to a workflow.
    xVisualObject* GetVisualObjectByNameObjectType(const QString& name, TCADObjectType type, bool unarrangedOnly) const;
    /// What a file export writes in place of the object; null when it is the object itself.
    std::shared_ptr<xVisualObject> GetExportToFileObject(xVisualObject* object) const;
    std::vector<std::unique_ptr<xObjectsGroup>> GetObjectGroups() const;
    /// The objects of no workflow, by their numbers.
    std::vector<xVisualObject*> GetUnarrangedVisualObjects() const;
    /// The object that a context menu is open for; null without one.
    xVisualObject* GetActiveSelectedObject() const { return GetVisualObjectById(m_activeSelected); }
    void SetActiveSelected(const xVisualObject* object);
    const xSelection& GetSelection() const { return m_content.selection; }
    /// `sender` made the change and isn't told.
    void SetSelection(const xSelection& selection, IxObjectsChangeEvent* sender, bool undo);

    /// Names of the types for users, and as they are in the program's own language.
    static const QHash<int, QString>& GetObjectTypes();
    static const QHash<int, QString>& GetRawObjectTypes();
    /// Of a jaw, or -1 for none in particular.
    static QString GetBoneType(int jaw);

    /// Workflows.
    const std::vector<std::unique_ptr<xReconstructionBase>>& GetReconstructions() const {
        return m_content.reconstructions;
    }
    xReconstructionBase* GetReconstructionById(int id) const;
    int GetReconstructionIndex(const xReconstructionBase* reconstruction) const;
    xReconstructionBase* AddReconstruction(std::unique_ptr<xReconstructionBase> reconstruction, bool undo);
    /// Also deletes the workflows built on it and the objects that no other one uses. `selectLast`: when nothing else
    /// is selected then, the last one that remains.
    bool DeleteReconstruction(xReconstructionBase* reconstruction, bool undo, bool repaint, bool selectLast);
    void ClearReconstructions();
    /// For loaders that tell everybody themselves: no record, no notification.
    xReconstructionBase* AppendReconstruction(std::unique_ptr<xReconstructionBase> reconstruction);
    void EraseReconstructions();
    const xReconstructionsSelection& GetReconstructionsSelection() const { return m_content.reconstructionsSelection; }
    void SetReconstructionsSelection(const xReconstructionsSelection& selection, IxReconstructionsChangeEvent* sender,
                                     bool undo);
    /// The first selected one that is still there, or null.
    xReconstructionBase* GetActiveReconstruction() const;
    /// Remembers which step of which workflow is open; without one, that none is.
    void SetActiveReconstructionStepTitle(const QString& title, const xReconstructionBase* reconstruction);
    const DocumentContent::ActiveStep& GetActiveReconstructionStepTitle() const { return m_content.activeStep; }

    /// Values that tools remember, for each mode apart. What was never set has the mode's default, or else the
    /// fallback.
    float ReadContextFloatSetting(const QString& context, const QString& key, float fallback) const;
    int ReadContextIntegerSetting(const QString& context, const QString& key, int fallback) const;
    QString ReadContextStringSetting(const QString& context, const QString& key, const QString& fallback) const;
    void WriteContextFloatSetting(const QString& context, const QString& key, float value) const;
    void WriteContextIntegerSetting(const QString& context, const QString& key, int value) const;
    void WriteContextStringSetting(const QString& context, const QString& key, const QString& value) const;
    float ReadDefaultContextFloatSetting(const QString& context, const QString& key, float fallback) const;

    /// The project: two files in a folder, for each mode its own. `fromPlan`: the planning project holds it, and has to
    /// be saved after it.
    bool ExistsProject(const QString& folder, const QString& name, std::optional<TMode> mode = {}) const;
    /// Replaces the document once everything is read; after a failure it is as it was, and a project that couldn't be
    /// read isn't overwritten.
    Status LoadProject(const QString& folder, const QString& name, bool fromPlan);
    /// Set when the project could be loaded but shows damage; for the user.
    const QString& GetLoadWarning() const { return m_loadWarning; }
    Status SaveProject(const QString& folder, const QString& name, bool fromPlan);
    bool DeleteProject(const QString& folder, const QString& name);
    /// The projects of all modes but those, or with `only` of just those. `force` also copies under the same name.
    static Status CopyProject(const QString& sourceFolder, const QString& targetFolder, const QString& sourceName,
                              const QString& targetName, const std::vector<TMode>& modes, bool force, bool only);
    /// Some objects for another project, such as a workflow's own.
    void WriteVisualObjects(const std::vector<int>& ids, QDomDocument& document, QDomElement& parent,
                            xSaveProject* project) const;
    /// Adds the objects of such an element. Those whose number is taken get a new one; `numbers` maps all that were
    /// read to what they have now.
    Status ReadVisualObjects(const QDomElement& element, xLoadProject* project, QHash<int, int>& numbers);
    /// What the 3-D view shows, or what somebody else provides; null without objects.
    QImage GetProjectThumbnail(int width, int height) const;
    using Thumbnail = std::function<QImage(int width, int height)>;
    void SetExternalProjectThumbnail(Thumbnail thumbnail) { m_thumbnail = std::move(thumbnail); }
    /// Empties the document. `dataOnly` keeps the history and the tools, for callers that see to them.
    void ClearProject(bool dataOnly);
    /// Goes up with every change of what a project holds. Looking at it and switching tools change nothing.
    unsigned long long GetRevision() const { return m_revision; }
    void Changed();
    TProjectState GetProjectState() const;
    void SetProjectState(TProjectState state);
    void SetProjectDir(const QString& folder) { m_projectDir = folder; }
    const QString& GetProjectDir() const { return m_projectDir; }

    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;

private:
    friend class xDocumentVisualObjectUndo;
    friend class xDocumentReconstructionUndo;
    friend class xDocumentSetSelectionUndo;
    friend class xDocumentSetReconstructionsSelectionUndo;

    /// Makes the record's change, and lets the history keep the record when `undo`. `stored`: projects hold what it
    /// changes.
    void Do(std::unique_ptr<xUndoData> record, bool undo, const QString& step, bool stored = true);
    QVariant GetDefault(const QString& section, const QVariant& fallback) const;
    void Announce();
    void ShowStoredCamera() const;
    void StoreCamera();

    DocumentContent m_content;
    int m_activeJaw = Maxilla;
    int m_activeSelected = -1;
    std::mutex m_idMutex;
    int m_lastObjectId = 0, m_lastReconstructionId = 0;
    QString m_root, m_assetsPath, m_userLibrariesPath, m_projectDir, m_loadWarning;
    QHash<QString, QVariant> m_defaults;
    mutable std::mutex m_stateMutex;
    TProjectState m_state = TProjectState::Clean;
    std::atomic<unsigned long long> m_revision = 0;
    std::set<QString> m_unreadable;
    Thumbnail m_thumbnail;
};
