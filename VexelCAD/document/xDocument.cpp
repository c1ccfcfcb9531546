/*
 * Holds the content of the open document and runs the life of what surrounds it: state, input
 * mode, undo manager and views. These sit in static slots rather than in the document, are filled
 * by Create and emptied by Destroy. Create also wires them together through xDocumentContext, by
 * which other code reaches them. Changes come in as records through Do, which hands them to the
 * undo manager or carries them out at once. Numbers for new objects and the project state are
 * guarded by mutexes.
 */
#include "VexelCAD/document/xDocument.h"

#include <vtksys/SystemInformation.hxx>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/project/xSaveProject.h"

namespace {

// The document made last. Its destructor clears this only if no later one has taken the place.
xDocument* Instance = nullptr;
// Counts documents made, not those alive: it never goes down.
int studies = 0;

/// A fifth of the machine's memory, in thousands of bytes.
unsigned long long GetUndoMemory() {
    vtksys::SystemInformation system;
    // Fills in the figures that the next line asks for. The total comes in MiB, so 16384 gives
    // 16777216 KiB and a limit of 3355443.
    system.RunMemoryCheck();
    return static_cast<unsigned long long>(system.GetTotalPhysicalMemory()) * 1024 / 5;
}

}  // namespace

int CountStudies() {
    return studies;
}

xDocument::xDocument(const QString& root, const QString& assetsPath, const QString& userLibrariesPath)
    : m_root(root), m_assetsPath(assetsPath), m_userLibrariesPath(userLibrariesPath) {
    const auto add = [this](std::initializer_list<const char*> modes,
                            std::initializer_list<std::pair<const char*, float>> values) {
        // The keys join mode and section, as in CAD_MODEL_Mesh_Fill_ToolSize. CAD_RECONSTRUCTION
        // is in both calls and gets the mesh tools as well as the volume tools.
        for (const char* mode : modes)
            for (const auto& [section, value] : values) m_defaults[QString(mode) + "_" + section] = value;
    };
    add({"CAD_RECONSTRUCTION", "CAD_EDIT_STL", "CAD_MODEL"}, {{"Mesh_Smooth_ToolSize", 2.f},
                                                              {"Mesh_Smooth_ToolStrength", 10.f},
                                                              {"Mesh_RobustSmooth_ToolSize", 2.f},
                                                              {"Mesh_RobustSmooth_ToolStrength", 20.f},
                                                              {"Mesh_Fill_ToolSize", 2.f},
                                                              {"Mesh_Fill_ToolStrength", 10.f},
                                                              {"Mesh_AddMaterial_ToolSize", 3.f},
                                                              {"Mesh_AddMaterial_ToolStrength", 20.f},
                                                              {"Mesh_RemoveMaterial_ToolSize", 3.f},
                                                              {"Mesh_RemoveMaterial_ToolStrength", 20.f},
                                                              {"LocalGeometryTransform_ToolSize", 3.f}});
    add({"CAD_RECONSTRUCTION", "CAD_SURGICAL_GUIDE", "CAD_TRAY", "CAD_BONE_SEGMENTATION", "CAD_TOOTH_SEGMENTATION"},
        {{"Volume_Smooth_ToolSize", 5.f},
         {"Volume_Smooth_ToolStrength", 40.f},
         {"Volume_Fill_ToolSize", 5.f},
         {"Volume_Fill_ToolStrength", 40.f},
         {"Volume_Add_ToolSize", 5.f},
         {"Volume_Add_ToolStrength", 50.f},
         {"Volume_Remove_ToolSize", 5.f},
         {"Volume_Remove_ToolStrength", 50.f}});
    Instance = this;
    ++studies;
    xSaveProject::SetDocumentExists(true);
}

xDocument::~xDocument() {
    if (GetDocumentState()) Destroy();
    // Objects are let go while Instance still points here, so that they can reach the document as
    // they end.
    m_content = {};
    if (Instance == this) Instance = nullptr;
    xSaveProject::SetDocumentExists(Instance != nullptr);
}

xDocument* xDocument::GetInstance() {
    return Instance;
}

// Hands out the slot itself, so that Create and Destroy can fill and empty it. It is null outside
// of those two, which is why callers test it.
std::unique_ptr<xDocumentState>& xDocument::GetDocumentState() {
    static std::unique_ptr<xDocumentState> state;
    return state;
}

std::unique_ptr<xInputMode>& xDocument::GetInputMode() {
    static std::unique_ptr<xInputMode> mode;
    return mode;
}

std::unique_ptr<xUndoManager>& xDocument::GetUndoManager() {
    static std::unique_ptr<xUndoManager> manager;
    return manager;
}

std::unique_ptr<xScene>& xDocument::GetViewLayout() {
    static std::unique_ptr<xScene> layout;
    return layout;
}

xScene* xDocument::Create(const std::function<std::unique_ptr<xScene>()>& makeViews) {
    if (GetDocumentState()) Destroy();
    GetDocumentState() = std::make_unique<xDocumentState>();
    GetInputMode() = std::make_unique<xInputMode>(m_content.toolData);
    GetUndoManager() = std::make_unique<xUndoManager>();
    // Only ever raises the limit that the manager starts with.
    GetUndoManager()->SetMaxMemorySize(std::max(GetUndoManager()->GetMaxMemorySize(), GetUndoMemory()));

    xDocumentContext& context = xDocumentContext::Get();
    xInputMode* input = GetInputMode().get();
    context.state = GetDocumentState().get();
    context.undo = GetUndoManager().get();
    context.tools = input;
    context.undoEvents = input;
    context.meshLabelEvents = input;
    context.viewEnterEvents = input;
    // Both callbacks hold `this`. They end with the context that Destroy empties.
    context.projectState = [this](TProjectState state) { SetProjectState(state); };
    context.changed = [this] { Changed(); };
    GetDocumentState()->xObjectsChangeEventSource::Register(this);

    // The views are made when the rest of the context is in place, but context.scene is set only
    // after that, so code run by makeViews can't rely on it. Without makeViews a fresh document
    // has no scene and null is returned.
    if (makeViews) GetViewLayout() = makeViews();
    context.scene = GetViewLayout().get();
    SetActiveJaw(Mandible);
    return context.scene;
}

void xDocument::Destroy() {
    if (!GetDocumentState()) return;
    // First of all, so that clearing the content doesn't call back into this document.
    GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    GetInputMode()->Clear();
    ClearProject(false);
    // What dies from here on must find nothing of the rest.
    xUndoProgress* progress = xDocumentContext::Get().progress;
    // Leaves null for whoever looks during the resets below. The progress display is put back
    // because Create doesn't set it and the next document would lack it.
    xDocumentContext::Get() = {};
    xDocumentContext::Get().progress = progress;
    GetViewLayout().reset();
    GetUndoManager().reset();
    GetInputMode().reset();
    GetDocumentState().reset();
}

void xDocument::ClearProject(bool dataOnly) {
    // Undo records can hold plain pointers to objects, as those for volume labels do, so they go
    // before the objects.
    if (!dataOnly && GetUndoManager()) GetUndoManager()->Reset();
    if (!dataOnly && GetInputMode()) GetInputMode()->ResetTools();
    // One that somebody holds on to wouldn't hear when a view goes.
    for (const auto& object : m_content.objects)
        if (object.use_count() > 1) object->UndoRender();
    // The mode outlives the content: clearing a project doesn't switch it and notifies nobody.
    const TMode mode = m_content.mode;
    m_content = {};
    m_content.mode = mode;
    const std::lock_guard lock(m_idMutex);
    // Numbering starts again at 1.
    m_lastObjectId = m_lastReconstructionId = 0;
}

void xDocument::SetMode(TMode mode) {
    // exchange returns the old mode, so listeners hear only of a real change.
    if (std::exchange(m_content.mode, mode) != mode && GetInputMode()) GetInputMode()->NotifyModeChange(nullptr);
}

bool xDocument::SetActiveJaw(int jaw) {
    if (std::exchange(m_activeJaw, jaw) == jaw) return false;
    if (GetDocumentState()) GetDocumentState()->NotifyActiveJawChange(nullptr);
    return true;
}

int xDocument::GetFirstAvailableObjectId() {
    const std::lock_guard lock(m_idMutex);
    // Also counts numbers handed out whose objects aren't in the content yet. With 7 given last
    // and 5 the highest in the content, the next is 8; after loading objects up to 12 it is 13.
    return m_lastObjectId = std::max(m_lastObjectId, m_content.GetLastObjectId()) + 1;
}

int xDocument::GetFirstAvailableReconstructionId() {
    const std::lock_guard lock(m_idMutex);
    return m_lastReconstructionId = std::max(m_lastReconstructionId, m_content.GetLastReconstructionId()) + 1;
}

TProjectState xDocument::GetProjectState() const {
    const std::lock_guard lock(m_stateMutex);
    return m_state;
}

void xDocument::SetProjectState(TProjectState state) {
    const std::lock_guard lock(m_stateMutex);
    m_state = state;
}

void xDocument::Changed() {
    // Counts every change, even when the state already is Changed, so two revisions can be
    // compared.
    ++m_revision;
    SetProjectState(TProjectState::Changed);
}

void xDocument::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // Any event renumbers all objects, which keeps each index equal to the place in the list.
    int index = 0;
    for (const auto& object : m_content.objects) object->SetIdx(index++);
}

void xDocument::Do(std::unique_ptr<xUndoData> record, bool undo, const QString& step, bool stored) {
    // The manager takes over the record here, and `stored` plays no part. Otherwise the record
    // runs once and is gone when this returns, so the step can't be undone.
    if (undo && GetUndoManager()) return GetUndoManager()->PushPop(this, std::move(record), step);
    record->OnInitialize();
    if (stored) Changed();
}
